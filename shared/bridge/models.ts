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
  appMetrics: request<() => AppMetrics>('plm:app:metrics'),
  metricsHonesty: request<() => HonestyMetrics>('plm:metrics:honesty'),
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

/** Figures of the program's own processes, which are 0 when they can't be read, and of the machine. */
export interface AppMetrics {
  /** Of all processes added up, with one decimal. */
  cpuPercent: number
  memoryMB: number
  processes: number
  /** Of the main process. */
  pid: number
  uptimeSec: number
  /** Operating system and architecture. */
  platform: string
  hostMemTotalMB: number
  hostMemFreeMB: number
  /** The load of the last minute for each processor, at most 1. */
  hostCpuLoad: number
  /** Whether the desktop shows our icon, by which a hidden window comes back. */
  tray: boolean
}

/** How often the checks overruled a claim of success, and what proven work has cost. */
export interface HonestyMetrics {
  falseDone: FalseDoneRate
  /** The cheapest first, at most twelve. */
  costPerProvenChange: ProvenCostRow[]
}

export interface FalseDoneRate {
  /** Runs that claimed success. */
  claimed: number
  /** Those of them that the checks overruled. */
  falseDone: number
  /** The second by the first; 0 without any. */
  rate: number
}

export interface ProvenCostRow {
  /** "<provider>/<model>" */
  key: string
  provenChanges: number
  totalUsd: number
  perProvenUsd: number
}
