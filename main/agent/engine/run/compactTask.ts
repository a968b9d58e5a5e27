import { clipText } from '../../../../shared/base/text.ts'
import { COMPACT_SYSTEM } from '../../prompts/engineTexts.ts'
import { ProviderHttpError } from '../../providers/errors.ts'
import { resolveRoleModel } from '../../providers/routing.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { endEarly } from '../completion/endings.ts'
import { dedupeToolResults } from '../context/dedupe.ts'
import { isBrokenOff, sumUp } from '../context/summary.ts'
import { credentialsFor } from '../credentials.ts'
import { renewLearnedTexts } from './learnedTexts.ts'
import type { Run } from './run.ts'

/** Folds the conversation into a summary, which the page puts in its place. */
export async function compactConversation(run: Run, messages: readonly ProviderMessage[]): Promise<null> {
  const summary = messages.length > 0 ? await summarize(run, messages) : ''
  if (summary) renewLearnedTexts(run.params.sessionId)
  run.sink.emit({ type: 'compaction_done', summary: summary.slice(0, 40_000) })
  endEarly(
    run,
    summary
      ? {
          outcome: 'completed',
          note: 'Conversation compacted into a structured summary.',
          finalText: summary,
        }
      : { outcome: 'completed', note: 'Nothing to compact.' },
  )
  return null
}

async function summarize(run: Run, messages: readonly ProviderMessage[]): Promise<string> {
  const { model, ...own } = resolveRoleModel('context', run.settings, run.params.model)
  const answer = await sumUp(
    { model, ...credentialsFor(run, model, own), system: COMPACT_SYSTEM, signal: run.signal },
    (isShort) => (isShort ? messages.map(shortened) : dedupeToolResults(messages)),
  )
  if (answer.stopReason === 'context_full')
    throw new ProviderHttpError(0, 'context_full', 'No room for a summary.')
  // The page would lose the conversation for it.
  if (isBrokenOff(answer) || !answer.text.trim()) throw new Error('Compaction stream error.')
  return answer.text
}

const MAX_SHORT_CHARS = 1_000

/** Whoever compacts a conversation that is too long needs the summary most. Its bulk is in files and their pictures. */
function shortened(message: ProviderMessage): ProviderMessage {
  if (message.role === 'user') return { role: 'user', text: message.text }
  if (message.role === 'tool_result') {
    const { images: _, ...result } = message
    return { ...result, content: clipText(result.content, MAX_SHORT_CHARS) }
  }
  const { text, toolCalls } = message
  return {
    role: 'assistant',
    ...(text && { text }),
    ...(toolCalls && { toolCalls: toolCalls.map((call) => ({ ...call, args: shortArgs(call.args) })) }),
  }
}

const shortArgs = (args: string): string =>
  args.length > MAX_SHORT_CHARS ? JSON.stringify({ beginning: args.slice(0, MAX_SHORT_CHARS) }) : args
