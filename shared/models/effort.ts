import { bareModelId } from './ids.ts'
import type { ProviderId } from './providers.ts'
import type { RouterEffortSignal } from './routerRows.ts'

export type EffortFamily = 'claude' | 'o-series' | 'gpt5' | 'gemini' | 'glm' | 'generic'

/** The request parameter that carries the level. */
export type EffortParam = 'thinking.budget_tokens' | 'reasoning_effort' | 'reasoning' | 'none'

export interface EffortLevel {
  /** As stored in the model choice and as sent. */
  name: string
  en: string
  ar: string
}

/** How hard one model can be asked to think, and how to ask. */
export interface EffortDescriptor {
  provider: ProviderId
  model: string
  family: EffortFamily
  source: 'curated' | 'provider-catalog'
  param: EffortParam
  levels: readonly EffortLevel[]
  defaultLevel: string
  note: { en: string; ar: string }
}

/** The fields that a level adds to the top of a request's body. */
export interface EffortWire {
  thinking?: { type: 'enabled'; budget_tokens: number }
  reasoning_effort?: string
  reasoning?: { effort: string }
}

const LV = {
  off: { name: 'off', en: 'Off', ar: 'إيقاف' },
  none: { name: 'none', en: 'None', ar: 'لا شيء' },
  minimal: { name: 'minimal', en: 'Minimal', ar: 'أدنى' },
  low: { name: 'low', en: 'Low', ar: 'منخفض' },
  medium: { name: 'medium', en: 'Medium', ar: 'متوسط' },
  high: { name: 'high', en: 'High', ar: 'مرتفع' },
  max: { name: 'max', en: 'Max', ar: 'أقصى' },
} as const satisfies Record<string, EffortLevel>

/** What a claude model may think with, in tokens. */
const THINKING_BUDGETS: Readonly<Record<string, number>> = { low: 2048, medium: 8192, high: 16384 }

const NOTE = {
  openai: {
    en: 'OpenAI reasoning_effort — exact values from the OpenAI API.',
    ar: 'reasoning_effort من OpenAI — قيم فعلية من واجهة OpenAI.',
  },
  oseries: {
    en: 'o-series reasoning_effort — exact values from the OpenAI API.',
    ar: 'reasoning_effort لسلسلة o — قيم فعلية من واجهة OpenAI.',
  },
  claude: {
    en: 'Anthropic extended thinking — stops map to real budget_tokens (the API has no named levels).',
    ar: 'التفكير الممتد من Anthropic — تُترجم المراحل إلى budget_tokens حقيقية (الواجهة لا تعرف مستويات مُسمّاة).',
  },
  gemini: {
    en: 'Gemini direct gateway has no named effort field; low/high are curated stops only.',
    ar: 'بوابة Gemini المباشرة لا تحتوي حقل جهد مُسمّى؛ منخفض/مرتفع مجرد مراحل مُنسّقة.',
  },
  glm: {
    en: 'GLM effort (low/high/max) — curated from the published provider docs.',
    ar: 'جهد GLM (منخفض/مرتفع/أقصى) — مُنسّق من وثائق المزوّد المنشورة.',
  },
  generic: {
    en: 'No family match — honest generic stops, best-effort wire field.',
    ar: 'لم يتطابق نموذج العائلة — مراحل عامة صادقة، حقل إرسال بأفضل جهد.',
  },
  routerReasoning: {
    en: 'OpenRouter reports reasoning support; the router receives reasoning.effort.',
    ar: 'OpenRouter يُبلّغ عن دعم التفكير؛ يصل إلى الموجّه reasoning.effort.',
  },
  routerEffort: {
    en: 'OpenRouter reports reasoning_effort support; the exact value is passed through.',
    ar: 'OpenRouter يُبلّغ عن دعم reasoning_effort؛ تُمرَّر القيمة كما هي.',
  },
}

interface FamilyRow {
  /** The first is the default. */
  levels: readonly [EffortLevel, ...EffortLevel[]]
  param: EffortParam
  note: { en: string; ar: string }
}

const FAMILIES: Readonly<Record<EffortFamily, FamilyRow>> = {
  gpt5: { levels: [LV.minimal, LV.low, LV.medium, LV.high], param: 'reasoning_effort', note: NOTE.openai },
  'o-series': { levels: [LV.low, LV.medium, LV.high], param: 'reasoning_effort', note: NOTE.oseries },
  claude: {
    levels: [LV.none, LV.low, LV.medium, LV.high],
    param: 'thinking.budget_tokens',
    note: NOTE.claude,
  },
  gemini: { levels: [LV.low, LV.high], param: 'none', note: NOTE.gemini },
  glm: { levels: [LV.low, LV.high, LV.max], param: 'reasoning_effort', note: NOTE.glm },
  generic: { levels: [LV.off, LV.low, LV.medium, LV.high], param: 'reasoning_effort', note: NOTE.generic },
}

function effortFamilyFor(provider: ProviderId, model: string): EffortFamily {
  const id = bareModelId(model)
  if (provider === 'anthropic' || /^claude(-|$)/.test(id)) return 'claude'
  if (/^o\d/.test(id)) return 'o-series'
  if (/gpt-?[56]|codex/.test(id)) return 'gpt5'
  if (id.includes('gemini')) return 'gemini'
  if (id.includes('glm')) return 'glm'
  return 'generic'
}

/** The levels always come from the family; the router's signal only decides how a level is sent. */
export function effortLevelsFor(
  provider: ProviderId,
  model: string,
  signal?: RouterEffortSignal | null,
): EffortDescriptor {
  const family = effortFamilyFor(provider, model)
  const { levels, param, note } = FAMILIES[family]
  return {
    provider,
    model,
    family,
    source: 'curated',
    param,
    levels,
    defaultLevel: levels[0].name,
    note,
    ...(provider === 'openrouter' && signal && routerWay(signal)),
  }
}

function routerWay(signal: RouterEffortSignal): Partial<EffortDescriptor> {
  if (signal.supportsReasoningEffort)
    return { source: 'provider-catalog', param: 'reasoning_effort', note: NOTE.routerEffort }
  if (signal.supportsReasoning)
    return { source: 'provider-catalog', param: 'reasoning', note: NOTE.routerReasoning }
  return {}
}

/** A level of this model, for a level that may have been chosen for another. */
export function normalizeEffortLevel(descriptor: EffortDescriptor, level?: string): string {
  const offers = (name: string) => descriptor.levels.some((one) => one.name === name)
  if (level && offers(level)) return level
  if (level === 'off' && offers('none')) return 'none'
  if (level === 'none' && offers('off')) return 'off'
  return descriptor.defaultLevel
}

export function effortWireFor(descriptor: EffortDescriptor, level?: string): EffortWire {
  const name = normalizeEffortLevel(descriptor, level)
  if (isOff(descriptor, name)) return {}
  switch (descriptor.param) {
    case 'thinking.budget_tokens':
      return { thinking: { type: 'enabled', budget_tokens: budgetOf(name) } }
    case 'reasoning_effort':
      return { reasoning_effort: name }
    case 'reasoning':
      return { reasoning: { effort: name } }
    case 'none':
      return {}
  }
}

function isOff({ param }: EffortDescriptor, level: string): boolean {
  return param === 'thinking.budget_tokens' ? budgetOf(level) === 0 : level === 'off' || level === 'none'
}

/** Tokens for extended thinking; 0 means that none is asked for. */
export function thinkingBudgetFor(provider: ProviderId, model: string, level?: string): number {
  const descriptor = effortLevelsFor(provider, model)
  return descriptor.param === 'thinking.budget_tokens' ? budgetOf(normalizeEffortLevel(descriptor, level)) : 0
}

const budgetOf = (level: string): number => THINKING_BUDGETS[level] ?? 0
