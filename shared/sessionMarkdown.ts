import { clipText, fenced } from './base/text.ts'
import type { ChatMessage, SessionRecord } from './session.ts'

const MAX_TOOL_TEXT = 2000
const MAX_TEXT = 20_000

export interface MarkdownOptions {
  /** The heading of a conversation without a title. */
  untitled: string
  /** With it the document says when it was made, when each row came, and which model spoke. */
  exportedAt?: number
}

/** A conversation as a Markdown document. */
export function sessionMarkdown(session: SessionRecord, { untitled, exportedAt }: MarkdownOptions): string {
  const { id, title, createdAt, workspace, model, messages } = session
  const isDetailed = exportedAt !== undefined
  const head = [
    `# ${title || untitled}`,
    '',
    `- Session: \`${id}\``,
    `- Created: ${isoTime(createdAt)}`,
    isDetailed && `- Exported: ${isoTime(exportedAt)}`,
    workspace && `- Workspace: \`${workspace}\``,
    model && `- Model: ${model}`,
    `- Messages: ${messages.length}`,
  ]
  const rows = messages.map((row) => rowMarkdown(row, isDetailed))
  const body = rows.length > 0 ? rows : ['_(empty transcript)_']
  const headText = head.filter((line) => typeof line === 'string').join('\n')
  return `${[headText, ...body].join('\n\n---\n\n')}\n`
}

function rowMarkdown(row: ChatMessage, isDetailed: boolean): string {
  const time = isDetailed && `_${isoTime(row.timestamp)}_`
  return [headingOf(row, isDetailed), time, contentOf(row)].filter((part) => part !== false).join('\n\n')
}

function headingOf({ kind, role, toolName, resultOk, model }: ChatMessage, isDetailed: boolean): string {
  if (kind === 'tool_call') return `### tool call — ${toolName || 'unknown'}`
  if (kind === 'tool_result')
    return `### tool result${toolName ? ` — ${toolName}` : ''} (${resultOk === false ? 'error' : 'ok'})`
  const speaker = role === 'user' ? 'user' : 'assistant'
  return `### ${speaker}${isDetailed && model ? ` _(model: ${model})_` : ''}`
}

const contentOf = ({ kind, content }: ChatMessage): string =>
  kind === 'tool_call' || kind === 'tool_result'
    ? fenced(clipText(content, MAX_TOOL_TEXT))
    : clipText(content, MAX_TEXT)

/** Sessions of old versions may lack a time. */
const isoTime = (time: number): string => (time > 0 ? new Date(time).toISOString() : 'unknown')
