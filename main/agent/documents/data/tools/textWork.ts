import { READ_MS, runJob } from '../../runJob.ts'
import { TEXT_JOBS } from '../textJobs.ts'

type TextJobs = typeof TEXT_JOBS

/** In characters: what is done before anybody feels it. */
const AT_ONCE = 256 * 1024

/** Does one of the jobs, in the thread when there is so much to do that the window would stop. */
export async function textWork<Name extends keyof TextJobs>(
  job: Name,
  input: Parameters<TextJobs[Name]>[0],
  size: number,
  signal: AbortSignal,
): Promise<Awaited<ReturnType<TextJobs[Name]>>> {
  if (size > AT_ONCE) return runJob(job, input, { signal, timeoutMs: READ_MS })
  const work = TEXT_JOBS[job] as (input: unknown) => unknown
  return work(input) as Awaited<ReturnType<TextJobs[Name]>>
}
