/*
 * Asks one configured provider for a picture with a single JSON request and hands back the decoded
 * bytes. The choice of provider, its address and its key all come from the settings. The answer is
 * read as text before anything is judged, so the same body can explain a refusal or be searched
 * for base64 data. From the request on, a network failure, a refused status and an answer without
 * a picture take the same way out: an error text with the key removed.
 */
import { messageOf } from '../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { PROVIDER_PRESETS } from '../../../shared/models/providers.ts'
import type { AppSettings } from '../../../shared/settings/settings.ts'
import { timeLimit } from '../../services/net/timeLimit.ts'
import { redactKeys } from './redactKeys.ts'
import { configuredProviders, refCreds } from './routing.ts'
import { pictureTypeOf } from './wire/images.ts'
import { operationUrl } from './wire/place.ts'

const TIMEOUT_MS = 180_000

export interface ImageWish {
  prompt: string
  /** Such as "1024x1024". */
  size: string
  format: 'png' | 'jpeg' | 'webp'
}

/** A new picture from the first provider with a key that makes any. Never rejects. */
export async function generateImage(
  { prompt, size, format }: ImageWish,
  settings: Readonly<AppSettings>,
  signal: AbortSignal,
): Promise<{ ok: true; bytes: Buffer } | { ok: false; error: string }> {
  // The order of the configured providers decides. If the chosen one fails, no other is tried.
  const provider = configuredProviders(settings).find((id) => PROVIDER_PRESETS[id].imageModel)
  if (!provider) return { ok: false, error: 'no provider that can generate images is configured.' }
  const { apiKey = '', ...address } = refCreds(settings, { provider })
  const model = { provider, model: PROVIDER_PRESETS[provider].imageModel ?? '' }
  try {
    const response = await fetch(operationUrl({ model, ...address }, 'images/generations'), {
      method: 'POST',
      headers: { Authorization: `Bearer ${apiKey}`, 'Content-Type': 'application/json' },
      body: JSON.stringify({ model: model.model, prompt, size, output_format: format }),
      // It would hand the key to another host.
      redirect: 'manual',
      signal: timeLimit(TIMEOUT_MS, signal),
    })
    const body = await response.text()
    // Because redirects are not followed, a 3xx answer also ends here.
    if (!response.ok) throw new Error(`HTTP ${response.status} — ${body.slice(0, 400)}`)
    const bytes = pictureIn(body)
    // Decoding base64 does not throw on bad input, so the bytes themselves must show that they are
    // a picture.
    if (!pictureTypeOf(bytes)) throw new Error('the answer holds no picture.')
    return { ok: true, bytes }
  } catch (error) {
    return { ok: false, error: redactKeys(messageOf(error), apiKey) }
  }
}

/** Empty when the answer has another form. */
function pictureIn(body: string): Buffer {
  const data = parseRecord(body)?.data
  const base64: unknown = Array.isArray(data) ? data[0]?.b64_json : undefined
  return Buffer.from(typeof base64 === 'string' ? base64 : '', 'base64')
}
