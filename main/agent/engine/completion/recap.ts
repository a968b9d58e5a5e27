import { messageOf } from '../../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { oneLine, trimmedText } from '../../../../shared/base/text.ts'
import type { Reply } from '../../../../shared/bridge/member.ts'
import { isTyped } from '../../../../shared/run/rows.ts'
import type { ChatMessage, SessionRecord } from '../../../../shared/session.ts'
import { load } from '../../../services/sessions/store.ts'
import { getSessionGoal } from '../session/goals.ts'
import { minuteOf } from './minuteOf.ts'

const ENGINE_VERSION = 'v3.1.0-engine'
/**
 * The first twelve are kept, not the latest, so the opening request stays in.
 */
const MAX_INPUTS = 12
const MAX_FILES = 20

type Recapped = Pick<
  SessionRecord,
  'id' | 'title' | 'updatedAt' | 'messages' | 'todos' | 'totalTokens' | 'totalCostUsd'
>

/**
 * A failed load or a failure while rendering comes back as an `ok: false` reply and does not
 * reject.
 */
export async function recapOf(sessionId: string): Promise<Reply<{ markdown: string }>> {
  try {
    const session = await load(sessionId)
    if (!session) return { ok: false, error: 'SESSION_NOT_FOUND' }
    return { ok: true, markdown: buildSessionRecap(session, getSessionGoal(sessionId).goal) }
  } catch (failure) {
    return { ok: false, error: messageOf(failure) }
  }
}

/** A saved session on one page of Markdown: what was wanted, done and spent. No model is asked for it. */
export function buildSessionRecap(session: Recapped, goal: string | null): string {
  const { id, title, updatedAt, messages, todos, totalTokens, totalCostUsd } = session
  const inputs = keyInputs(messages)
  // `||` rather than `??` matters here: an empty title gives way to the id, an `updatedAt` of 0 to
  // the present time, and an empty goal to the first input.
  return [
    `# Session recap — ${title || id}`,
    `- Date: ${minuteOf(new Date(updatedAt || Date.now()))}`,
    `- Messages: ${messages.length}`,
    `- Engine: ${ENGINE_VERSION}`,
    '## Goal',
    (goal || inputs[0] || '_(no explicit goal)_').slice(0, 500),
    '## Steps done',
    ...listOr('_(no todo list was kept)_', todos.map(todoLine)),
    '## Files touched',
    ...listOr('_(no files were modified)_', editedFiles(messages)),
    '## Decisions & key input',
    ...listOr(
      '_(none recorded)_',
      inputs.map((input) => `- ${input}`),
    ),
    '## Usage',
    `- Tokens: ${(totalTokens || 0).toLocaleString('en-US')}`,
    `- Cost: $${(totalCostUsd || 0).toFixed(4)}`,
  ].join('\n')
}

const listOr = (none: string, lines: readonly string[]): readonly string[] =>
  lines.length > 0 ? lines : [none]

const todoLine = ({ status, content }: SessionRecord['todos'][number]): string =>
  `- [${status === 'completed' ? 'x' : ' '}] ${content}`

/** What the user has said, without their commands to the program. */
const keyInputs = (messages: readonly ChatMessage[]): string[] =>
  messages
    .filter((row) => isTyped(row) && row.content.trim() !== '' && !row.content.startsWith('/'))
    .slice(0, MAX_INPUTS)
    .map(({ content }) => oneLine(content, 220))

/** The most edited first. */
function editedFiles(messages: readonly ChatMessage[]): string[] {
  const edits = new Map<string, number>()
  for (const { kind, toolName, content } of messages) {
    // Counts the calls as they were recorded, without a look at whether they succeeded.
    if (kind !== 'tool_call' || (toolName !== 'write_file' && toolName !== 'edit_file')) continue
    // Content that is no record, or has no path, gives an empty string and is skipped.
    const path = trimmedText(parseRecord(content)?.path)
    if (path) edits.set(path, (edits.get(path) ?? 0) + 1)
  }
  // The sort is stable, so files with equal counts stay in the order of their first edit. It comes
  // before the cut, so the twenty kept are the most edited: `b.ts` once, then `a.ts` twice, lists
  // `a.ts` first.
  return [...edits]
    .sort(([, a], [, b]) => b - a)
    .slice(0, MAX_FILES)
    .map(([path, count]) => `- \`${path}\` (${count} edit${count === 1 ? '' : 's'})`)
}
