import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { withTimeout } from '../../../../shared/base/async.ts'
import { openThread, type Thread } from '../../../services/worker.ts'
import { builtScript } from '../built.ts'
import type { Edit, JOBS } from './jobs.ts'

/** The note is worth no more. */
const NOTE_MS = 300

let thread: Thread<typeof JOBS> | null = null

/** The code index lives in a thread, so that the window never waits for it. Run from source, it works in place. */
export function codeThread(): Thread<typeof JOBS> {
  thread ??= import.meta.env.PROD ? openThread(pathToFileURL(builtScript('thread'))) : inPlace()
  return thread
}

export async function endCodeThread(): Promise<void> {
  await thread?.end()
}

/** What an edit may reach, to be told behind its result. Empty unless somebody has asked about the folder before. */
export async function editNote({ workspace, ...edit }: Edit): Promise<string> {
  if (!thread) return ''
  const lines = thread.ask('editNote', { ...edit, workspace: resolve(workspace) })
  return withTimeout(lines, NOTE_MS, 'LATE').then(
    (notes) => notes.map((note) => `\n${note}`).join(''),
    () => '',
  )
}

function inPlace(): Thread<typeof JOBS> {
  return {
    async ask(job, input, signal) {
      signal?.throwIfAborted()
      const { JOBS: jobs } = await import('./jobs.ts')
      return (await jobs[job](input as never)) as never
    },
    end: async () => {},
  }
}
