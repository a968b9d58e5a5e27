import { COMPACT_SYSTEM } from '../../prompts/engineTexts.ts'
import { resolveRoleModel } from '../../providers/routing.ts'
import { streamTurn } from '../../providers/turn.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { endEarly } from '../completion/endings.ts'
import { credentialsFor } from '../credentials.ts'
import type { Run } from './run.ts'

/** Folds the conversation into a summary, which the page puts in its place. */
export async function compactConversation(run: Run, messages: readonly ProviderMessage[]): Promise<null> {
  const summary = messages.length > 0 ? await summarize(run, messages) : ''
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
  let summary = ''
  const { stopReason } = await streamTurn({
    model,
    ...credentialsFor(run, model, own),
    system: COMPACT_SYSTEM,
    messages,
    tools: [],
    signal: run.signal,
    onText: (text) => {
      summary += text
    },
    onToolUse: () => {},
  })
  // The page would lose the conversation for it.
  if (!summary.trim() || stopReason === 'refusal' || stopReason === 'content_filter')
    throw new Error('Compaction stream error.')
  return summary
}
