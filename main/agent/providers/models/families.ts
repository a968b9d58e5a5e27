import { isProviderId, type ModelConfig, type ProviderId } from '../../../../shared/models/providers.ts'

/** Models of one maker or kind: they have the same strengths and the same blind spots. */
export type ModelFamily =
  | 'claude'
  | 'gpt'
  | 'glm'
  | 'deepseek'
  | 'gemini'
  | 'grok'
  | 'local'
  | 'open'
  | 'mistral'
  | 'custom'
  | 'openrouter'
  | 'unknown'

const PROVIDER_FAMILY: Readonly<Record<ProviderId, ModelFamily>> = {
  anthropic: 'claude',
  openai: 'gpt',
  zai: 'glm',
  deepseek: 'deepseek',
  gemini: 'gemini',
  xai: 'grok',
  ollama: 'local',
  moonshot: 'open',
  qwen: 'open',
  mistral: 'mistral',
  custom: 'custom',
  openrouter: 'openrouter',
}

const FAMILY_WORDS: readonly (readonly [RegExp, ModelFamily])[] = [
  [/claude/, 'claude'],
  [/\bgpt|o[134](-|$)|codex/, 'gpt'],
  [/glm|zhipu|z\.ai/, 'glm'],
  [/deepseek/, 'deepseek'],
  [/gemini/, 'gemini'],
  [/grok/, 'grok'],
  [/qwen|kimi|moonshot|minimax|llama|mixtral/, 'open'],
]

/** A provider's family; one that serves the models of many makers has the family of the model, if that is known. */
export function familyOf(provider: ProviderId, model = ''): ModelFamily {
  const own = isProviderId(provider) ? PROVIDER_FAMILY[provider] : 'unknown'
  if (!['openrouter', 'open', 'unknown'].includes(own)) return own
  const id = model.toLowerCase()
  return FAMILY_WORDS.find(([words]) => words.test(id))?.[1] ?? own
}

const ADDENDA: Readonly<Partial<Record<ModelFamily, string>>> = {
  glm: '[profile: GLM] When calling tools, emit STRICT JSON arguments — no comments, no trailing commas. Prefer edit_file/multi_edit with old_string copied VERBATIM from read_file output.',
  deepseek:
    '[profile: DeepSeek] Keep tool-call JSON exact. Large refactorings: use multi_edit to batch changes into one atomic call.',
  local:
    '[profile: local models] You MUST wrap tool calls exactly as instructed; if native calls fail, use the ```varova-tool fenced protocol.',
  open: '[profile: open models] Strict JSON in tool arguments; copy old_string verbatim.',
}

/** What the system prompt says to a model's family alone; empty for most. */
export function profileFor({ provider, model }: ModelConfig): { promptAddendum: string } {
  return { promptAddendum: ADDENDA[familyOf(provider, model)] ?? '' }
}
