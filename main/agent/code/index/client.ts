import { pathToFileURL } from 'node:url'
import { openThread, type Thread } from '../../../services/worker.ts'
import { builtScript } from '../built.ts'
import type { JOBS } from './jobs.ts'

let thread: Thread<typeof JOBS> | null = null

/** The code index lives in a thread, so that the window never waits for it. Run from source, it works in place. */
export function codeThread(): Thread<typeof JOBS> {
  thread ??= import.meta.env.PROD ? openThread(pathToFileURL(builtScript('thread'))) : inPlace()
  return thread
}

export async function endCodeThread(): Promise<void> {
  await thread?.end()
}

function inPlace(): Thread<typeof JOBS> {
  return {
    async ask(job, input, signal) {
      signal?.throwIfAborted()
      const { JOBS: jobs } = await import('./jobs.ts')
      return (await jobs[job](input)) as never
    },
    end: async () => {},
  }
}
