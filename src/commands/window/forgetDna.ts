export { forgetWorkspace as run } from '../../store/learned/forget.ts'
