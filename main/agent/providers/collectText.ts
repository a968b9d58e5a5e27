import { streamTurn } from './turn.ts'
import type { StreamArgs, StreamResult } from './types.ts'

type Question = Omit<StreamArgs, 'tools' | 'onText' | 'onToolUse'>

/** A call without tools that returns its whole text. */
export const collectText = async (args: Question): Promise<string> => (await collectAnswer(args)).text

/** The same, with how the answer ended and what it took. */
export async function collectAnswer(args: Question): Promise<StreamResult & { text: string }> {
  let text = ''
  const result = await streamTurn({
    ...args,
    tools: [],
    onText: (piece) => (text += piece),
    onToolUse: () => {},
  })
  return { ...result, text }
}
