import type { StreamArgs } from '../types.ts'
import { stripCacheControl } from '../wire/cacheMarks.ts'

/** What servers have refused so far, by endpoint: a later call spares itself the same refusal. */
const refusingCacheMarks = new Set<string>()
const refusedToolNames = new Map<string, Set<string>>()

const endpointKey = ({ model, baseUrl = '' }: StreamArgs) =>
  `${model.provider}|${baseUrl.trim()}|${model.model}`

export const refusesCacheMarks = (args: StreamArgs) => refusingCacheMarks.has(endpointKey(args))

export const refusedTools = (args: StreamArgs): ReadonlySet<string> =>
  refusedToolNames.get(endpointKey(args)) ?? new Set()

/** The body to send after a refusal, without what the reason names; nothing when that is not clear. */
export function bodyAfterRefusal(
  args: StreamArgs,
  cached: boolean,
  reason: string,
  sent: string,
): string | null {
  const body = JSON.parse(sent) as ChatBody
  if (cached && CACHE_REFUSAL.test(reason)) {
    refusingCacheMarks.add(endpointKey(args))
    return JSON.stringify(withoutCacheMarks(body))
  }
  const index = refusedToolIndex(reason)
  const tool = index === null ? undefined : body.tools?.[index]
  if (tool) {
    const name = tool.function?.name
    if (name) refusedToolNames.set(endpointKey(args), new Set([...refusedTools(args), name]))
    return JSON.stringify({ ...body, tools: body.tools?.filter((other) => other !== tool) })
  }
  if (!/reasoning/i.test(reason)) return null
  const { reasoning_effort, reasoning, ...rest } = body
  return reasoning_effort === undefined && reasoning === undefined ? null : JSON.stringify(rest)
}

interface ChatBody {
  messages: { role: string; content: unknown }[]
  tools?: { function?: { name?: string } }[]
  reasoning_effort?: unknown
  reasoning?: unknown
}

/** The marks are the only members that a plain server does not know. */
const CACHE_REFUSAL =
  /cache_control|ephemeral|extra inputs|additional propert|unrecognized|unknown field|extra[_ ]forbidden|unexpected (field|key|parameter)/i

/** The form of a call that never had marks: one system message. */
function withoutCacheMarks(body: ChatBody): ChatBody {
  const plain = stripCacheControl(body) as ChatBody
  const system = plain.messages.filter((message) => message.role === 'system')
  if (system.length < 2) return plain
  const content = system.map((message) => (typeof message.content === 'string' ? message.content : ''))
  const rest = plain.messages.filter((message) => message.role !== 'system')
  return { ...plain, messages: [{ role: 'system', content: content.join('\n\n') }, ...rest] }
}

/** Which tool a validation error is about: its places read like ["body", "tools", 5, "function"] or "tools.5". */
export function refusedToolIndex(reason: string): number | null {
  let error: { detail?: unknown; errors?: unknown } | null
  try {
    error = JSON.parse(reason)
  } catch {
    return null
  }
  const entries = [error?.detail, error?.errors].find((list) => Array.isArray(list)) ?? []
  for (const entry of entries) {
    const place: unknown = entry?.loc
    const steps: unknown[] = Array.isArray(place) ? place : typeof place === 'string' ? place.split('.') : []
    const found = steps.find((step, at) => steps[at - 1] === 'tools' && /^\d+$/.test(String(step)))
    if (found !== undefined) return Number(found)
  }
  return null
}
