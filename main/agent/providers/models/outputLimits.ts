/** The largest output of each model that has a known one, by its id in lower case. */
const MAX_OUTPUT: Readonly<Record<string, number>> = {
  'claude-opus-5-5': 128_000,
  'claude-sonnet-5-5': 128_000,
  'claude-haiku-5-5': 128_000,
  'claude-fable-5-1': 128_000,
  'claude-opus-4-8': 128_000,
  'claude-sonnet-4-6': 128_000,
  'claude-haiku-4-5': 64_000,
  'gpt-6.1-sol': 128_000,
  'gpt-6.1-sol-pro': 128_000,
  'gpt-6.1-terra': 128_000,
  'gpt-6.1-terra-pro': 128_000,
  'gpt-6-astra': 128_000,
  'gpt-6-luna': 128_000,
  'gpt-5.5': 128_000,
  'gpt-5.3-codex': 128_000,
  'gpt-5.1-codex-max': 128_000,
  'gpt-5.1-codex-mini': 128_000,
  o3: 100_000,
  'gemini-4-argon': 65_536,
  'gemini-3.8-flash': 65_536,
  'gemini-3.5-flash-lite': 65_536,
  'gemini-3.1-pro': 65_536,
  'grok-4.7': 64_000,
  'grok-4.6': 64_000,
  'grok-4.3': 64_000,
  'deepseek-flash': 384_000,
  'deepseek-v4-pro': 384_000,
  'qwen3.8-max': 131_072,
  'qwen3.7-plus': 131_072,
  'qwen3.8-flash': 131_072,
  'kimi-k3.1-pro': 131_072,
  'kimi-k2.7-code': 230_000,
  'glm-5.3': 128_000,
  'glm-5.3-flashx': 131_072,
  'glm-4.6': 128_000,
  'minimax-m3.1-flash': 524_288,
  'minimax-m3': 512_000,
}

const DEFAULT_MAX_TOKENS_FALLBACK = 16_384
/** A longer answer is rarely wanted, and some providers reserve the whole limit. */
const DEFAULT_CAP = 32_000

/** The output limit of a call whose model choice sets none. */
export function defaultMaxTokensFor(modelId: string): number {
  const id = modelId.toLowerCase()
  const most = Object.hasOwn(MAX_OUTPUT, id) ? MAX_OUTPUT[id] : undefined
  return most ? Math.min(most, DEFAULT_CAP) : DEFAULT_MAX_TOKENS_FALLBACK
}
