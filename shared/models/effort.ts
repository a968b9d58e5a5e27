import { type ModelConfig, PROVIDER_PRESETS, type ProviderId } from './providers.ts'
import { LEVEL_NAMES, type LevelName, type Thinking, thinkingOf } from './thinking.ts'

/*
 * How hard a model is asked to think: the levels that people see, and what each adds to a request. Which model has
 * which levels stands in `thinking.ts`.
 */

export interface EffortLevel {
  /** As stored in the model choice. */
  name: LevelName
  en: string
  ar: string
}

/** The levels of one model. Without any, no control is shown. */
export interface EffortDescriptor {
  provider: ProviderId
  model: string
  source: 'curated' | 'provider-catalog'
  /** The member of the request that carries the level. */
  param: string
  levels: readonly EffortLevel[]
  note?: { en: string; ar: string }
}

const LEVELS: Readonly<Record<LevelName, Omit<EffortLevel, 'name'>>> = {
  off: { en: 'Off', ar: 'إيقاف' },
  minimal: { en: 'Minimal', ar: 'أدنى' },
  low: { en: 'Low', ar: 'منخفض' },
  medium: { en: 'Medium', ar: 'متوسط' },
  high: { en: 'High', ar: 'مرتفع' },
  xhigh: { en: 'Extra high', ar: 'مرتفع جداً' },
  max: { en: 'Max', ar: 'أقصى' },
}

const NOTES = {
  claude: {
    en: 'Anthropic effort — exact values from the Anthropic API.',
    ar: 'جهد Anthropic — قيم فعلية من واجهة Anthropic.',
  },
  openai: {
    en: 'OpenAI reasoning_effort — exact values from the OpenAI API.',
    ar: 'reasoning_effort من OpenAI — قيم فعلية من واجهة OpenAI.',
  },
  oseries: {
    en: 'o-series reasoning_effort — exact values from the OpenAI API.',
    ar: 'reasoning_effort لسلسلة o — قيم فعلية من واجهة OpenAI.',
  },
  gemini: {
    en: 'Gemini reasoning_effort — exact values from the Gemini API.',
    ar: 'reasoning_effort من Gemini — قيم فعلية من واجهة Gemini.',
  },
  glm: {
    en: 'GLM effort (low/high/max) — curated from the published provider docs.',
    ar: 'جهد GLM (منخفض/مرتفع/أقصى) — مُنسّق من وثائق المزوّد المنشورة.',
  },
  generic: {
    en: 'No family match — honest generic stops, best-effort wire field.',
    ar: 'لم يتطابق نموذج العائلة — مراحل عامة صادقة، حقل إرسال بأفضل جهد.',
  },
  router: {
    en: 'OpenRouter reports reasoning support; the router receives reasoning.effort.',
    ar: 'OpenRouter يُبلّغ عن دعم التفكير؛ يصل إلى الموجّه reasoning.effort.',
  },
}

/** `routerReasons` is what the router's own list says of the model; nothing while that is not known. */
export function effortLevelsFor(
  provider: ProviderId,
  model: string,
  routerReasons?: boolean | null,
): EffortDescriptor {
  const thinking = thinkingOf(provider, model)
  const listed = provider === 'openrouter' && typeof routerReasons === 'boolean'
  const names = listed && !routerReasons ? [] : thinking.levels
  const note = listed ? NOTES.router : thinking.source && NOTES[thinking.source]
  return {
    provider,
    model,
    source: listed ? 'provider-catalog' : 'curated',
    param: wayOf(provider, thinking).param,
    levels: names.map((name) => ({ name, ...LEVELS[name] })),
    ...(note && { note }),
  }
}

/** The level of these that comes nearest to one chosen for another model, the lower of two. Null is "Auto". */
export function nearestLevel<Level extends { name: LevelName }>(
  levels: readonly Level[],
  chosen: string | undefined,
): Level | null {
  // Settings of earlier versions say "none" for some models.
  const wanted = LEVEL_NAMES.indexOf((chosen === 'none' ? 'off' : chosen) as LevelName)
  if (wanted < 0) return null
  const distance = ({ name }: Level) => Math.abs(LEVEL_NAMES.indexOf(name) - wanted)
  return levels.toSorted((a, b) => distance(a) - distance(b))[0] ?? null
}

/** What is told where no level is chosen. */
export const NO_EFFORT_SENT = {
  en: 'Provider default — no effort field sent yet',
  ar: 'افتراضي المزوّد — لم يُرسل حقل جهد بعد',
}

/** What the chosen level makes of a request. */
export interface EffortRequest {
  /** For the top of the body. */
  members: Readonly<Record<string, unknown>>
  headers: Readonly<Record<string, string>>
  /** The output limit, with room for the thinking where the limit would be spent on it. */
  limit: number
  /** Whether the model thinks before this answer, as far as it is known. */
  thinks: boolean
  /** Whether `temperature` and `top_p` may go along. */
  sampling: boolean
}

/** What an answer needs beside the thinking, and the least thinking beside a short answer. */
const ROOM_TOKENS = 4096

/** What a model choice makes of a request whose answer may have `limit` tokens. */
export function effortRequest(
  { provider, model, reasoning }: Pick<ModelConfig, 'provider' | 'model' | 'reasoning'>,
  limit: number,
  routerReasons?: boolean | null,
): EffortRequest {
  const thinking = thinkingOf(provider, model)
  const { levels } = effortLevelsFor(provider, model, routerReasons)
  const level = nearestLevel(levels, reasoning)?.name ?? null
  const way = wayOf(provider, thinking)
  const isForced = thinking.always || (levels.length > 0 && !thinking.levels.includes('off'))
  const thinks = level ? level !== 'off' : isForced || thinking.unasked === true
  const budget = thinking.budget && way.param === BUDGET.param ? budgetOf(level) : 0
  const isUnwanted = reasoning === 'off' || reasoning === 'none'
  return {
    members: way.members(level, thinking),
    headers: provider === 'anthropic' && thinking.binds ? BINDING_HEADERS : {},
    limit: Math.max(limit + (isForced && isUnwanted ? ROOM_TOKENS : 0), budget && budget + ROOM_TOKENS),
    thinks,
    sampling: takesSampling(provider, thinking, thinks),
  }
}

function takesSampling(provider: ProviderId, thinking: Thinking, thinks: boolean): boolean {
  const { sampling } = PROVIDER_PRESETS[provider].takes
  if (sampling !== 'unless thinking') return sampling === 'always'
  return !thinks && !thinking.fixedSampling
}

/** How a provider is told a level. No level is the model's own choice, for which most are told nothing. */
interface Way {
  param: string
  members(level: LevelName | null, thinking: Thinking): Record<string, unknown>
}

/** Most providers have a name for not thinking, in place of a member of its own. */
const sentName = (level: LevelName) => (level === 'off' ? 'none' : level)

const EFFORT = {
  param: 'reasoning_effort',
  members: (level: LevelName | null) => (level ? { reasoning_effort: sentName(level) } : {}),
}

const EFFORT_OR_DISABLED: Way = {
  param: EFFORT.param,
  members: (level) => (level === 'off' ? { thinking: { type: 'disabled' } } : EFFORT.members(level)),
}

const ADAPTIVE: Way = {
  param: 'output_config.effort',
  members(level, { binds }) {
    if (level === 'off') return { thinking: { type: 'disabled' } }
    if (!level && !binds) return {}
    const thinking = { type: 'adaptive', display: 'summarized', ...(binds && BINDING) }
    return { thinking, ...(level && { output_config: { effort: level } }) }
  },
}

/**
 * Between two runs the system prompt, the tools and shortened results change. The provider then leaves out the
 * thinking that was sealed together with them, in place of refusing the conversation.
 */
const BINDING = { block_binding: { prefix_mismatch_behavior: 'drop_block' } }
const BINDING_HEADERS = { 'anthropic-beta': 'thinking-binding-controls-2026-08-01' }

const BUDGET: Way = {
  param: 'thinking.budget_tokens',
  members(level) {
    const budget = budgetOf(level)
    return budget ? { thinking: { type: 'enabled', budget_tokens: budget } } : {}
  },
}

const BUDGETS: Readonly<Partial<Record<LevelName, number>>> = { low: 2048, medium: 8192, high: 16_384 }
const budgetOf = (level: LevelName | null) => (level && BUDGETS[level]) || 0

const WAYS: Readonly<Partial<Record<ProviderId, Way>>> = {
  anthropic: ADAPTIVE,
  openai: {
    param: 'reasoning.effort',
    members: (level) => (level ? { reasoning: { effort: sentName(level), summary: 'auto' } } : {}),
  },
  openrouter: {
    param: 'reasoning.effort',
    members: (level) => (level ? { reasoning: { effort: sentName(level) } } : {}),
  },
  deepseek: EFFORT_OR_DISABLED,
  zai: EFFORT_OR_DISABLED,
  qwen: {
    param: 'enable_thinking',
    members: (level) => (level ? { enable_thinking: level !== 'off' } : {}),
  },
}

function wayOf(provider: ProviderId, { budget }: Thinking): Way {
  return provider === 'anthropic' && budget ? BUDGET : (WAYS[provider] ?? EFFORT)
}
