import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { programFolder } from '../../services/updates/folder.ts'
import { runWorker } from '../../services/worker.ts'
import { bytesIn } from './bytesIn.ts'
import type { Jobs } from './jobs.ts'

type Input<Name extends keyof Jobs> = Parameters<Jobs[Name]>[0]
type Output<Name extends keyof Jobs> = Awaited<ReturnType<Jobs[Name]>>

export interface Ask {
  job: keyof Jobs
  input: unknown
}
export type Reply = { value: unknown } | { error: string } | { piece: unknown }

interface JobOptions {
  signal: AbortSignal
  timeoutMs?: number
  /** Hears of the pieces that a long job has done. */
  onPiece?(piece: never): void
}

/** Making a document may take longer than anybody waits for reading one. */
const MAKE_MS = 120_000
export const READ_MS = 20_000

/** What `runJob` fails with when the time is over, or the user has pressed "Stop". */
export class JobStopped extends Error {
  override readonly name = 'JobStopped'
}

/**
 * Does a job in a thread of its own and gives its result. Bytes in the input move there: whoever asks has them no
 * longer. Run from source, it works in place.
 */
export async function runJob<Name extends keyof Jobs>(
  job: Name,
  input: Input<Name>,
  { signal, timeoutMs = MAKE_MS, onPiece }: JobOptions,
): Promise<Output<Name>> {
  signal.throwIfAborted()
  const tell = (piece: unknown) => onPiece?.(piece as never)
  // A condition and no branch: the build then leaves the jobs and their packages out of whoever asks for them.
  return import.meta.env.PROD
    ? inThread<Output<Name>>({ job, input }, { signal, timeoutMs }, tell)
    : ((await inPlace({ job, input }, tell)) as Output<Name>)
}

async function inPlace({ job, input }: Ask, tell: (piece: unknown) => void): Promise<unknown> {
  const { JOBS } = await import('./jobs.ts')
  const work = JOBS[job] as (input: unknown, tell: (piece: unknown) => void) => unknown
  return work(input, tell)
}

async function inThread<Result>(
  data: Ask,
  { signal, timeoutMs }: { signal: AbortSignal; timeoutMs: number },
  tell: (piece: unknown) => void,
): Promise<Result> {
  const replies: Reply[] = []
  const end = await runWorker<Reply>(pathToFileURL(join(programFolder(), 'dist', 'documents', 'thread.js')), {
    data,
    transfer: bytesIn(data.input),
    timeoutMs,
    signal,
    onMessage(reply) {
      if ('piece' in reply) tell(reply.piece)
      else replies.push(reply)
    },
  })
  const [reply] = replies
  if (reply && 'value' in reply) return reply.value as Result
  if (end === 'stopped')
    throw new JobStopped(signal.aborted ? 'stopped' : `no result after ${timeoutMs / 1000} s`)
  throw new Error(reply && 'error' in reply ? reply.error : 'the thread has ended without an answer')
}
