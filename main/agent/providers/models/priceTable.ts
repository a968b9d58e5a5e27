/**
 * US dollars per million input and output tokens. The keys are in the form of `modelKey`; one key also answers for
 * every id that continues it after a dash.
 */
export const RATES: Readonly<Record<string, readonly [input: number, output: number]>> = {
  // Anthropic
  'claude-opus-5-5': [4, 20],
  'claude-sonnet-5-5': [2, 10],
  'claude-haiku-5-5': [0.1, 0.5],
  'claude-fable-5-1': [10, 50],
  'claude-opus-5': [4, 20],
  'claude-sonnet-5': [2, 10],
  'claude-opus-4-8': [5, 25],
  'claude-sonnet-4-6': [3, 15],
  'claude-haiku-4-5': [1, 5],
  'claude-sonnet-4-5': [3, 15],
  'claude-opus-4-1': [15, 75],
  'claude-sonnet-4': [3, 15],

  // OpenAI
  'gpt-6-1-terra-pro': [2.5, 12],
  'gpt-6-1-terra': [1, 5],
  'gpt-6-1-sol-pro': [10, 50],
  'gpt-6-1-sol': [2, 10],
  'gpt-6-astra': [10, 50],
  'gpt-6-luna': [0.1, 0.5],
  'gpt-6': [2, 10],
  'gpt-5-3-codex': [1.75, 14],
  'gpt-5-2-codex': [1.75, 14],
  'gpt-5-1-codex-mini': [0.25, 2],
  'gpt-5-1-codex': [1.25, 10],
  'gpt-5-5': [5, 30],
  'gpt-5-2': [1.25, 10],
  'gpt-5-1': [1.25, 10],
  'gpt-5-mini': [0.25, 2],
  'gpt-4-1': [2, 8],
  'o3-mini': [1.1, 4.4],
  o3: [2, 8],
  'o4-mini': [1.1, 4.4],

  // Google
  'gemini-4-argon': [4, 20],
  'gemini-3-8-flash': [1.5, 7.5],
  'gemini-3-6-flash': [0.3, 1.2],
  'gemini-3-5-flash-lite': [0.3, 2.5],
  'gemini-3-1-pro': [2, 12],
  'gemini-3-pro': [2, 12],
  'gemini-3-flash': [0.15, 0.6],
  'gemini-2-5-pro': [1.25, 10],
  'gemini-2-5-flash': [0.3, 2.5],

  // Z.ai (GLM)
  'glm-5-3-prime': [2.8, 8.8],
  'glm-5-3-flashx': [0.37, 1.25],
  'glm-5-3-flash': [0.15, 0.5],
  'glm-5-3': [1.4, 4.4],
  'glm-5-2': [1.4, 4.4],
  'glm-4-7-flash': [0, 0],
  'glm-4-7': [0.6, 2.2],
  'glm-4-6': [0.6, 2.2],

  // DeepSeek
  'deepseek-flash': [0.3, 1.2],
  'deepseek-v4-1-flash': [0.3, 1.2],
  'deepseek-v4-pro': [1.32, 3.96],
  'deepseek-reasoner': [0.55, 2.19],
  'deepseek-chat': [0.27, 1.1],
  deepseek: [0.27, 1.1],

  // xAI
  'grok-4-7': [2, 6],
  'grok-4-6': [2, 6],
  'grok-4-3': [1.25, 2.5],
  'grok-4-5': [2, 6],
  'grok-build-0-1': [1, 2],
  'grok-4-20': [2, 6],
  'grok-4': [3, 15],

  // Moonshot
  'kimi-k3-1-pro': [2, 10],
  'kimi-k3-1': [2, 10],
  'kimi-k3': [3, 16],
  'kimi-k2-7-code': [0.6, 3.5],
  'kimi-k2': [0.6, 2.5],

  // Qwen
  'qwen3-8-max': [2, 6],
  'qwen3-8-flash': [0.15, 0.47],
  'qwen3-7-plus': [0.4, 1.6],
  'qwen3-coder-next': [0.12, 0.8],
  'qwen3-coder-flash': [0.3, 1.5],
  'qwen3-coder': [0.3, 1.2],

  // Mistral
  'mistral-large-4': [0.7, 2.1],
  'mistral-medium-3-5': [1.5, 7.5],
  'mistral-small-2603': [0.1, 0.3],
  'devstral-2512': [0.4, 2],
  codestral: [0.3, 0.9],
  devstral: [0.4, 1.6],

  // MiniMax
  'minimax-m3-1-flash': [0.075, 0.3],
  minimax: [0.3, 1.2],

  // Meta
  'muse-spark': [1.25, 4.25],
  'muse-glimmer': [0.3, 1.2],
  muse: [4, 20],

  // Free router models
  'north-mini-code': [0, 0],
  'gemma-4': [0, 0],

  // Local models
  'qwen2-5-coder': [0, 0],
  'gpt-oss': [0, 0],
  llama: [0, 0],
  nemotron: [0, 0],
}
