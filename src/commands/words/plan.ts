import type { AppStore } from '../../store/appStore.ts'

/** The agent plans, and may change nothing until the plan is approved. */
export function run({ setTaskMode, setMode }: AppStore): void {
  setTaskMode('plan')
  setMode('plan')
}
