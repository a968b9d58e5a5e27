export { forgetWorkspace as run } from '../../store/forget.ts'
