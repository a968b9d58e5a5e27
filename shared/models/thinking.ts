import { modelKey } from './ids.ts'
import type { ProviderId } from './providers.ts'

/** From not thinking at all to thinking as hard as can be. */
export const LEVEL_NAMES = ['off', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max'] as const
export type LevelName = (typeof LEVEL_NAMES)[number]

/** Who says how the levels of a model are called; a text of `effort.ts` tells people. */
type Source = 'claude' | 'openai' | 'oseries' | 'gemini' | 'glm' | 'generic'

/** What is known of a model's thinking. */
export interface Thinking {
  /** None where nothing can be chosen. A model that thinks and has no `off` here cannot be kept from it. */
  levels: readonly LevelName[]
  source?: Source
  /** Thinks, though nothing can be chosen. */
  always?: true
  /** Thinks unless it is told not to. */
  unasked?: true
  /** Refuses `temperature` and `top_p`, whether it thinks or not. */
  fixedSampling?: true
  /** Is told a number of tokens in place of a level. */
  budget?: true
  /** Seals its thinking together with the conversation before it, and refuses it when that has changed. */
  binds?: true
}

const NONE: Thinking = { levels: [] }
const ALWAYS: Thinking = { levels: [], always: true }
const GENERIC: Thinking = { levels: ['off', 'low', 'medium', 'high'], source: 'generic' }

const LOW_TO_MAX = ['low', 'medium', 'high', 'xhigh', 'max'] as const
const OFF_TO_MAX = ['off', ...LOW_TO_MAX] as const
const LOW_TO_HIGH = ['low', 'medium', 'high'] as const
const OFF_OR_HIGH: Thinking = { levels: ['off', 'high'] }

const CLAUDE = { source: 'claude', fixedSampling: true } as const
const GPT = { source: 'openai' } as const

/**
 * The first row that fits a model's key (see `modelKey`) holds. The last row of Claude and of GPT is their newest
 * kind: an id that nobody knows yet is taken for newer than the table, not for older.
 */
const MODELS: readonly (readonly [RegExp, Thinking])[] = [
  [
    /^claude-([1-3]|instant|[a-z]+-4(-[0-5])?(-\d{8}|-[a-z]|$))/,
    { levels: ['off', ...LOW_TO_HIGH], budget: true },
  ],
  [/^claude-[a-z]+-4-6/, { source: 'claude', levels: ['off', ...LOW_TO_HIGH, 'max'] }],
  [/^claude-([a-z]+-4|(opus|sonnet)-5(-[0-4])?(-\d{8}|-[a-z]|$))/, { ...CLAUDE, levels: OFF_TO_MAX }],
  [/^claude-haiku/, { ...CLAUDE, levels: OFF_TO_MAX, binds: true }],
  [/^claude-(fable|mythos)-5(-\d{8}|-[a-z]|$)/, { ...CLAUDE, levels: LOW_TO_MAX }],
  [/^claude/, { ...CLAUDE, levels: LOW_TO_MAX, binds: true }],

  [/^o\d/, { source: 'oseries', levels: LOW_TO_HIGH }],
  [/^(chatgpt|gpt-[1-4])/, NONE],
  [/^gpt-oss/, { ...GPT, levels: LOW_TO_HIGH }],
  [/^gpt-5-[2-5](?!\d)/, { ...GPT, levels: ['off', ...LOW_TO_HIGH, 'xhigh'] }],
  [/^gpt-5-1(?!\d)/, { ...GPT, levels: ['off', ...LOW_TO_HIGH] }],
  [/^gpt-5(?!-\d(?!\d))/, { ...GPT, levels: ['minimal', ...LOW_TO_HIGH] }],
  [/^gpt-(5-6|6-luna|6-1-terra)/, { ...GPT, levels: OFF_TO_MAX }],
  [/^gpt/, { ...GPT, levels: LOW_TO_MAX }],

  [/^gemini-3-[56]/, { source: 'gemini', levels: ['minimal', ...LOW_TO_HIGH] }],
  [/^gemini/, { source: 'gemini', levels: LOW_TO_HIGH }],
  [/^glm-5-3/, { source: 'glm', levels: ['low', 'high', 'max'] }],
  [/^deepseek/, { levels: ['off', 'low', 'high', 'max'], unasked: true }],
  [/^kimi-k2-7/, ALWAYS],
  [/^kimi-k2/, NONE],
  [/^kimi/, { levels: ['low', 'high', 'max'] }],
  [/^grok-(build|4-20)/, ALWAYS],
  [/^grok-4-3/, { levels: ['off', ...LOW_TO_HIGH] }],
  [/^grok-4-[67]/, { levels: [...LOW_TO_HIGH, 'xhigh'] }],
  [/^(magistral|mistral-(large-4|medium-3-5|small-26|[a-z]+-latest))/, OFF_OR_HIGH],
  [/^(mistral|ministral|codestral|devstral)/, NONE],
  [/^qwen.*coder/, NONE],
  [/^qw/, OFF_OR_HIGH],
]

/** What a server of the user's own calls its models says nothing about them. */
const OWN_SERVERS: readonly ProviderId[] = ['ollama', 'custom']

export function thinkingOf(provider: ProviderId, model: string): Thinking {
  if (OWN_SERVERS.includes(provider)) return GENERIC
  const key = modelKey(model)
  return MODELS.find(([form]) => form.test(key))?.[1] ?? GENERIC
}
