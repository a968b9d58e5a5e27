import { messageOf } from '../../../../shared/base/messageOf.ts'
import { logLine } from '../../../services/log/log.ts'

interface Work {
  sessionId: string
  stop(): void
  end: Promise<void>
}

/** The subagents that nobody waits for. They may outlive the run that started them. */
const atWork = new Set<Work>()

const worksFor = (sessionId?: string): Work[] =>
  [...atWork].filter((work) => sessionId === undefined || work.sessionId === sessionId)

/** Starts a subagent that nobody waits for. It gets the signal that ends it. */
export function detach(sessionId: string, work: (signal: AbortSignal) => Promise<void>): void {
  const controller = new AbortController()
  const entry: Work = {
    sessionId,
    stop: () => controller.abort(),
    end: work(controller.signal)
      .catch((error: unknown) =>
        logLine('error', 'agent', `a background subagent broke: ${messageOf(error)}`),
      )
      .finally(() => atWork.delete(entry)),
  }
  atWork.add(entry)
}

export const backgroundSubagentCount = (sessionId: string): number => worksFor(sessionId).length

/** Stops those of a session, or all, with every command that they have started. */
export async function stopSubagents(sessionId?: string): Promise<void> {
  const works = worksFor(sessionId)
  for (const { stop } of works) stop()
  await Promise.all(works.map(({ end }) => end))
}
