const WINDOW = 512
/** Three frames are fast enough for the eye. */
const FRAMES_A_READING = 3
/** Speech at a usual distance fills the scale. */
const GAIN = 3.6

/** Tells how loud a microphone is, from 0 to 1, until the function that comes back is called. */
export function watchLevel(stream: MediaStream, tell: (level: number) => void): () => void {
  const context = new AudioContext()
  const analyser = new AnalyserNode(context, { fftSize: WINDOW, smoothingTimeConstant: 0.7 })
  context
    .createMediaStreamSource(stream)
    .connect(analyser)
    .connect(new GainNode(context, { gain: 0 }))
    .connect(context.destination)
  const wave = new Uint8Array(WINDOW)
  let frames = 0
  let frame = requestAnimationFrame(function read() {
    frames += 1
    if (frames % FRAMES_A_READING === 0) {
      analyser.getByteTimeDomainData(wave)
      tell(levelOf(wave))
    }
    frame = requestAnimationFrame(read)
  })
  return () => {
    cancelAnimationFrame(frame)
    void context.close()
  }
}

/** The mean strength of a wave whose rest is 128. */
export function levelOf(wave: Uint8Array): number {
  const square = wave.reduce((sum, byte) => sum + ((byte - 128) / 128) ** 2, 0)
  return Math.min(1, GAIN * Math.sqrt(square / wave.length))
}
