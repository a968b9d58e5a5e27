import type { AppStore } from '../appStore.ts'

/** What a typed command does. `argument` is the rest of the message. */
type SlashCommand = (store: AppStore, argument: string) => void | Promise<void>

/** The words that the page handles itself. The engine decides what any other one means. */
const COMMANDS: Readonly<Record<string, SlashCommand>> = {
  model: ({ switchModel }, query) => switchModel(query),
  continue: ({ continueTask }) => continueTask(),
  compact: ({ compact }) => compact(),
}

/** The handler of a message, if it is a command that the page knows. */
export function slashCommandOf(text: string): ((store: AppStore) => void | Promise<void>) | undefined {
  const typed = text.match(/^\/\S+/)?.[0] ?? ''
  const word = typed.slice(1).toLowerCase()
  const command = Object.hasOwn(COMMANDS, word) ? COMMANDS[word] : undefined
  return command && ((store) => command(store, text.slice(typed.length).trim()))
}
