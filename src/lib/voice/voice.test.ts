/*
 * Checks the pure parts of voice input, with no microphone or audio context: resampling, the WAV
 * bytes, the level and the failure texts.
 */
import { expect, test } from 'vitest'
import { voiceFailure } from './errors.ts'
import { levelOf } from './levelMeter.ts'
import { downsampleTo16k, encodeWav } from './wav.ts'

test('a recording at 48 kHz is averaged down by three', () => {
  // Seven samples make two whole groups of three; the seventh is dropped.
  const samples = Float32Array.of(0, 0.25, 0.5, 1, 1, 1, 0.5)
  expect([...downsampleTo16k(samples, 48_000)]).toEqual([0.25, 1])
})

test('a WAV file says what it holds, and too loud a sample does not turn over', () => {
  const bytes = encodeWav(Float32Array.of(0, 1.5, -1))
  const file = new DataView(bytes)
  expect(new TextDecoder().decode(bytes.slice(8, 16))).toBe('WAVEfmt ')
  // Three samples take 6 bytes, so the size at offset 4 is 44 - 8 + 6 = 42.
  expect([4, 24, 40].map((at) => file.getUint32(at, true))).toEqual([42, 16_000, 6])
  expect([44, 46, 48].map((at) => file.getInt16(at, true))).toEqual([0, 32_767, -32_767])
})

test('the level is 0 in silence and never above 1', () => {
  expect(levelOf(new Uint8Array(512).fill(128))).toBe(0)
  // 255 gives 3.6 × 127/128, about 3.57, which is cut to 1.
  expect(levelOf(new Uint8Array(512).fill(255))).toBe(1)
})

test.each([
  ['TIMEOUT', 'Transcription timed out — the audio may be too long.'],
  ['HTTP 401 — bad key', 'Voice input failed (HTTP 401 — bad key)'],
  ['', 'Voice input failed.'],
])('the failure "%s" reads: %s', (code, en) => {
  expect(voiceFailure(code)).toMatchObject({ en })
})
