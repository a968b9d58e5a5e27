import { availableParallelism } from 'node:os'
import { parentPort, Worker } from 'node:worker_threads'
import { messageOf } from '../../shared/base/messageOf.ts'

export interface WorkerJob<Message> {
  /** The worker reads it as `workerData`. */
  data: unknown
  /** Memory in the data that moves there in place of being copied. */
  transfer?: ArrayBuffer[]
  timeoutMs: number
  signal: AbortSignal
  onMessage(message: Message): void
}

type End = 'done' | 'stopped'

/** More than any work of ours needs; a thread that wants more ends alone, not with the program. */
const MEMORY = { maxOldGenerationSizeMb: 1024 }

/** Half of the machine stays with the program and its user, however much is asked for at once. */
const LANES = Math.max(1, Math.floor(availableParallelism() / 2))
let busy = 0
const waiting: (() => void)[] = []

/**
 * Runs a module in a thread of its own, as soon as there is a lane for it: its text (`import code from './some.js?raw'`)
 * or where it stands. There it can be stopped whatever it does: a regular expression may try for hours on one line.
 * Rejects when the code throws.
 */
export async function runWorker<Message>(code: string | URL, job: WorkerJob<Message>): Promise<End> {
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

function runThread<Message>(code: string | URL, job: WorkerJob<Message>): Promise<End> {
  return new Promise((resolve, reject) => {
    const module = code instanceof URL ? code : new URL(`data:text/javascript,${encodeURIComponent(code)}`)
    const worker = new Worker(module, {
      workerData: job.data,
      transferList: job.transfer ?? [],
      resourceLimits: MEMORY,
      // What packages complain about is nothing for the terminal of the program.
      stdout: true,
      stderr: true,
    })
    worker.stdout.resume()
    worker.stderr.resume()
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

/** What a thread can be asked, by name. */
export type ThreadJobs = Record<string, (input: never) => unknown>

/** A thread that stays, with whatever it remembers between two questions. */
export interface Thread<Jobs extends ThreadJobs> {
  /** Fails with "Aborted" when the signal fires. The thread goes on with its work, and keeps what comes of it. */
  ask<Name extends keyof Jobs & string>(
    job: Name,
    input: Parameters<Jobs[Name]>[0],
    signal?: AbortSignal,
  ): Promise<Awaited<ReturnType<Jobs[Name]>>>
  end(): Promise<void>
}

type Answer = { id: number; value: unknown } | { id: number; error: string }

/**
 * The module at this address answers with `answerAsThread`. It is loaded with the first question, and again with the
 * next one after it has ended or died.
 */
export function openThread<Jobs extends ThreadJobs>(address: URL): Thread<Jobs> {
  let worker: Worker | null = null
  let last = 0
  const asked = new Map<number, { resolve(value: never): void; reject(error: Error): void }>()

  function start(): Worker {
    const started = new Worker(address, { resourceLimits: MEMORY })
    started.on('message', (answer: Answer) => {
      if ('error' in answer) asked.get(answer.id)?.reject(new Error(answer.error))
      else asked.get(answer.id)?.resolve(answer.value as never)
    })
    started.on('error', (error) => lose(started, messageOf(error)))
    started.on('exit', () => lose(started, 'the thread has ended'))
    return started
  }
  function lose(lost: Worker, reason: string): void {
    if (lost !== worker) return
    worker = null
    for (const question of asked.values()) question.reject(new Error(reason))
  }

  return {
    async ask(job, input, signal) {
      if (signal?.aborted) throw new Error('Aborted')
      worker ??= start()
      const asking = worker
      last += 1
      const id = last
      const giveUp = () => asked.get(id)?.reject(new Error('Aborted'))
      signal?.addEventListener('abort', giveUp, { once: true })
      try {
        const answer = new Promise<never>((resolve, reject) => asked.set(id, { resolve, reject }))
        asking.ref()
        asking.postMessage({ id, job, input })
        return await answer
      } finally {
        signal?.removeEventListener('abort', giveUp)
        asked.delete(id)
        // With nothing to answer, it keeps no program from ending.
        if (asked.size === 0) asking.unref()
      }
    },
    async end() {
      const ending = worker
      if (!ending) return
      lose(ending, 'the thread has ended')
      await ending.terminate()
    },
  }
}

/** The other half of `openThread`: for the module that stands at its address. */
export function answerAsThread(jobs: ThreadJobs): void {
  parentPort?.on('message', async ({ id, job, input }: { id: number; job: string; input: never }) => {
    try {
      parentPort?.postMessage({ id, value: await jobs[job]?.(input) })
    } catch (error) {
      parentPort?.postMessage({ id, error: messageOf(error) })
    }
  })
}
