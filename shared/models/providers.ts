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

/** How a provider is spoken to: the messages protocol, the chat-completions protocol, or the responses protocol. */
export type Protocol = 'anthropic' | 'openai' | 'responses'

/**
 * What a provider's requests may hold. Some refuse a whole request for one member too many, so whatever is not named
 * here is not sent. How a level of thinking is sent stands in `effort.ts`, since it differs by model.
 */
export interface Takes {
  /** The member that limits the output. */
  limit: 'max_tokens' | 'max_completion_tokens' | 'max_output_tokens'
  /** `temperature` and `top_p`. `effortRequest` says whether they go along: some new models refuse them as well. */
  sampling: 'always' | 'unless thinking' | 'never'
  /** Texts that end the answer. */
  stop: boolean
  /** The value of `stream_options`, where the provider knows that member. */
  streamOptions?: Readonly<Record<string, boolean>>
  /** Marks that say up to where a request shall be cached. */
  marks: boolean
  /** The whole form of a call's id. Nine letters and digits fit every provider. */
  callIds: RegExp
  /** False where nothing but an answer may follow a tool's result: what the user says joins the last result, as parts. */
  userAfterResult: boolean
  /** True where a schema may not have a `type` beside `anyOf`: there it moves into the branches. */
  typeInBranches?: true
  /** The most tools of one request. */
  maxTools?: number
  /** Further members of every request. */
  extra?: Readonly<Record<string, unknown>>
  /** Further members of a request that has tools. */
  withTools?: Readonly<Record<string, unknown>>
  headers?: Readonly<Record<string, string>>
}

/**
 * Where a provider's own part of an earlier answer stands when it goes back. That part is sealed reasoning for the
 * most part, without which a provider refuses the conversation or forgets why it made its calls.
 *
 * - `blocks`: all blocks of the answer in their order, as content of the message
 * - `items`: items of their own, before the calls to which they led
 * - `reasoning_details`, `reasoning_content`: a member of the message
 * - `extra_content`: a member of each call that had one
 * - `thinking_part`: the first part of the message's content
 */
export type Back =
  'blocks' | 'items' | 'reasoning_details' | 'extra_content' | 'reasoning_content' | 'thinking_part' | 'none'

export interface ProviderPreset {
  label: string
  /** Without a "/" at the end; empty where the user names the address. */
  baseUrl: string
  protocol: Protocol
  takes: Takes
  back: Back
  /**
   * What stands in that place for a message with calls that another provider made, or whose own part is lost; for
   * `extra_content` the signature of the first call. Nothing where the provider does without.
   */
  standIn?: string
  keyless?: true
  /** Where the host lists its models, if that is not beside the other operations. */
  listPath?: string
  /** The environment variable that may hold a key. */
  envKey?: string
  /** The ids offered until the provider has listed its own, the default first. */
  models: readonly string[]
  /** The known ids, written as the provider's own API writes them. */
  catalogue: readonly string[]
  /** The one that makes pictures, where the provider has any. */
  imageModel?: string
}

/** What the chat protocol has in common. Each provider says what differs. */
const CHAT: Takes = {
  limit: 'max_tokens',
  sampling: 'always',
  stop: true,
  streamOptions: { include_usage: true },
  marks: false,
  // Kimi calls them "functions.read_file:0", wherever it runs.
  callIds: /^[\w.:-]{1,64}$/,
  userAfterResult: true,
}

/** Kimi and DeepSeek want their reasoning at every message with calls, and Kimi refuses an empty text. */
const NOT_RECORDED = '(not recorded)'

/** This name can never belong to anybody else, and the product has no address of its own. */
const PRODUCT_ADDRESS = 'https://varova.invalid'

/** The order is the one that people see. */
export const PROVIDER_PRESETS: Readonly<Record<ProviderId, ProviderPreset>> = {
  anthropic: {
    label: 'Anthropic (Claude)',
    baseUrl: 'https://api.anthropic.com',
    protocol: 'anthropic',
    takes: {
      limit: 'max_tokens',
      sampling: 'unless thinking',
      stop: true,
      marks: true,
      callIds: /^[\w-]{1,64}$/,
      userAfterResult: true,
    },
    back: 'blocks',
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
    protocol: 'responses',
    takes: {
      limit: 'max_output_tokens',
      sampling: 'never',
      stop: false,
      streamOptions: { include_obfuscation: false },
      marks: false,
      callIds: /^[\w-]{1,64}$/,
      userAfterResult: true,
      maxTools: 128,
      // Nothing stays with the provider, so its reasoning comes along, sealed.
      extra: { store: false, include: ['reasoning.encrypted_content'] },
    },
    back: 'items',
    envKey: 'OPENAI_API_KEY',
    imageModel: 'gpt-image-1',
    models: ['gpt-6.1-terra', 'gpt-6.1-sol', 'gpt-6-astra', 'gpt-6-luna', 'gpt-5.5', 'gpt-5.3-codex'],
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
    takes: {
      ...CHAT,
      marks: true,
      extra: { usage: { include: true } },
      headers: { 'HTTP-Referer': PRODUCT_ADDRESS, 'X-Title': 'Varova' },
    },
    back: 'reasoning_details',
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
    takes: withoutStreamOptions(CHAT),
    back: 'none',
    keyless: true,
    listPath: '/api/tags',
    models: ['qwen3-coder', 'deepseek-v4-pro', 'glm-5.2', 'kimi-k3', 'devstral-small-2', 'gpt-oss:20b'],
    catalogue: [],
  },
  gemini: {
    label: 'Google Gemini',
    baseUrl: 'https://generativelanguage.googleapis.com/v1beta/openai',
    protocol: 'openai',
    takes: CHAT,
    back: 'extra_content',
    standIn: 'skip_thought_signature_validator',
    envKey: 'GEMINI_API_KEY',
    models: ['gemini-3.8-flash', 'gemini-3.6-flash', 'gemini-3.5-flash-lite', 'gemini-4-argon'],
    catalogue: ['gemini-4-argon', 'gemini-3.8-flash', 'gemini-3.5-flash-lite', 'gemini-3.1-pro'],
  },
  zai: {
    label: 'Z.ai (GLM)',
    baseUrl: 'https://api.z.ai/api/paas/v4',
    protocol: 'openai',
    // Without it, a long file arrives in one piece after minutes of silence.
    takes: { ...CHAT, withTools: { tool_stream: true } },
    back: 'reasoning_content',
    envKey: 'ZAI_API_KEY',
    models: ['glm-5.3', 'glm-5.3-prime', 'glm-5.3-flash', 'glm-5.3-flashx', 'glm-5.2'],
    catalogue: ['glm-5.3', 'glm-5.3-flash', 'glm-5.3-flashx', 'glm-4.6', 'glm-4.7-flash'],
  },
  deepseek: {
    label: 'DeepSeek',
    baseUrl: 'https://api.deepseek.com/v1',
    protocol: 'openai',
    takes: { ...CHAT, sampling: 'unless thinking' },
    back: 'reasoning_content',
    standIn: NOT_RECORDED,
    envKey: 'DEEPSEEK_API_KEY',
    models: ['deepseek-flash', 'deepseek-v4-pro'],
    catalogue: ['deepseek-flash', 'deepseek-v4-pro'],
  },
  xai: {
    label: 'xAI (Grok)',
    baseUrl: 'https://api.x.ai/v1',
    protocol: 'openai',
    takes: { ...CHAT, limit: 'max_completion_tokens', stop: false },
    back: 'none',
    envKey: 'XAI_API_KEY',
    models: ['grok-4.7', 'grok-4.6', 'grok-4.3', 'grok-build-0.1'],
    catalogue: ['grok-4.7', 'grok-4.6', 'grok-4.3', 'grok-build-0.1'],
  },
  moonshot: {
    label: 'Moonshot (Kimi)',
    baseUrl: 'https://api.moonshot.ai/v1',
    protocol: 'openai',
    takes: { ...CHAT, limit: 'max_completion_tokens', sampling: 'never', typeInBranches: true },
    back: 'reasoning_content',
    standIn: NOT_RECORDED,
    envKey: 'MOONSHOT_API_KEY',
    models: ['kimi-k3.1-pro', 'kimi-k3', 'kimi-k2.7-code', 'kimi-k2.7-code-highspeed'],
    catalogue: ['kimi-k3.1-pro', 'kimi-k3', 'kimi-k2.7-code'],
  },
  qwen: {
    label: 'Qwen (DashScope)',
    baseUrl: 'https://dashscope-intl.aliyuncs.com/compatible-mode/v1',
    protocol: 'openai',
    takes: CHAT,
    back: 'reasoning_content',
    envKey: 'QWEN_API_KEY',
    models: ['qwen3.8-max', 'qwen3.8-flash', 'qwen3.7-plus', 'qwen3-coder-next', 'qwen3-coder-flash'],
    catalogue: ['qwen3.8-max', 'qwen3.7-plus', 'qwen3.8-flash', 'qwen3-coder-flash', 'qwen3-coder-next'],
  },
  mistral: {
    label: 'Mistral AI',
    baseUrl: 'https://api.mistral.ai/v1',
    protocol: 'openai',
    takes: { ...withoutStreamOptions(CHAT), callIds: /^[a-z\d]{9}$/i, userAfterResult: false },
    back: 'thinking_part',
    envKey: 'MISTRAL_API_KEY',
    models: ['mistral-large-4', 'mistral-medium-3-5', 'mistral-small-2603', 'codestral-2508'],
    catalogue: ['mistral-large-4-0', 'mistral-medium-3-5', 'codestral-25-08', 'devstral-2512'],
  },
  custom: {
    label: 'Custom (OpenAI-compatible)',
    baseUrl: '',
    protocol: 'openai',
    takes: { ...CHAT, marks: true },
    back: 'reasoning_content',
    models: [],
    catalogue: [],
  },
}

/** Some refuse the member, others bring the usage unasked. */
function withoutStreamOptions({ streamOptions, ...takes }: Takes): Takes {
  return takes
}

export const PROVIDER_IDS = Object.keys(PROVIDER_PRESETS) as ProviderId[]

export function isProviderId(value: unknown): value is ProviderId {
  return typeof value === 'string' && Object.hasOwn(PROVIDER_PRESETS, value)
}

/** Providers whose models cannot be called without a key. A custom address may do without one. */
export function needsKey(provider: ProviderId): boolean {
  return !PROVIDER_PRESETS[provider]?.keyless && provider !== 'custom'
}
