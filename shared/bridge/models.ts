import type {
  ListedModel,
  ModelInfoReply,
  ModelListing,
  ProviderCredentials,
  ProviderEnableRequest,
  ProviderEnableResult,
} from '../models/info.ts'
import type { ModelConfig, ProviderId } from '../models/providers.ts'
import type { RouterModelRow } from '../models/routerRows.ts'
import { type Reply, request } from './member.ts'

type OfProvider<Options, Result> = (provider: ProviderId, options?: Options) => Result

/** Providers and models, and figures of the program itself. */
export const MODELS = {
  appMetrics: request<() => unknown>('plm:app:metrics'),
  metricsHonesty: request<() => unknown>('plm:metrics:honesty'),
  // A masked key among the options stands for the stored one.
  providerVerify: request<OfProvider<ProviderCredentials, ModelListing<string>>>('plm:provider:verify'),
  listModels: request<OfProvider<ProviderCredentials, ModelListing<ListedModel>>>('plm:provider:listModels'),
  providerEnable: request<OfProvider<ProviderEnableRequest, ProviderEnableResult>>('plm:provider:enable'),
  openrouterLiveModels: request<() => readonly RouterModelRow[]>('plm:models:openrouter'),
  homeDir: request<() => string>('plm:app:homeDir'),
  modelInfo: request<(modelId: string) => ModelInfoReply>('plm:model:info'),
  aiComplete: request<(params: CompletionParams) => CompletionReply>('plm:ai:complete'),
}

/** One question to the model, without tools. */
export interface CompletionParams {
  prompt: string
  context?: string
  system?: string
  model?: ModelConfig
  maxTokens?: number
  temperature?: number
}

export type CompletionReply = Reply<{ text: string }>
