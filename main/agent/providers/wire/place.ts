import { createHash } from 'node:crypto'
import { presetOf, providerBaseUrl } from '../../../../shared/models/presets.ts'
import {
  type ModelConfig,
  PROVIDER_PRESETS,
  type ProviderPreset,
} from '../../../../shared/models/providers.ts'
import type { StreamArgs } from '../types.ts'

/** What tells one place from another. */
type Place = { model: ModelConfig; baseUrl?: string | undefined }

/**
 * The very place that a call goes to: a model of a provider, and the address where the user named another than the
 * provider's own. What is learned of one place, or sealed there, means nothing anywhere else.
 */
export function placeOf({ model: { provider, model }, baseUrl }: Place): string {
  return `${provider}|${model}${hasOwnAddress(provider, baseUrl) ? `|${digest(providerBaseUrl(provider, baseUrl))}` : ''}`
}

export const hasOwnAddress = (provider: string, baseUrl: string | undefined): boolean =>
  providerBaseUrl(provider, baseUrl) !== presetOf(provider)?.baseUrl

/** What is known of the provider's requests. */
export const recordOf = ({ model }: StreamArgs): ProviderPreset => PROVIDER_PRESETS[model.provider]

/** The address of one operation: "https://host/v1" and "chat/completions". */
export function operationUrl(
  { model, baseUrl }: Pick<StreamArgs, 'model' | 'baseUrl'>,
  operation: string,
): string {
  const base = providerBaseUrl(model.provider, baseUrl) || PROVIDER_PRESETS.openai.baseUrl
  // Local servers are often entered as a bare origin.
  const bare = URL.canParse(base) && new URL(base).pathname === '/'
  return `${base}${bare ? '/v1' : ''}/${operation}`
}

/** Nine small letters and digits, always the same for the same text. */
export const digest = (text: string): string =>
  BigInt(`0x${createHash('sha256').update(text).digest('hex')}`)
    .toString(36)
    .slice(-9)
