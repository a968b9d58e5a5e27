/** What speech needs, and every service takes. */
export const SPEECH_RATE = 16_000

/** Several samples become one by their mean. A slower recording stays as it is. */
export function downsampleTo16k(samples: Float32Array, rate: number): Float32Array {
  if (rate <= SPEECH_RATE) return samples
  const step = rate / SPEECH_RATE
  return Float32Array.from({ length: Math.floor(samples.length / step) }, (_, at) => {
    const run = samples.subarray(Math.floor(at * step), Math.floor((at + 1) * step))
    return run.reduce((sum, sample) => sum + sample, 0) / run.length
  })
}

const HEADER_BYTES = 44

/** A WAV file of one channel with 16 bits a sample. */
export function encodeWav(samples: Float32Array, rate = SPEECH_RATE): ArrayBuffer {
  const bytes = samples.length * 2
  const file = new DataView(new ArrayBuffer(HEADER_BYTES + bytes))
  const word = (at: number, letters: string) =>
    [...letters].forEach((letter, index) => {
      file.setUint8(at + index, letter.charCodeAt(0))
    })
  word(0, 'RIFF')
  file.setUint32(4, HEADER_BYTES - 8 + bytes, true)
  word(8, 'WAVEfmt ')
  file.setUint32(16, 16, true)
  file.setUint16(20, 1, true) // plain samples
  file.setUint16(22, 1, true) // one channel
  file.setUint32(24, rate, true)
  file.setUint32(28, rate * 2, true)
  file.setUint16(32, 2, true) // bytes a sample
  file.setUint16(34, 16, true) // bits a sample
  word(36, 'data')
  file.setUint32(40, bytes, true)
  samples.forEach((sample, at) => {
    const clamped = Math.max(-1, Math.min(1, sample))
    file.setInt16(HEADER_BYTES + at * 2, Math.round(clamped * 0x7fff), true)
  })
  return file.buffer
}
