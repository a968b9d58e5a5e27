import { streamTurn } from './turn.ts'
import type { StreamArgs } from './types.ts'

/** A call without tools that returns its whole text. */
export async function collectText(args: Omit<StreamArgs, 'tools' | 'onText' | 'onToolUse'>): Promise<string> {
  let text = ''
  await streamTurn({ ...args, tools: [], onText: (piece) => (text += piece), onToolUse: () => {} })
  return text
}
