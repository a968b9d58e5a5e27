export interface ContextUse {
  estimatedTokens: number
  modelWindow: number
  /** Kept free for the answer. */
  reservedTokens?: number
  segments?: readonly ContextSegment[]
}

export interface ContextSegment {
  id?: string
  tokens?: number
  pinned?: boolean
  /** "system" counts as pinned. */
  kind?: string
  /** From 0 to 1. */
  importance?: number
}

export interface ContextBudget {
  estimatedTokens: number
  window: number
  reservedTokens: number
  /** The window without the reserve. */
  usableTokens: number
  /** Of the usable window, to two decimals. */
  usageRatio: number
  headroomTokens: number
  pressure: Pressure | 'unknown'
  action: 'none' | 'summarize' | 'compact' | 'drop-segments'
  /** Ids of segments, the most important first. */
  keep: string[]
  drop: string[]
  plan: string
  notes: string[]
}

type Pressure = 'ok' | 'watch' | 'compact' | 'critical'

const RESERVE = 4096
/** How much of the usable window segments may fill where some have to go. */
const TARGET = 0.7

/** How full a model's window is, and what to do about it. */
export function contextBudget(use: ContextUse): ContextBudget {
  const { reservedTokens = Number.NaN, segments = [] } = use
  const estimate = Math.max(0, use.estimatedTokens)
  const window = Math.max(0, use.modelWindow)
  if (!Number.isFinite(estimate) || !Number.isFinite(window) || window === 0)
    return noBudget(estimate, window)

  const reserve = Number.isNaN(reservedTokens)
    ? Math.min(RESERVE, Math.floor(window / 4))
    : clamp(Math.floor(reservedTokens), 0, Math.floor(window / 2))
  const usable = Math.max(1, window - reserve)
  const ratio = estimate / usable
  const headroom = Math.max(0, usable - estimate)
  const pressure = pressureAt(ratio)
  const isTight = pressure === 'compact' || pressure === 'critical'
  const { keep, drop } = sortOut(segments, isTight ? Math.floor(usable * TARGET) : Number.POSITIVE_INFINITY)

  const percent = Math.round(ratio * 100)
  const size = `${estimate}/${usable} tokens, ${headroom} free`
  const plan = PLANS[pressure](percent, size, estimate - usable)
  return {
    estimatedTokens: estimate,
    window,
    reservedTokens: reserve,
    usableTokens: usable,
    usageRatio: Math.round(ratio * 100) / 100,
    headroomTokens: headroom,
    pressure,
    action: isTight && segments.length > 0 ? 'drop-segments' : ACTIONS[pressure],
    keep,
    drop,
    plan: drop.length > 0 ? `${plan} Drop first: ${drop.join(', ')}.` : plan,
    notes: drop.length > 0 ? [`${drop.length} low-priority segment(s) marked for drop/compaction first`] : [],
  }
}

function noBudget(estimate: number, window: number): ContextBudget {
  return {
    estimatedTokens: Number.isFinite(estimate) ? estimate : 0,
    window: Number.isFinite(window) ? window : 0,
    reservedTokens: 0,
    usableTokens: 0,
    usageRatio: 0,
    headroomTokens: 0,
    pressure: 'unknown',
    action: 'none',
    keep: [],
    drop: [],
    plan: 'Cannot compute a context budget: provide a positive estimatedTokens and modelWindow. No compaction advice offered.',
    notes: ['invalid token estimate or model window — no budget was computed'],
  }
}

function pressureAt(ratio: number): Pressure {
  if (ratio <= 0.6) return 'ok'
  if (ratio <= 0.8) return 'watch'
  return ratio <= 1 ? 'compact' : 'critical'
}

/** Without segments that could go. */
const ACTIONS = { ok: 'none', watch: 'none', compact: 'summarize', critical: 'compact' } as const

const PLANS: Readonly<Record<Pressure, (percent: number, size: string, over: number) => string>> = {
  ok: (percent, size) =>
    `Context at ${percent}% of the usable window (${size}). No compaction needed — keep the current plan and tool results.`,
  watch: (percent, size) =>
    `Context at ${percent}% (${size}). Avoid large file dumps; prefer targeted reads and summarize tool output as you go.`,
  compact: (percent, size) =>
    `Context at ${percent}% (${size}). Compact the oldest conversation and drop low-value tool output; keep system rules, the current request and recent decisions.`,
  critical: (percent, _, over) =>
    `Context is ${percent}% of the usable window — over by ${over} tokens. Compact NOW before the next call; keep only pinned essentials and a short summary.`,
}

/** What is pinned stays. Of the others, those that matter most and still fit. */
function sortOut(segments: readonly ContextSegment[], room: number): { keep: string[]; drop: string[] } {
  const ranked = segments
    .map(({ id, tokens, pinned, kind, importance }, index) => ({
      id: id || `seg-${index}`,
      tokens: Math.max(0, tokens || 0),
      pinned: pinned === true || kind === 'system',
      importance: clamp(importance ?? 0.5, 0, 1),
    }))
    .sort(
      (one, other) =>
        Number(other.pinned) - Number(one.pinned) ||
        other.importance - one.importance ||
        one.tokens - other.tokens,
    )
  const keep: string[] = []
  const drop: string[] = []
  let filled = 0
  for (const { id, tokens, pinned } of ranked) {
    const stays = pinned || filled + tokens <= room
    if (stays) filled += tokens
    ;(stays ? keep : drop).push(id)
  }
  return { keep, drop }
}

const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value))
