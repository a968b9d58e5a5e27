import { parseRecord } from '../../../../../shared/base/parseRecord.ts'
import { oneLine } from '../../../../../shared/base/text.ts'
import type { ProviderMessage, ProviderToolCall } from '../../../providers/types.ts'
import type { Run } from '../../run/run.ts'
import { afterForgetting, typedWords } from './rows.ts'

interface TailSize {
  messages: number
  chars: number
  resultChars: number
  /** What may teach something: "said" leaves the results of tools out, "typed" all but the user's own words. */
  rows: 'all' | 'said' | 'typed'
}

const MAX_WORDS_CHARS = 600

/** The end of a conversation in short, for a model that is to learn from it. */
export function transcriptTail(
  run: Run,
  conversation: readonly ProviderMessage[],
  { messages, chars, resultChars, rows }: TailSize,
): string {
  const typed = typedWords(run)
  const lineOf = (message: ProviderMessage): string => {
    if (message.role === 'user') return labelled('user', typed(message.text).slice(0, MAX_WORDS_CHARS))
    if (rows === 'typed') return ''
    if (message.role === 'assistant') return labelled('assistant', message.text?.slice(0, MAX_WORDS_CHARS))
    return rows === 'all' ? `[tool] ${message.content.slice(0, resultChars)}` : ''
  }
  return joined(afterForgetting(conversation).slice(-messages), chars, (message) => [lineOf(message)])
}

const SKILL_MESSAGES = 40
const MAX_SAID = 500
const MAX_RESULT = 200
const MAX_ARGUMENT = 48

/** The same for whoever writes a skill: it tells more of what was done, and less of what was said. */
export function transcriptTailForSkill(
  run: Run,
  conversation: readonly ProviderMessage[],
  maxChars = 12_000,
): string {
  const typed = typedWords(run)
  const linesOf = (message: ProviderMessage): string[] => {
    if (message.role === 'user') return [labelled('user', oneLine(typed(message.text), MAX_SAID))]
    if (message.role === 'assistant') {
      const said = labelled('assistant', oneLine(message.text ?? '', MAX_SAID))
      return [...(message.toolCalls ?? []).map(callLine), said]
    }
    const mark = message.isError ? 'ERROR: ' : ''
    return [`[result] ${mark}${oneLine(message.content, MAX_RESULT)}`]
  }
  return joined(afterForgetting(conversation).slice(-SKILL_MESSAGES), maxChars, linesOf).slice(-maxChars)
}

const labelled = (who: string, text = ''): string => (text.trim() ? `[${who}] ${text}` : '')

/** The first text among the arguments says best what a call was about. */
function callLine({ name, args }: ProviderToolCall): string {
  const given = Object.values(parseRecord(args) ?? { raw: args.slice(0, MAX_RESULT) })
  const about = oneLine(
    given.find((value) => typeof value === 'string' && value.trim() !== '')?.toString() ?? '',
  )
  const short = about.length > MAX_ARGUMENT ? `${about.slice(0, MAX_ARGUMENT)}…` : about
  return `[tool] ${name} ${short}`.trimEnd()
}

/** The line that crosses the limit is the last one. */
function joined(
  messages: readonly ProviderMessage[],
  maxChars: number,
  linesOf: (message: ProviderMessage) => string[],
): string {
  let tail = ''
  for (const message of messages) {
    for (const line of linesOf(message)) if (line) tail += `${tail && '\n'}${line}`
    if (tail.length > maxChars) break
  }
  return tail
}
