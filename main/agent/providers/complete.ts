import { messageOf } from '../../../shared/base/messageOf.ts'
import { fenced } from '../../../shared/base/text.ts'
import type { CompletionParams, CompletionReply } from '../../../shared/bridge/models.ts'
import type { ProviderCredentials } from '../../../shared/models/info.ts'
import { presetOf } from '../../../shared/models/presets.ts'
import { type ModelConfig, needsKey } from '../../../shared/models/providers.ts'
import type { UsageRecord } from '../../../shared/run/usage.ts'
import { getSettings } from '../../services/settings/store.ts'
import { collectText } from './collectText.ts'
import { redactKeys } from './redactKeys.ts'
import { refCreds } from './routing.ts'

const DEFAULT_MAX_TOKENS = 1024
const MAX_CONTEXT_CHARS = 12_000
const POLL_MS = 120
const LIMIT_MS = 60_000

const INLINE_SYSTEM =
  'You are an expert code assistant embedded in a desktop editor. Return ONLY the requested code or text — no explanations, no markdown fences unless the user explicitly asks for a whole markdown document. Preserve the surrounding indentation style and language of the provided context.'

/** Only the beginning of its context is sent; its model stands in place of the one in use. */
export interface CompletionRequest extends CompletionParams {
  /** Read again and again: the call ends when it says so. */
  signal?: { readonly aborted: boolean }
  onUsage?(usage: UsageRecord): void
}

interface ModelAccess extends ProviderCredentials {
  model: ModelConfig
}

/** One answer to one prompt, without tools or reasoning, within a minute. Failures come back as text. */
export async function aiComplete(request: CompletionRequest): Promise<CompletionReply> {
  const creds = resolveCreds(request.model)
  const { model, apiKey, baseUrl } = creds
  const missing = missingFor(creds)
  if (missing) return { ok: false, error: missing }

  const ended = new AbortController()
  const poll = setInterval(() => request.signal?.aborted && ended.abort(), POLL_MS)
  const limit = setTimeout(() => ended.abort(), LIMIT_MS)
  const temperature = request.temperature ?? model.temperature
  try {
    const text = await collectText({
      model: {
        ...model,
        maxTokens: request.maxTokens ?? model.maxTokens ?? DEFAULT_MAX_TOKENS,
        ...(temperature !== undefined && { temperature }),
        reasoning: 'off',
      },
      ...(apiKey && { apiKey }),
      ...(baseUrl && { baseUrl }),
      system: request.system?.trim() || INLINE_SYSTEM,
      messages: [{ role: 'user', text: userText(request) }],
      signal: ended.signal,
      ...(request.onUsage && { onUsage: request.onUsage }),
    })
    return { ok: true, text }
  } catch (error) {
    if (ended.signal.aborted) return { ok: false, error: 'aborted' }
    return { ok: false, error: redactKeys(messageOf(error), apiKey) }
  } finally {
    clearInterval(poll)
    clearTimeout(limit)
  }
}

/** The model in use unless another is asked for. Its key may also stand in the provider's own environment variable. */
export function resolveCreds(override?: ModelConfig): ModelAccess {
  const settings = getSettings()
  const model = override ?? settings.model
  const stored = refCreds(settings, model)
  const variable = presetOf(model.provider)?.envKey
  const apiKey = stored.apiKey ?? (variable && process.env[variable]?.trim())
  return { model, ...stored, ...(apiKey && { apiKey }) }
}

/** What the user has to set up first. The codes before the colon are known to the callers. */
function missingFor({ model: { provider, model }, apiKey, baseUrl }: ModelAccess): string | null {
  if (!model) return 'no_model: pick a model in Settings first'
  if (provider === 'custom' && !baseUrl)
    return 'no_base_url: add the custom endpoint URL in Settings → AI providers first'
  if (needsKey(provider) && !apiKey)
    return `no_api_key: ${provider} needs YOUR API key (BYOK). Open Settings → AI providers and add a key for ${provider}.`
  return null
}

function userText({ prompt, context = '' }: CompletionRequest): string {
  return context ? `${prompt}\n\n${fenced(context.slice(0, MAX_CONTEXT_CHARS))}` : prompt
}
