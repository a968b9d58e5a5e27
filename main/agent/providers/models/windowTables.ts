/** Context windows in tokens. The keys are in the form of `modelKey` and also answer for longer ids. */
export const CONTEXT_WINDOWS: Readonly<Record<string, number>> = {
  // Anthropic
  'claude-opus-5-5': 1_000_000,
  'claude-sonnet-5-5': 1_000_000,
  'claude-haiku-5-5': 1_000_000,
  'claude-fable-5-1': 1_000_000,
  'claude-opus-5': 1_000_000,
  'claude-sonnet-5': 1_000_000,
  'claude-opus-4-8': 1_000_000,
  'claude-sonnet-4-6': 1_000_000,
  'claude-haiku-4-5': 200_000,
  'claude-sonnet-4-5': 200_000,
  'claude-opus-4-1': 200_000,
  'claude-sonnet-4': 200_000,
  'claude-3-7': 200_000,
  'claude-3-5': 200_000,

  // OpenAI
  'gpt-6-1-terra': 1_050_000,
  'gpt-6-1-sol': 1_050_000,
  'gpt-6-astra': 1_050_000,
  'gpt-6-luna': 1_050_000,
  'gpt-6': 1_050_000,
  'gpt-5-3-codex': 400_000,
  'gpt-5-2-codex': 400_000,
  'gpt-5-1-codex': 400_000,
  'gpt-5-5': 1_050_000,
  'gpt-5-2': 400_000,
  'gpt-5-1': 400_000,
  'gpt-5': 400_000,
  'gpt-4-1': 1_000_000,
  'gpt-4o': 128_000,
  'o3-mini': 200_000,
  o3: 200_000,
  'o4-mini': 200_000,

  // Google
  'gemini-4-argon': 1_048_576,
  'gemini-3-8-flash': 1_048_576,
  'gemini-3-6-flash': 1_048_576,
  'gemini-3-5-flash-lite': 1_048_576,
  'gemini-3-1-pro': 1_048_576,
  'gemini-3': 1_048_576,
  'gemini-2-5-pro': 1_048_576,
  'gemini-2-5-flash': 1_048_576,
  'gemini-2': 1_048_576,

  // DeepSeek
  'deepseek-flash': 1_000_000,
  'deepseek-v4': 1_000_000,
  'deepseek-chat': 1_000_000,
  'deepseek-reasoner': 1_000_000,
  deepseek: 64_000,

  // Z.ai (GLM)
  'glm-5': 1_048_576,
  'glm-4-7': 200_000,
  'glm-4-6': 200_000,
  'glm-4-5': 128_000,
  'glm-4': 128_000,

  // xAI
  'grok-4-7': 500_000,
  'grok-4-6': 500_000,
  'grok-4-3': 1_000_000,
  'grok-4-5': 500_000,
  'grok-build': 256_000,
  'grok-4-20': 2_000_000,
  grok: 256_000,

  // Moonshot
  'kimi-k3': 1_048_576,
  'kimi-k2-7': 262_144,
  'kimi-k2': 262_144,
  kimi: 262_144,

  // Qwen
  'qwen3-8': 1_000_000,
  'qwen3-7-plus': 256_000,
  'qwen3-7': 1_000_000,
  'qwen3-coder-next': 1_000_000,
  'qwen3-coder': 256_000,
  qwen: 128_000,

  // Mistral
  'mistral-large-4': 1_048_576,
  'mistral-medium': 262_144,
  'mistral-small': 128_000,
  'devstral-2512': 256_000,
  devstral: 128_000,
  codestral: 256_000,
  mistral: 128_000,

  // MiniMax
  'minimax-m3': 1_000_000,
  minimax: 200_000,

  // Meta and free router models
  muse: 1_000_000,
  'muse-glimmer': 131_072,
  'north-mini-code': 262_144,
  'gemma-4': 262_144,
  nemotron: 1_000_000,

  // Other and local models
  llama: 128_000,
  'gpt-oss': 128_000,
}

/** Families that offer a window of about a million tokens; what the page shows. Keys as above, "_" being a dash too. */
export const CURATED_ONE_M_WINDOWS: Readonly<Record<string, number>> = {
  // Anthropic
  'claude-opus-5-5': 1_000_000,
  'claude-sonnet-5-5': 1_000_000,
  'claude-haiku-5-5': 1_000_000,
  'claude-fable-5': 1_000_000,
  'claude-opus-5': 1_000_000,
  'claude-sonnet-5': 1_000_000,
  'claude-opus-4-8': 1_000_000,
  'claude-sonnet-4-6': 1_000_000,
  'claude-sonnet-4-5': 1_000_000,
  'claude-haiku-4-5': 1_000_000,

  // OpenAI
  'gpt-6': 1_050_000,
  'gpt-5-5': 1_050_000,
  'gpt-4-1': 1_000_000,

  // Google
  'gemini-4': 1_048_576,
  'gemini-3': 1_048_576,
  'gemini-2-5': 1_048_576,
  'gemini-2': 1_048_576,

  // Other families
  'deepseek-v4': 1_000_000,
  'deepseek-flash': 1_000_000,
  'deepseek-chat': 1_000_000,
  'deepseek-reasoner': 1_000_000,
  'glm-5': 1_048_576,
  'kimi-k3': 1_048_576,
  'qwen4-max': 1_000_000,
  'qwen3-8': 1_000_000,
  'qwen3-7': 1_000_000,
  'qwen3-coder-next': 1_000_000,
  'minimax-m3': 1_000_000,
  muse: 1_000_000,
  nemotron: 1_000_000,
  'grok-4-3': 1_000_000,
}
