import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import { originOf } from '../../../shared/run/rows.ts'
import type { ChatMessage, SessionRecord, TodoItem } from '../../../shared/session.ts'

/** What a conversation can show for its work. */
export interface ProofPageData {
  sessionId: string
  title: string
  /** When it was collected. */
  dateIso: string
  model: string
  stats: ProofStats
  /** With "/" on every system, in the order of their first mention. */
  filesTouched: string[]
  todos: Pick<TodoItem, 'content' | 'status'>[]
  /** What the agent said at the end. */
  walkthrough: string | null
  screenshots: { label: 'screen' | 'preview'; dataUrl: string }[]
}

export interface ProofStats {
  edits: number
  commands: number
  documents: number
  screenshots: number
  mcpCalls: number
}

/** What the calls of these tools count as. */
const KINDS: Record<string, 'edits' | 'commands' | 'documents'> = {
  edit_file: 'edits',
  multi_edit: 'edits',
  write_file: 'edits',
  create_file: 'edits',
  notebook_edit: 'edits',
  run_command: 'commands',
  run_background: 'commands',
  make_document: 'documents',
}
/** Their pictures count, once they are there. */
const CAMERAS = new Set(['preview_screenshot', 'screenshot', 'read_image'])

const MAX_FILES = 60
const MAX_PICTURES = 6
const MIN_WALKTHROUGH = 120

interface Source {
  session: Pick<SessionRecord, 'id' | 'title'> | null
  rows: readonly ChatMessage[]
  todos: readonly TodoItem[]
  model: string
  isArabic: boolean
}

/** Counts what the rows say was done, and takes nothing from elsewhere. */
export function collectArtifacts(
  { session, rows, todos, model, isArabic }: Source,
  now = Date.now(),
): ProofPageData {
  const stats = { edits: 0, commands: 0, documents: 0, screenshots: 0, mcpCalls: 0 }
  const files = new Set<string>()
  const screenshots: ProofPageData['screenshots'] = []
  const toolOf = new Map<string, string>()

  for (const row of rows) {
    if (row.kind === 'tool_call' && row.toolName) {
      const { toolName } = row
      toolOf.set(row.toolCallId ?? row.id, toolName)
      const kind = Object.hasOwn(KINDS, toolName) ? KINDS[toolName] : undefined
      if (kind) stats[kind] += 1
      else if (toolName.startsWith('mcp__')) stats.mcpCalls += 1
      const path = kind && kind !== 'commands' && trimmedText(parseRecord(row.content)?.path)
      if (path) files.add(path.replaceAll('\\', '/'))
    }
    if (row.kind === 'tool_result' && row.toolCallId && row.resultOk !== false) {
      const tool = toolOf.get(row.toolCallId) ?? ''
      const picture = row.images?.find(isPicture)
      if (!CAMERAS.has(tool) || !picture) continue
      stats.screenshots += 1
      if (screenshots.length < MAX_PICTURES)
        screenshots.push({ label: tool === 'screenshot' ? 'screen' : 'preview', dataUrl: picture })
    }
  }

  return {
    sessionId: session?.id ?? 'current',
    title: session?.title || (isArabic ? 'الجلسة الحالية' : 'Current session'),
    dateIso: new Date(now).toISOString(),
    model,
    stats,
    filesTouched: [...files].slice(0, MAX_FILES),
    todos: todos.map(({ content, status }) => ({ content, status })),
    walkthrough: rows.findLast(isWalkthrough)?.content.trim() ?? null,
    screenshots,
  }
}

/** An address that leads elsewhere would tell a stranger who opens the page. */
const isPicture = (address: unknown): address is string =>
  typeof address === 'string' && address.startsWith('data:image/')

/** Cards and notes of the program stand in the agent's place too, and are none of its words. */
const isWalkthrough = (row: ChatMessage): boolean =>
  row.role === 'assistant' &&
  (row.kind ?? 'text') === 'text' &&
  originOf(row) !== 'aside' &&
  (!row.model || row.model.includes('/')) &&
  row.content.trim().length >= MIN_WALKTHROUGH

/** Whether there is anything to prove. */
export const hasProof = ({ edits, commands, documents }: ProofStats): boolean =>
  edits + commands + documents > 0
