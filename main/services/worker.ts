import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'

export interface WorkerJob<Message> {
  /** The worker reads it as `workerData`. */
  data: unknown
  timeoutMs: number
  signal: AbortSignal
  onMessage(message: Message): void
}

type End = 'done' | 'stopped'

/** Half of the machine stays with the program and its user, however much is asked for at once. */
const LANES = Math.max(1, Math.floor(availableParallelism() / 2))
let busy = 0
const waiting: (() => void)[] = []

/**
 * Runs the text of a module (`import code from './some.js?raw'`) in a thread of its own, as soon as there is a lane for
 * it. There it can be stopped whatever it does: a regular expression may try for hours on one line. Rejects when the
 * code throws.
 */
export async function runWorker<Message>(code: string, job: WorkerJob<Message>): Promise<End> {
  if (!(await enterLane(job.signal))) return 'stopped'
  try {
    return await runThread(code, job)
  } finally {
    const next = waiting.shift()
    if (next) next()
    else busy -= 1
  }
}

/** False when the signal fires before there is one. */
async function enterLane(signal: AbortSignal): Promise<boolean> {
  if (signal.aborted) return false
  if (busy < LANES) {
    busy += 1
    return true
  }
  return new Promise((resolve) => {
    const enter = () => {
      signal.removeEventListener('abort', giveUp)
      resolve(true)
    }
    const giveUp = () => {
      waiting.splice(waiting.indexOf(enter), 1)
      resolve(false)
    }
    waiting.push(enter)
    signal.addEventListener('abort', giveUp, { once: true })
  })
}

function runThread<Message>(code: string, job: WorkerJob<Message>): Promise<End> {
  return new Promise((resolve, reject) => {
    const module = new URL(`data:text/javascript,${encodeURIComponent(code)}`)
    const worker = new Worker(module, { workerData: job.data })
    let end: End = 'done'
    function stop(): void {
      end = 'stopped'
      void worker.terminate()
    }
    const timer = setTimeout(stop, job.timeoutMs)
    job.signal.addEventListener('abort', stop)
    if (job.signal.aborted) stop()

    worker.on('message', job.onMessage)
    worker.on('error', reject)
    worker.on('exit', () => {
      clearTimeout(timer)
      job.signal.removeEventListener('abort', stop)
      resolve(end)
    })
  })
}
