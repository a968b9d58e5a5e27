import { Worker } from 'node:worker_threads'

export interface WorkerJob<Message> {
  /** The worker reads it as `workerData`. */
  data: unknown
  timeoutMs: number
  signal: AbortSignal
  onMessage(message: Message): void
}

/**
 * Runs the text of a module (`import code from './some.js?raw'`) in a thread of its own. There it can be stopped
 * whatever it does: a regular expression may try for hours on one line. Rejects when the code throws.
 */
export function runWorker<Message>(code: string, job: WorkerJob<Message>): Promise<'done' | 'stopped'> {
  return new Promise((resolve, reject) => {
    const module = new URL(`data:text/javascript,${encodeURIComponent(code)}`)
    const worker = new Worker(module, { workerData: job.data })
    let end: 'done' | 'stopped' = 'done'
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
