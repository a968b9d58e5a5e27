import type { AppStore } from '../store/appStore.ts'
import { tell } from '../store/tell.ts'
import type { Offers } from './command.ts'
import { commandOf, type Typed } from './find.ts'
import { COMMANDS, type CommandId } from './table.ts'

/** Whether the command would do something now. No list asks anything else before it offers one. */
export const isOffered = (id: CommandId, store: AppStore): boolean =>
  isThere(id, store) && COMMANDS[id].when?.(store) !== false

/** Until the window has said what it has, it has all. A menu that is open leaves the others out, and no row jumps. */
export function isThere(id: CommandId, { surfaces }: AppStore): boolean {
  const { opens } = COMMANDS[id]
  return !opens || !surfaces || surfaces.includes(opens)
}

export async function runCommand(id: CommandId, store: AppStore, argument = ''): Promise<void> {
  if (isOffered(id, store)) await COMMANDS[id].run(store, argument, [], offersOf(store))
}

/**
 * A typed word always gets an answer. What else it may lack, the command says in its own words. False when it had a
 * message to send and could not.
 */
export async function runTyped({ id, argument }: Typed, store: AppStore, images: string[]): Promise<boolean> {
  const { slash, run } = COMMANDS[id]
  if (isThere(id, store)) return (await run(store, argument, images, offersOf(store))) !== false
  tell(store.now, `/${slash} is not available yet.`, `«/${slash}» غير متاح بعد.`)
  return true
}

const offersOf =
  (store: AppStore): Offers =>
  (word) => {
    const id = commandOf(`/${word}`)?.id
    return id !== undefined && isOffered(id, store)
  }
