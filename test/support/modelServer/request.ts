import type { IncomingHttpHeaders } from 'node:http'

export type Protocol = 'chat' | 'messages'

export interface Said {
  role: 'user' | 'assistant' | 'tool'
  text: string
}

/** One model call as the server got it. */
export interface ModelRequest {
  protocol: Protocol
  path: string
  headers: IncomingHttpHeaders
  body: RequestBody
  /** The system text and the conversation in one form for both protocols, without images and calls. */
  readonly system: string
  readonly conversation: Said[]
  /** The names of the tools on offer. */
  readonly tools: string[]
}

export interface RequestBody {
  model: string
  messages: WireMessage[]
  system?: unknown
  tools?: WireTool[]
  [member: string]: unknown
}

export interface WireMessage {
  role: string
  content: string | WireBlock[]
  [member: string]: unknown
}

export interface WireBlock {
  type: string
  text?: string
  content?: string | WireBlock[]
  [member: string]: unknown
}

interface WireTool {
  name?: string
  function?: { name: string }
  [member: string]: unknown
}

export function modelRequest(path: string, headers: IncomingHttpHeaders, text: string): ModelRequest {
  const body = JSON.parse(text) as RequestBody
  return {
    protocol: path.endsWith('/messages') ? 'messages' : 'chat',
    path,
    headers,
    body,
    get system() {
      if (Array.isArray(body.system)) return textOf(body.system as WireBlock[])
      return body.messages.flatMap((row) => (row.role === 'system' ? [textOf(row.content)] : [])).join('\n\n')
    },
    get conversation() {
      return body.messages.flatMap(said)
    },
    get tools() {
      return (body.tools ?? []).map((tool) => tool.function?.name ?? tool.name ?? '')
    },
  }
}

/** The messages protocol puts tool results into user messages; here they stand by themselves. */
function said({ role, content }: WireMessage): Said[] {
  if (role === 'system') return []
  if (role === 'tool' || role === 'assistant') return [{ role, text: textOf(content) }]
  if (typeof content === 'string') return [{ role: 'user', text: content }]
  const results = content.filter((block) => block.type === 'tool_result')
  const rest = content.filter((block) => block.type !== 'tool_result')
  return [
    ...results.map((block): Said => ({ role: 'tool', text: textOf(block.content ?? '') })),
    ...(rest.length > 0 ? [{ role: 'user' as const, text: textOf(rest) }] : []),
  ]
}

const textOf = (content: string | WireBlock[]): string =>
  typeof content === 'string' ? content : content.map((block) => block.text ?? '').join('')
