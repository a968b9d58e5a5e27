/** A piece of a reply: what is said, or the reasoning that some models write into their text. */
export interface Segment {
  type: 'md' | 'thinking'
  text: string
}

/**
 * Reasoning stands between `<think>` and `</think>` (or `<thinking>`), or in a code fence with the language "think".
 * Without an end it runs to the end of the text: it is still being streamed.
 */
export function splitThinkingSegments(text: string): Segment[] {
  const segments: Segment[] = []
  const say = (from: number, to?: number) => {
    const said = text.slice(from, to)
    if (said.trim()) segments.push({ type: 'md', text: said })
  }
  let shown = 0
  let at = 0
  while (at < text.length) {
    const opening = nextOpening(text, at)
    if (!opening) break
    const fence = fenceAround(text, opening.start)
    if (fence === 'open') {
      // Part of a code example.
      at = opening.bodyStart
      continue
    }
    const block = opening.tag ? tagBlock(text, opening, fence) : fenceBlock(text, opening)
    say(shown, Math.max(shown, block.start))
    segments.push({ type: 'thinking', text: text.slice(opening.bodyStart, block.end).replace(/^\n+/, '') })
    shown = block.resume
    at = shown
  }
  say(shown)
  return segments
}

/** Whether a reply that is being streamed has begun to reason and has not ended it yet. */
export function hasOpenThinking(text: string): boolean {
  const isOpen = (tag: string) => text.lastIndexOf(`<${tag}>`) > text.lastIndexOf(`</${tag}>`)
  const lastFence = [...text.matchAll(THINKING_FENCE)].at(-1)
  return (
    isOpen('thinking') ||
    isOpen('think') ||
    (lastFence !== undefined && !text.includes('```', lastFence.index + lastFence[0].length))
  )
}

interface Opening {
  start: number
  bodyStart: number
  /** None for a fence. */
  tag: string | undefined
}

const THINKING_FENCE = /^[ \t]*```[ \t]*think(?:ing)?[ \t]*(?:\n|$)/gm
const OPENING = new RegExp(`<(think(?:ing)?)>|${THINKING_FENCE.source}`, 'gm')

function nextOpening(text: string, from: number): Opening | undefined {
  OPENING.lastIndex = from
  const found = OPENING.exec(text)
  return found ? { start: found.index, bodyStart: OPENING.lastIndex, tag: found[1] } : undefined
}

/** Where the answer stops in front of the reasoning, where the reasoning ends, and where the answer goes on. */
interface Block {
  start: number
  end: number
  resume: number
}

function tagBlock(text: string, { start, bodyStart, tag }: Opening, fence: Fence): Block {
  const closing = `</${tag}>`
  const end = text.indexOf(closing, bodyStart)
  const wrapper = typeof fence === 'number' ? fence : start
  if (end < 0) return { start: wrapper, end: text.length, resume: text.length }
  const after = end + closing.length
  // Some models put the tags into a fence. Otherwise a fence that follows belongs to the answer.
  const closingFence = wrapper < start && text.slice(after).match(/^[ \t]*\n?[ \t]*```[ \t]*(?:\n|$)/)
  return { start: wrapper, end, resume: after + (closingFence ? closingFence[0].length : 0) }
}

function fenceBlock(text: string, { start, bodyStart }: Opening): Block {
  const end = text.indexOf('```', bodyStart)
  const lineEnd = end < 0 ? -1 : text.indexOf('\n', end + 3)
  return {
    start: Math.max(0, start - 1),
    end: end < 0 ? text.length : end,
    resume: lineEnd < 0 ? text.length : lineEnd + 1,
  }
}

/** The code fence that a position lies in: none, one of the answer, or where a bare one begins that wraps only it. */
type Fence = 'none' | 'open' | number

function fenceAround(text: string, position: number): Fence {
  const lineStart = text.lastIndexOf('\n', position - 1) + 1
  const before = text.slice(0, lineStart)
  const fences = [...before.matchAll(/^[ \t]*```/gm)]
  if (fences.length % 2 === 0)
    return /^[ \t]*```[ \t]*$/.test(text.slice(lineStart, position)) ? lineStart : 'none'
  const [only, ...more] = fences
  const wraps = only && more.length === 0 && /^```[ \t]*\n+$/.test(before.slice(only.index))
  return wraps ? only.index : 'open'
}
