export type ProviderId =
  | 'anthropic'
  | 'openai'
  | 'openrouter'
  | 'ollama'
  | 'gemini'
  | 'zai'
  | 'deepseek'
  | 'xai'
  | 'moonshot'
  | 'qwen'
  | 'mistral'
  | 'custom'

/** A model choice: who answers, and how. */
export interface ModelConfig {
  provider: ProviderId
  model: string
  temperature?: number
  maxTokens?: number
  /** The name of a reasoning-effort level. */
  reasoning?: string
  topP?: number
  stop?: string[]
  parallelToolCalls?: boolean
}

export interface ProviderPreset {
  label: string
  /** Without a "/" at the end; empty where the user names the address. */
  baseUrl: string
  /** The wire protocol: `anthropic` is the messages protocol, `openai` the chat-completions protocol. */
  protocol: 'anthropic' | 'openai'
  keyless?: true
  /** The environment variable that may hold a key. */
  envKey?: string
  /** The ids offered until the provider has listed its own, the default first. */
  models: readonly string[]
  /** The known ids, written as the provider's own API writes them. */
  catalogue: readonly string[]
}

/** The order is the one that people see. */
export const PROVIDER_PRESETS: Readonly<Record<ProviderId, ProviderPreset>> = {
  anthropic: {
    label: 'Anthropic (Claude)',
    baseUrl: 'https://api.anthropic.com',
    protocol: 'anthropic',
    envKey: 'ANTHROPIC_API_KEY',
    models: [
      'claude-opus-5.5',
      'claude-sonnet-5.5',
      'claude-haiku-5.5',
      'claude-fable-5.1',
      'claude-opus-5',
      'claude-sonnet-5',
    ],
    catalogue: [
      'claude-opus-5-5',
      'claude-sonnet-5-5',
      'claude-haiku-5-5',
      'claude-fable-5-1',
      'claude-opus-4-8',
      'claude-sonnet-4-6',
      'claude-haiku-4-5',
    ],
  },
  openai: {
    label: 'OpenAI (GPT)',
    baseUrl: 'https://api.openai.com/v1',
    protocol: 'openai',
    envKey: 'OPENAI_API_KEY',
    models: ['gpt-6.1-terra', 'gpt-6.1-sol', 'gpt-6-astra', 'gpt-5.3-codex', 'gpt-5.5', 'gpt-5.5-mini'],
    catalogue: [
      'gpt-6.1-sol',
      'gpt-6.1-sol-pro',
      'gpt-6.1-terra',
      'gpt-6.1-terra-pro',
      'gpt-6-astra',
      'gpt-6-luna',
      'gpt-5.5',
      'gpt-5.3-codex',
      'gpt-5.1-codex-max',
      'gpt-5.1-codex-mini',
      'o3',
    ],
  },
  openrouter: {
    label: 'OpenRouter',
    baseUrl: 'https://openrouter.ai/api/v1',
    protocol: 'openai',
    envKey: 'OPENROUTER_API_KEY',
    models: [
      'anthropic/claude-opus-5.5',
      'openai/gpt-6-astra',
      'openai/gpt-6.1-sol',
      'anthropic/claude-sonnet-5.5',
      'google/gemini-4-argon',
      'qwen/qwen3.8-max',
      'moonshotai/kimi-k3.1-pro',
      'openai/gpt-5.3-codex',
      'z-ai/glm-5.3',
      'minimax/minimax-m3.1-flash',
      'deepseek/deepseek-chat',
      'x-ai/grok-4.7',
    ],
    catalogue: [
      'anthropic/claude-sonnet-5.5',
      'anthropic/claude-opus-5.5',
      'openai/gpt-6.1-terra-pro',
      'openai/gpt-6.1-sol-pro',
      'google/gemini-4-argon',
      'google/gemini-3.8-flash',
      'x-ai/grok-4.7',
      'moonshotai/kimi-k3.1-pro',
      'z-ai/glm-5.3',
      'qwen/qwen3-coder-next',
      'deepseek/deepseek-v4.1-flash-1017',
      'minimax/minimax-m3.1-flash',
      'mistralai/devstral-2512',
      'meta/muse-spark-1.3',
      'nvidia/nemotron-3.5-super-vl:free',
      'nvidia/nemotron-3-ultra-550b-a55b:free',
      'cohere/north-mini-code:free',
      'google/gemma-4-31b-it:free',
    ],
  },
  ollama: {
    label: 'Ollama (local)',
    baseUrl: 'http://localhost:11434/v1',
    protocol: 'openai',
    keyless: true,
    models: ['qwen3-coder', 'deepseek-v4-pro', 'glm-5.2', 'kimi-k3', 'devstral-small-2', 'gpt-oss:20b'],
    catalogue: [],
  },
  gemini: {
    label: 'Google Gemini',
    baseUrl: 'https://generativelanguage.googleapis.com/v1beta/openai',
    protocol: 'openai',
    envKey: 'GEMINI_API_KEY',
    models: ['gemini-4-argon', 'gemini-3.8-flash', 'gemini-3.6-flash', 'gemini-3.5-flash-lite'],
    catalogue: ['gemini-4-argon', 'gemini-3.8-flash', 'gemini-3.5-flash-lite', 'gemini-3.1-pro'],
  },
  zai: {
    label: 'Z.ai (GLM)',
    baseUrl: 'https://api.z.ai/api/paas/v4',
    protocol: 'openai',
    envKey: 'ZAI_API_KEY',
    models: ['glm-5.3', 'glm-5.3-prime', 'glm-5.3-flash', 'glm-5.3-flashx', 'glm-5.2'],
    catalogue: ['glm-5.3', 'glm-5.3-flash', 'glm-5.3-flashx', 'glm-4.6', 'glm-4.7-flash'],
  },
  deepseek: {
    label: 'DeepSeek',
    baseUrl: 'https://api.deepseek.com/v1',
    protocol: 'openai',
    envKey: 'DEEPSEEK_API_KEY',
    models: ['deepseek-flash', 'deepseek-v4-pro', 'deepseek-chat', 'deepseek-reasoner'],
    catalogue: ['deepseek-flash', 'deepseek-v4-pro'],
  },
  xai: {
    label: 'xAI (Grok)',
    baseUrl: 'https://api.x.ai/v1',
    protocol: 'openai',
    envKey: 'XAI_API_KEY',
    models: ['grok-4.7', 'grok-4.6', 'grok-build-0.1', 'grok-4.20'],
    catalogue: ['grok-4.7', 'grok-4.6', 'grok-4.3', 'grok-build-0.1'],
  },
  moonshot: {
    label: 'Moonshot (Kimi)',
    baseUrl: 'https://api.moonshot.ai/v1',
    protocol: 'openai',
    envKey: 'MOONSHOT_API_KEY',
    models: ['kimi-k3.1-pro', 'kimi-k3', 'kimi-k2.7-code', 'kimi-k2.7-code-highspeed'],
    catalogue: ['kimi-k3.1-pro', 'kimi-k3', 'kimi-k2.7-code'],
  },
  qwen: {
    label: 'Qwen (DashScope)',
    baseUrl: 'https://dashscope-intl.aliyuncs.com/compatible-mode/v1',
    protocol: 'openai',
    envKey: 'QWEN_API_KEY',
    models: ['qwen3.8-max', 'qwen3.8-flash', 'qwen3.7-plus', 'qwen3-coder-next', 'qwen3-coder-flash'],
    catalogue: ['qwen3.8-max', 'qwen3.7-plus', 'qwen3.8-flash', 'qwen3-coder-flash', 'qwen3-coder-next'],
  },
  mistral: {
    label: 'Mistral AI',
    baseUrl: 'https://api.mistral.ai/v1',
    protocol: 'openai',
    envKey: 'MISTRAL_API_KEY',
    models: [
      'mistral-large-4',
      'devstral-2512',
      'codestral-2508',
      'mistral-medium-3-5',
      'mistral-small-2603',
    ],
    catalogue: ['mistral-large-4-0', 'mistral-medium-3-5', 'codestral-25-08', 'devstral-2512'],
  },
  custom: {
    label: 'Custom (OpenAI-compatible)',
    baseUrl: '',
    protocol: 'openai',
    models: [],
    catalogue: [],
  },
}

export const PROVIDER_IDS = Object.keys(PROVIDER_PRESETS) as ProviderId[]

export function isProviderId(value: unknown): value is ProviderId {
  return typeof value === 'string' && Object.hasOwn(PROVIDER_PRESETS, value)
}

/** Providers whose models cannot be called without a key. A custom address may do without one. */
export function needsKey(provider: ProviderId): boolean {
  return !PROVIDER_PRESETS[provider]?.keyless && provider !== 'custom'
}

/** The model taken where the program itself chooses one of this provider, as for an independent verifier. */
export const ROUTED_MODELS: Readonly<Partial<Record<ProviderId, string>>> = {
  anthropic: 'claude-sonnet-4-5',
  openai: 'gpt-5.1-codex',
  zai: 'glm-4.7',
  deepseek: 'deepseek-chat',
  gemini: 'gemini-3-pro-preview',
  xai: 'grok-4',
}
