import type { AppStore } from '../store/appStore.ts'
import { COMMANDS, type CommandId } from './table.ts'

/** Whether the window has what the command opens. Until the window has said what it has, it has all. */
export function isThere(id: CommandId, { surfaces }: AppStore): boolean {
  const { opens } = COMMANDS[id]
  return !opens || !surfaces || surfaces.includes(opens)
}

/** Whether the command would do something now. */
export const isOffered = (id: CommandId, store: AppStore): boolean =>
  isThere(id, store) && COMMANDS[id].when?.(store) !== false

export async function runCommand(id: CommandId, store: AppStore, argument = ''): Promise<void> {
  if (isOffered(id, store)) await COMMANDS[id].run(store, argument)
}
