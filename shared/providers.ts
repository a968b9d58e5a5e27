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
