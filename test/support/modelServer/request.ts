import type { IncomingHttpHeaders } from 'node:http'
import { isProviderId, type ProviderId } from '../../../shared/models/providers.ts'

export type Protocol = 'chat' | 'messages' | 'responses'

export interface Said {
  role: 'user' | 'assistant' | 'tool'
  text: string
}

/** One model call as the server got it. */
export interface ModelRequest {
  protocol: Protocol
  /** Whom the address names. A server that is asked at its plain address is the user's own. */
  provider: ProviderId
  path: string
  headers: IncomingHttpHeaders
  body: RequestBody
  /** What the provider has refused it for, where its rules did that and not the test's own turn. */
  refusal?: string
  /** The system text and the conversation in one form for all protocols, without images and calls. */
  readonly system: string
  readonly conversation: Said[]
  /** The names of the tools on offer. */
  readonly tools: string[]
}

export interface RequestBody {
  model: string
  /** Empty in the responses protocol, which has `input`. */
  messages: WireMessage[]
  input?: string | WireItem[]
  system?: string | WireBlock[]
  tools?: WireTool[]
  [member: string]: unknown
}

export interface WireMessage {
  role: string
  content?: string | WireBlock[] | null
  tool_calls?: WireCall[]
  tool_call_id?: string
  [member: string]: unknown
}

export interface WireCall {
  id?: string
  function?: { name?: string; arguments?: string }
  extra_content?: { google?: { thought_signature?: string } }
  [member: string]: unknown
}

export interface WireBlock {
  type: string
  text?: string
  content?: string | WireBlock[]
  [member: string]: unknown
}

/** An entry of `input`: a message, a call, its result, or reasoning. */
export interface WireItem {
  type?: string
  role?: string
  id?: string
  content?: string | WireBlock[]
  output?: string | WireBlock[]
  [member: string]: unknown
}

export interface WireTool {
  name?: string
  function?: { name: string; parameters?: object }
  [member: string]: unknown
}

export function modelRequest(path: string, headers: IncomingHttpHeaders, text: string): ModelRequest {
  const body = { messages: [], ...JSON.parse(text) } as RequestBody
  const asked = path.split('/')[1]
  return {
    protocol: path.endsWith('/messages') ? 'messages' : path.endsWith('/responses') ? 'responses' : 'chat',
    provider: isProviderId(asked) ? asked : 'custom',
    path,
    headers,
    body,
    get system() {
      const apart = body.system ?? body.instructions
      if (apart !== undefined) return textOf(apart as string | WireBlock[])
      return body.messages.flatMap((row) => (row.role === 'system' ? [textOf(row.content)] : [])).join('\n\n')
    },
    get conversation() {
      return [...body.messages.flatMap(said), ...itemsOf(body).flatMap(saidInItem)]
    },
    get tools() {
      return (body.tools ?? []).map((tool) => tool.function?.name ?? tool.name ?? '')
    },
  }
}

export const itemsOf = ({ input = [] }: RequestBody): WireItem[] =>
  typeof input === 'string' ? [{ role: 'user', content: input }] : input

/** The messages protocol puts tool results into user messages; here they stand by themselves. */
function said({ role, content }: WireMessage): Said[] {
  if (role === 'system') return []
  if (role === 'tool' || role === 'assistant') return [{ role, text: textOf(content) }]
  if (!Array.isArray(content)) return [{ role: 'user', text: textOf(content) }]
  const results = content.filter((block) => block.type === 'tool_result')
  const rest = content.filter((block) => block.type !== 'tool_result')
  return [
    ...results.map((block): Said => ({ role: 'tool', text: textOf(block.content) })),
    ...(rest.length > 0 ? [{ role: 'user' as const, text: textOf(rest) }] : []),
  ]
}

function saidInItem({ role, content, output }: WireItem): Said[] {
  if (output !== undefined) return [{ role: 'tool', text: textOf(output) }]
  return role === 'user' || role === 'assistant' ? [{ role, text: textOf(content) }] : []
}

export const partsOf = (content: string | WireBlock[] | null | undefined): WireBlock[] =>
  Array.isArray(content) ? content : []

export const textOf = (content: string | WireBlock[] | null | undefined): string =>
  typeof content === 'string' ? content : (content ?? []).map((block) => block.text ?? '').join('')
