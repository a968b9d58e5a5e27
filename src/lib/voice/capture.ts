import { downsampleTo16k, encodeWav, SPEECH_RATE } from './wav.ts'

/** A recording under way. */
export interface Capture {
  /** For whoever wants to know how loud it is. */
  stream: MediaStream
  /** Ends it and gives what was said. Without a sound, the file is empty. */
  finish(): Promise<Blob>
  /** Lets go of the microphone and of what was said. */
  drop(): void
}

export const canCapture = (): boolean =>
  Boolean(navigator.mediaDevices?.getUserMedia) && 'AudioContext' in window

/**
 * Records the microphone of this id; any, when there is none. `compressed` for services that take the browser's own
 * format; all others get plain samples.
 */
export async function startCapture(deviceId: string, compressed: boolean): Promise<Capture> {
  const audio = deviceId ? { deviceId: { exact: deviceId } } : true
  const stream = await navigator.mediaDevices.getUserMedia({ audio })
  try {
    return compressed && 'MediaRecorder' in window ? recordCompressed(stream) : recordSamples(stream)
  } catch (error) {
    release(stream)
    throw error
  }
}

/** The system's own light goes out when every track has stopped. */
const release = (stream: MediaStream): void => {
  for (const track of stream.getTracks()) track.stop()
}

function recordCompressed(stream: MediaStream): Capture {
  const recorder = new MediaRecorder(stream)
  const chunks: Blob[] = []
  recorder.ondataavailable = ({ data }) => data.size > 0 && chunks.push(data)
  recorder.start()
  const stop = () => {
    if (recorder.state !== 'inactive') recorder.stop()
    release(stream)
  }
  return {
    stream,
    async finish() {
      // The last chunk comes before this event. A microphone that was pulled out has ended the recorder already.
      const ended = new Promise((resolve) => recorder.addEventListener('stop', resolve))
      const wasActive = recorder.state !== 'inactive'
      stop()
      if (wasActive) await ended
      return new Blob(chunks, { type: recorder.mimeType || 'audio/webm' })
    },
    drop: stop,
  }
}

const BLOCK = 4096

function recordSamples(stream: MediaStream): Capture {
  const context = new AudioContext({ sampleRate: SPEECH_RATE })
  const source = context.createMediaStreamSource(stream)
  const processor = context.createScriptProcessor(BLOCK, 1, 1)
  // It is only asked for samples while it leads somewhere, and nobody wants to hear themselves.
  const silence = new GainNode(context, { gain: 0 })
  const blocks: Float32Array[] = []
  processor.onaudioprocess = ({ inputBuffer }) => blocks.push(inputBuffer.getChannelData(0).slice())
  source.connect(processor).connect(silence).connect(context.destination)
  const stop = () => {
    processor.onaudioprocess = null
    release(stream)
    if (context.state !== 'closed') void context.close()
  }
  return {
    stream,
    async finish() {
      stop()
      if (blocks.length === 0) return new Blob([], { type: 'audio/wav' })
      const samples = downsampleTo16k(joined(blocks), context.sampleRate)
      return new Blob([encodeWav(samples)], { type: 'audio/wav' })
    },
    drop: stop,
  }
}

function joined(blocks: readonly Float32Array[]): Float32Array {
  const whole = new Float32Array(blocks.length * BLOCK)
  blocks.forEach((block, at) => {
    whole.set(block, at * BLOCK)
  })
  return whole
}
