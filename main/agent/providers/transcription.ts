/*
 * Sends one recording to a speech-to-text endpoint and gives back its words or an error string.
 * The settings are first resolved to a route of address, key and model; the recording is then
 * packed into a form and posted there in a single attempt. What can be refused locally, such as
 * missing audio, a missing key or a format that the provider does not read, is refused before
 * anything goes over the network.
 */
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import type { Reply } from '../../../shared/bridge/member.ts'
import { fullAddress, withoutLogin, withoutMarks } from '../../../shared/models/access.ts'
import { PROVIDER_PRESETS } from '../../../shared/models/providers.ts'
import type { AppSettings } from '../../../shared/settings/settings.ts'
import { getSettings } from '../../services/settings/store.ts'
import { networkErrorMessage, reasonIn } from './errors.ts'
import { redactKeys } from './redactKeys.ts'

/**
 * Covers the whole exchange, reading the answer included, because fetch and the body share one
 * signal.
 */
const TIMEOUT_MS = 45_000
/**
 * Cuts a raw body only; a reason that reasonIn finds is passed on at its own length.
 */
const MAX_DETAIL = 200

interface Listener {
  baseUrl: string
  model: string
}

/** Who turns speech into text. Others can when the user gives their address. */
const LISTENERS: Partial<Record<string, Listener>> = {
  openai: { baseUrl: PROVIDER_PRESETS.openai.baseUrl, model: 'whisper-1' },
  groq: { baseUrl: 'https://api.groq.com/openai/v1', model: 'whisper-large-v3' },
  zai: { baseUrl: PROVIDER_PRESETS.zai.baseUrl, model: 'glm-asr-2512' },
  zhipu: { baseUrl: 'https://open.bigmodel.cn/api/paas/v4', model: 'glm-asr-2512' },
  openrouter: { baseUrl: PROVIDER_PRESETS.openrouter.baseUrl, model: 'openai/whisper-large-v3' },
  moonshot: { baseUrl: PROVIDER_PRESETS.moonshot.baseUrl, model: 'whisper-1' },
  qwen: { baseUrl: PROVIDER_PRESETS.qwen.baseUrl, model: 'whisper-1' },
  mistral: { baseUrl: PROVIDER_PRESETS.mistral.baseUrl, model: 'whisper-1' },
}

/**
 * Asked only when the choice is "auto". A user who names one of these outright gets past this
 * check and then needs an address in the settings, as LISTENERS has none for them.
 */
const DEAF = new Set(['anthropic', 'ollama'])
const ONLY_WAV_OR_MP3 = new Set(['zai', 'zhipu'])

/**
 * Turns a recording into text. A failure is a code that the page puts into words, or what the provider or the network
 * has said. Never rejects.
 */
export async function transcribeAudio(base64: string, mimeType: string): Promise<Reply<{ text: string }>> {
  const settings = getSettings()
  // Drops a data URL's head up to the first comma: "data:audio/webm;codecs=opus;base64,YmVlcA=="
  // leaves "YmVlcA==". Bare base64 passes unchanged.
  const audio = base64.replace(/^data:[^,]*,/, '')
  if (!audio) return failed('EMPTY_AUDIO')
  // Resolved before the format is checked, since which formats are taken depends on the provider.
  const route = resolveAsr(settings)
  if ('error' in route) return failed(route.error)
  const takesAny = !ONLY_WAV_OR_MP3.has(route.provider)
  // Takes audio/wav, audio/x-wav, audio/wave, audio/mpeg and audio/mp3. The pattern is anchored at
  // its end, so a type with parameters after it is turned down.
  if (!takesAny && !/^audio\/(?:x-)?(?:wave?|mpeg|mp3)$/i.test(mimeType)) return failed('VOICE_FORMAT')
  return post(route, formOf(Buffer.from(audio, 'base64'), mimeType, route.model, settings.voice.language))
}

interface AsrRoute extends Listener {
  provider: string
  apiKey: string
}

/** Who listens: the provider that is chosen for it, else the one of the model in use. */
export function resolveAsr({ voice, model, providers }: AppSettings): AsrRoute | { error: string } {
  const wanted = trimmedText(voice.asrProvider) || 'auto'
  if (wanted === 'off') return { error: 'VOICE_DISABLED' }
  const provider = wanted === 'auto' ? model.provider : wanted
  if (!provider) return { error: 'NO_PROVIDER' }
  if (wanted === 'auto' && DEAF.has(provider)) return { error: 'NO_TRANSCRIPTION_ENDPOINT' }

  // The name may be any text from the settings, so despite the cast there may be no entry; hence
  // the optional access below.
  const entry = providers[provider as keyof typeof providers]
  const listener = LISTENERS[provider]
  // The user's address goes before the built-in one. It is checked ahead of the key, so a provider
  // that lacks both reports the missing endpoint.
  const baseUrl = withoutLogin(fullAddress(entry?.baseUrl)) || listener?.baseUrl
  if (!baseUrl) return { error: 'NO_TRANSCRIPTION_ENDPOINT' }
  const apiKey = withoutMarks(entry?.apiKey)
  if (!apiKey) return { error: 'NO_API_KEY' }
  return {
    provider,
    baseUrl,
    apiKey,
    model: trimmedText(voice.asrModel) || listener?.model || 'whisper-1',
  }
}

/** @param mimeType such as "audio/webm;codecs=opus" */
function formOf(audio: Buffer<ArrayBuffer>, mimeType: string, model: string, language: string): FormData {
  // "audio/webm;codecs=opus" becomes "audio/webm", which is also the fallback for an empty type.
  const type = (mimeType.split(';')[0] ?? '').trim() || 'audio/webm'
  // The file name carries the format too: audio/x-wav and audio/wave both give "audio.wav",
  // audio/mpeg gives "audio.mpeg".
  const ending = (type.split('/')[1] || 'webm').replace(/^x-/, '').replace('wave', 'wav')
  const form = new FormData()
  form.set('file', new Blob([audio], { type }), `audio.${ending}`)
  form.set('model', model)
  const [spoken = ''] = trimmedText(language).toLowerCase().split(/[-_]/)
  // "en-US" is sent as "en". "auto" would fit the pattern, so it is ruled out by name; without the
  // field no language is imposed on the provider.
  if (spoken !== 'auto' && /^[a-z]{2,8}$/.test(spoken)) form.set('language', spoken)
  return form
}

async function post({ baseUrl, apiKey }: AsrRoute, body: FormData): Promise<Reply<{ text: string }>> {
  const signal = AbortSignal.timeout(TIMEOUT_MS)
  try {
    // No content type is set here: fetch writes it itself, with the boundary of the form.
    const headers = { Authorization: `Bearer ${apiKey}` }
    const url = `${baseUrl}/audio/transcriptions`
    // A redirect would hand the key to another host.
    const response = await fetch(url, { method: 'POST', headers, body, signal, redirect: 'manual' })
    const answer = await response.text()
    // A redirect is not followed and is not ok either, so it ends here as a failure.
    if (!response.ok) {
      const reason = reasonIn(parseRecord(answer)) || answer.trim().slice(0, MAX_DETAIL)
      // Providers may quote the key in their complaint, and this text is returned to the caller.
      const detail = redactKeys(reason, apiKey)
      return failed(`HTTP ${response.status}${detail && ` — ${detail}`}`)
    }
    const text = trimmedText(parseRecord(answer)?.text)
    return text ? { ok: true, text } : failed('EMPTY_TRANSCRIPT')
  } catch (error) {
    // The timeout is the only thing that aborts this signal, so an aborted signal means that time
    // ran out, whatever error fetch threw.
    return failed(signal.aborted ? 'TIMEOUT' : redactKeys(networkErrorMessage(error), apiKey) || 'UNKNOWN')
  }
}

const failed = (error: string) => ({ ok: false, error }) as const
