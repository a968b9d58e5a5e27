/*
 * Runs transcribeAudio against a throwaway HTTP server on the loopback address, and resolveAsr on
 * plain settings without a network. listen starts the server, points the saved settings at it and
 * hands back a list that fills as requests arrive. transcribeAudio reads its settings from the
 * store, so they have to be saved before it is called; resolveAsr gets them as an argument.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { saveSettings } from '../../services/settings/store.ts'
import { resolveAsr, transcribeAudio } from './transcription.ts'

// Set before each test body, so that the folder is in place when listen saves the settings.
beforeEach(() => vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder()))

const SPEECH = `data:audio/webm;codecs=opus;base64,${Buffer.from('beep').toString('base64')}`

/** A provider that gives this answer. Returns what it was asked. */
async function listen(status: number, answer: string) {
  const asked: { url?: string; key?: string; form: FormData }[] = []
  const server = createServer(async (request, response) => {
    const { url = '', headers } = request
    // The boundary between the parts of the form stands in the content-type header, so the body
    // can only be parsed together with it.
    const body = await new Response(Buffer.concat(await request.toArray()), {
      headers: { 'content-type': headers['content-type'] ?? '' },
    }).formData()
    asked.push({ url, key: headers.authorization ?? '', form: body })
    response.writeHead(status).end(answer)
  })
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  onTestFinished(() => void server.close())
  // The slash at the end is part of the test: the request must still arrive at
  // /v1/audio/transcriptions, without a doubled slash.
  const baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1/`
  saveSettings({
    ...DEFAULT_SETTINGS,
    model: { provider: 'openai', model: 'm' },
    providers: { openai: { apiKey: 'sk-own', baseUrl }, zai: { apiKey: 'sk-own', baseUrl } },
  })
  return asked
}

test('speech is sent to the provider once, and comes back as text', async () => {
  const asked = await listen(200, '{"text":" add tests "}')
  expect(await transcribeAudio(SPEECH, 'audio/webm;codecs=opus')).toEqual({ ok: true, text: 'add tests' })
  expect(asked).toHaveLength(1)
  expect(asked[0]).toMatchObject({ url: '/v1/audio/transcriptions', key: 'Bearer sk-own' })
  // The file is compared on its own; toEqual on the rest then also fails when an unexpected field
  // is sent.
  const { file, ...fields } = Object.fromEntries(asked[0]?.form ?? []) as Record<string, unknown>
  expect(fields).toEqual({ model: 'whisper-1', language: 'en' })
  // Size 4 is "beep" after decoding; its base64 text has 8 characters. The codecs parameter is
  // gone from the type.
  expect(file).toMatchObject({ name: 'audio.webm', type: 'audio/webm', size: 4 })
})

// A body that quotes the key comes back redacted, an empty body leaves no dash after the status,
// and a 200 without usable text counts as a failure.
test.each([
  [401, '{"error":{"message":"bad key sk-own"}}', 'HTTP 401 — bad key [REDACTED]'],
  [500, '', 'HTTP 500'],
  [200, '{"text":" "}', 'EMPTY_TRANSCRIPT'],
  [200, 'no JSON', 'EMPTY_TRANSCRIPT'],
])('the answer %i %s: %s', async (status, answer, error) => {
  await listen(status, answer)
  expect(await transcribeAudio(SPEECH, 'audio/webm')).toEqual({ ok: false, error })
})

test('a provider that reads WAV and MP3 alone is sent nothing else', async () => {
  const asked = await listen(200, '{"text":"ok"}')
  const settings = { ...DEFAULT_SETTINGS, voice: { ...DEFAULT_SETTINGS.voice, asrProvider: 'zai' } }
  saveSettings({ ...settings, providers: { zai: { apiKey: 'k' } } })
  expect(await transcribeAudio(SPEECH, 'audio/webm')).toEqual({ ok: false, error: 'VOICE_FORMAT' })
  expect(await transcribeAudio('data:audio/wav;base64,', 'audio/wav')).toMatchObject({ error: 'EMPTY_AUDIO' })
  expect(asked).toEqual([])
})

// A blank choice works like "auto". A named provider wins over the one of the model, and one
// without a built-in address, such as "own", works as soon as the settings give it an address.
test.each([
  ['off', 'openai', {}, { error: 'VOICE_DISABLED' }],
  ['auto', 'anthropic', {}, { error: 'NO_TRANSCRIPTION_ENDPOINT' }],
  ['auto', 'deepseek', { apiKey: 'k' }, { error: 'NO_TRANSCRIPTION_ENDPOINT' }],
  ['auto', 'openai', {}, { error: 'NO_API_KEY' }],
  ['', 'moonshot', { apiKey: ' k ' }, { apiKey: 'k', model: 'whisper-1' }],
  ['groq', 'anthropic', { apiKey: 'k' }, { provider: 'groq', model: 'whisper-large-v3' }],
  ['own', 'openai', { apiKey: 'k', baseUrl: 'http://host/v1/' }, { baseUrl: 'http://host/v1' }],
])('voice by "%s" beside a model of %s', (asrProvider, provider, entry, expected) => {
  // The entry is stored under both names, so a row finds it whichever of the two providers is
  // picked.
  const settings = {
    ...DEFAULT_SETTINGS,
    model: { provider: provider as 'openai', model: 'm' },
    voice: { ...DEFAULT_SETTINGS.voice, asrProvider },
    providers: { [asrProvider || provider]: entry, [provider]: entry },
  }
  expect(resolveAsr(settings)).toMatchObject(expected)
})
