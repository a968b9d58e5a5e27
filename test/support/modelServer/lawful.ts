import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { itemsOf, type ModelRequest, type WireBlock, type WireItem, type WireMessage } from './request.ts'

const NAME = /^[a-zA-Z0-9_-]{1,64}$/

/** A message, its calls, or the answer to one of them, in one form for all protocols. */
type Step =
  | { role: 'system' | 'user' | 'assistant'; texts: string[]; calls: Call[] }
  | { answers: string; texts: string[] }

interface Call {
  id: string
  name: string
  /** As JSON text. */
  args: string
}

/** What no provider takes, whatever else it likes: bad names, calls and results that do not match, blank texts. */
export function unlawful(asked: ModelRequest): string | null {
  const steps = stepsOf(asked)
  const calls = steps.flatMap((step) => ('calls' in step ? step.calls : []))
  const badName = [...asked.tools, ...calls.map(({ name }) => name)].find((name) => !NAME.test(name))
  if (badName !== undefined) return `Invalid name of a function: "${badName}" does not match ${NAME.source}`
  const badCall = calls.find(({ args }) => !parseRecord(args))
  if (badCall) return `The arguments of the call ${badCall.id} are no JSON object.`
  if (steps.some(({ texts }) => texts.some((text) => !text.trim())))
    return 'messages: text content blocks must contain non-whitespace text'
  return strayCall(steps)
}

/** Every call has one result, right behind its message, and no result stands alone. */
function strayCall(steps: readonly Step[]): string | null {
  const seen = new Set<string>()
  let open: string[] = []
  for (const step of steps) {
    if ('answers' in step) {
      if (!open.includes(step.answers)) return `No call in the message before has the id "${step.answers}".`
      open = open.filter((id) => id !== step.answers)
      continue
    }
    if (open.length > 0) return `These calls have no result right behind their message: ${open.join(', ')}`
    for (const { id } of step.calls) {
      if (!id || seen.has(id)) return `The id of a call must be there and its own: "${id}"`
      seen.add(id)
      open.push(id)
    }
  }
  return open.length > 0 ? `These calls have no result: ${open.join(', ')}` : null
}

function stepsOf({ protocol, body }: ModelRequest): Step[] {
  if (protocol === 'chat') return body.messages.map(chatStep)
  if (protocol === 'messages') return body.messages.flatMap(blockSteps)
  return itemsOf(body).reduce(addItem, [])
}

function chatStep({ role, content, tool_calls = [], tool_call_id }: WireMessage): Step {
  // A message with calls needs no words.
  const texts = tool_calls.length > 0 && !content ? [] : textsIn(content)
  if (role === 'tool') return { answers: tool_call_id ?? '', texts }
  const calls = tool_calls.map((call) => ({
    id: call.id ?? '',
    name: call.function?.name ?? '',
    args: call.function?.arguments ?? '',
  }))
  return { role: role as 'user', texts, calls }
}

/** Results come first in their message, so the order of the blocks is the order of the steps. */
function blockSteps({ role, content }: WireMessage): Step[] {
  const blocks = Array.isArray(content) ? content : [{ type: 'text', text: content ?? '' }]
  const calls = blocks.flatMap(({ type, id, name, input }) =>
    type === 'tool_use' ? [{ id: String(id), name: String(name), args: JSON.stringify(input) }] : [],
  )
  const results = blocks.flatMap((block): Step[] =>
    block.type === 'tool_result'
      ? [{ answers: String(block.tool_use_id), texts: textsIn(block.content) }]
      : [],
  )
  const rest = blocks.filter(({ type }) => type !== 'tool_result')
  const own: Step = { role: role as 'user', texts: textsIn(rest), calls }
  if (results.length === 0) return [own]
  return blocks[0]?.type === 'tool_result'
    ? [...results, ...(rest.length > 0 ? [own] : [])]
    : [own, ...results]
}

/** Neighbouring items of the model are one message. */
function addItem(steps: Step[], item: WireItem): Step[] {
  if (item.type === 'function_call_output')
    return [...steps, { answers: String(item.call_id), texts: textsIn(item.output) }]
  const call = { id: String(item.call_id), name: String(item.name), args: String(item.arguments) }
  const calls = item.type === 'function_call' ? [call] : []
  const texts = item.role ? textsIn(item.content) : []
  const role = (item.role ?? 'assistant') as 'user'
  const last = steps.at(-1)
  if (!last || 'answers' in last || last.role !== role || role === 'user')
    return [...steps, { role, texts, calls }]
  return [...steps.slice(0, -1), { role, texts: [...last.texts, ...texts], calls: [...last.calls, ...calls] }]
}

function textsIn(content: string | WireBlock[] | null | undefined): string[] {
  if (!Array.isArray(content)) return [content ?? '']
  return content.flatMap(({ text }) => (typeof text === 'string' ? [text] : []))
}
