import type { AppStore } from '../../store/appStore.ts'

/** Lets the agent write the memory of the project. Its request ends with what the user has typed. */
export function run({ modelForRun, appendTyped, runAgent }: AppStore): void {
  if (!modelForRun()) return
  appendTyped('/init')
  void runAgent('init')
}
