import { isRecord } from '../../../../shared/base/isRecord.ts'

/**
 * What one place has refused so far. A provider names the first member that it does not take; the request then goes
 * out again without it, and so do all later ones.
 */
export interface Refused {
  /** Members of the request by their paths, such as "top_p" and "reasoning.summary"; headers too. */
  members: Set<string>
  /** Tools by their names. */
  tools: Set<string>
  anyTool: boolean
  pictures: boolean
}

const places = new Map<string, Refused>()

export function refusedAt(place: string): Refused {
  const known = places.get(place)
  if (known) return known
  const fresh: Refused = { members: new Set(), tools: new Set(), anyTool: false, pictures: false }
  places.set(place, fresh)
  return fresh
}

type Members = Readonly<Record<string, unknown>>

/** What a refusal has taught: a member that goes, or something else. Null when the request cannot be mended. */
export type Lesson = { member: string } | { tool: string } | 'any tool' | 'pictures'

/** Reads a refusal of this request and remembers what it refuses. */
export function learnRefusal(
  refused: Refused,
  reason: string,
  request: { headers: Members; body: Members },
): Lesson | null {
  const lesson = lessonOf(readReason(reason), request)
  if (lesson === 'any tool') refused.anyTool = true
  else if (lesson === 'pictures') refused.pictures = true
  else if (lesson && 'tool' in lesson) refused.tools.add(lesson.tool)
  else if (lesson) refused.members.add(lesson.member)
  return lesson
}

function lessonOf(
  { text, paths }: Reason,
  { headers, body }: { headers: Members; body: Members },
): Lesson | null {
  if (Array.isArray(body.tools) && NO_TOOLS.test(text)) return 'any tool'
  if (NO_PICTURES.test(text) && /"(image_url|image|input_image)"/.test(JSON.stringify(body)))
    return 'pictures'
  const namesMarks = MARKS.test(text) || paths.some((path) => path.includes('cache_control'))
  if (namesMarks && hasMarks(body)) return { member: 'cache_control' }
  for (const path of paths) {
    const tool = toolAt(path, body)
    if (tool) return { tool }
    const member = memberAt(path, body) ?? memberAt(path, headers)
    // The messages protocol does not do without a limit.
    if (member && !(member === 'max_tokens' && 'anthropic-version' in headers)) return { member }
  }
  if (NO_THINKING.test(text)) {
    const member = LEVEL_MEMBERS.find((name) => name in body)
    if (member) return { member }
  }
  return UNKNOWN_MEMBER.test(text) && hasMarks(body) ? { member: 'cache_control' } : null
}

const NO_TOOLS =
  /not support (the )?(tools?\b|tool use|function call)|support tool use|\btools? (is|are) not supported/i
const NO_PICTURES =
  /variant `?image_url|support\w* image input|\['text'\]|(not|only) support\w* (\w+ ){0,3}(image|picture|vision|text\b)|image\w* (\w+ ){0,3}not supported/i
const MARKS = /cache_control|ephemeral/i
const NO_THINKING = /not support (thinking|reasoning)|(thinking|reasoning)( \w+)? is not supported/i
/** A server that names nothing means the marks, the only members that a plain one does not know. */
const UNKNOWN_MEMBER =
  /extra inputs|additional propert|unrecognized|unknown field|extra[_ ]forbidden|unexpected (field|key|parameter)/i

const hasMarks = (body: Members) => JSON.stringify(body).includes('"cache_control"')

/** What carries the level of thinking, by the provider's own names. */
const LEVEL_MEMBERS = ['reasoning_effort', 'reasoning', 'output_config', 'thinking', 'enable_thinking']

/** Whether a refused member is the level that somebody chose, and not a detail beside it. */
export const isLevel = (member: string): boolean =>
  LEVEL_MEMBERS.includes(member) || /^(reasoning|output_config)\.effort$/.test(member)

/** What makes a request one. A complaint about these is about what they hold. */
const NEEDED: readonly string[] = [
  ...['model', 'messages', 'input', 'system', 'instructions', 'stream', 'store', 'tools'],
  ...['content-type', 'authorization', 'x-api-key', 'anthropic-version'],
]
/** A member without which the one around it says nothing. */
const HEART = /\.(type|budget_tokens)$/

/** The path of the optional member that a refusal names, as far as the request has it. */
function memberAt(path: readonly string[], body: Members): string | null {
  const [first = ''] = path
  if (!Object.hasOwn(body, first) || NEEDED.includes(first)) return null
  const found = [first]
  let at: unknown = body[first]
  for (const name of path.slice(1)) {
    if (!isRecord(at) || !Object.hasOwn(at, name)) break
    found.push(name)
    at = at[name]
  }
  return found.join('.').replace(HEART, '')
}

/** Which tool a path like "body.tools.5.function" is about. */
function toolAt(path: readonly string[], { tools }: Members): string | null {
  const at = path[0] === 'tools' && /^\d+$/.test(path[1] ?? '') ? Number(path[1]) : -1
  const tool: unknown = Array.isArray(tools) ? tools[at] : null
  if (!isRecord(tool)) return null
  const name = isRecord(tool.function) ? tool.function.name : tool.name
  return typeof name === 'string' ? name : null
}

interface Reason {
  text: string
  /** What the refusal points at, its surest words first. */
  paths: string[][]
}

/** "stop" and "reasoning" are also plain words: only what is quoted, or stands where a name belongs, is a member. */
function readReason(reason: string): Reason {
  const places: string[][] = []
  const texts: string[] = []
  collect(reason, places, texts)
  const text = texts.join('\n')
  const begun = /^([a-z_]+(?:\.[\w-]+|\[\d+\])*): /m.exec(text)?.[1]
  const quoted = [...text.matchAll(/["'`]([\w.[\]-]+)["'`]/g)].map(([, name = '']) => name)
  const listed = [...text.matchAll(/\b(?:supplied|parameters?|arguments?|fields?): ([\w.]+(?:, [\w.]+)*)/gi)]
  const names = [...quoted, ...listed.flatMap(([, names = '']) => names.split(', '))]
  // What stands in the place of a message is about that message, whatever else it quotes.
  const isPlaced = begun && NEEDED.includes(stepsOf(begun)[0] ?? '')
  return {
    text,
    paths: [...places, ...(begun ? [stepsOf(begun)] : []), ...(isPlaced ? [] : names.map(stepsOf))],
  }
}

/** All texts of a refusal, and the paths in its `param` and `loc`. Some wrap another's refusal as a text. */
function collect(value: unknown, places: string[][], texts: string[]): void {
  if (typeof value === 'string') {
    const inner = /^\s*[{[]/.test(value) ? parsed(value) : undefined
    if (inner === undefined) texts.push(value.replaceAll('\\"', '"'))
    else collect(inner, places, texts)
  } else if (Array.isArray(value)) {
    for (const entry of value) collect(entry, places, texts)
  } else if (isRecord(value)) {
    // Under "input" some repeat what was sent.
    for (const [name, member] of Object.entries(value).filter(([name]) => name !== 'input')) {
      if (name !== 'param' && name !== 'loc') collect(member, places, texts)
      else if (Array.isArray(member)) places.push(stepsOf(member.join('.')))
      else if (typeof member === 'string') places.push(stepsOf(member))
    }
  }
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}

/** "body.tools[5].function" in steps, from the body on. */
const stepsOf = (path: string): string[] =>
  path.split(/[.[\]]+/).filter((step, at) => step && !(at === 0 && step === 'body'))

/** Old and new servers have one name each for the limit of the output. */
const OTHER_NAME: Readonly<Record<string, string>> = {
  max_tokens: 'max_completion_tokens',
  max_completion_tokens: 'max_tokens',
}

/** The record without the members that were refused before. */
export function withoutRefused<Value>(
  members: Readonly<Record<string, Value>>,
  refused: ReadonlySet<string>,
  path = '',
): Record<string, Value> {
  return Object.fromEntries(
    Object.entries(members).flatMap(([name, value]): [string, Value][] => {
      if (refused.has(path + name)) {
        const other = path ? undefined : OTHER_NAME[name]
        return other && !refused.has(other) ? [[other, value]] : []
      }
      const hasInner = isRecord(value) && [...refused].some((one) => one.startsWith(`${path}${name}.`))
      if (!hasInner) return [[name, value]]
      const rest = withoutRefused(value, refused, `${path}${name}.`)
      return Object.keys(rest).length > 0 ? [[name, rest as Value]] : []
    }),
  )
}
