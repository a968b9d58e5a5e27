import { takingTurns } from '../../../shared/base/async.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { QUIET_PUSHES } from '../../../shared/bridge/quiet.ts'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'
import { platform } from '../../platform/index.ts'
import { logLine } from '../../services/log/log.ts'
import { load, save } from '../../services/sessions/store.ts'
import type { Transcript } from './transcript.ts'

const SAVE_MS = 2000

/** What the list of conversations says of one. */
export type Heading = Pick<SessionRecord, 'id' | 'title' | 'createdAt' | 'workspace' | 'model'>

export interface Kept {
  /** Something has arrived. Within two seconds it is on the disk. */
  changed(): void
  /** Writes what is missing and goes on no more: the run has ended, or the window writes its conversation now. */
  end(): Promise<void>
}

/** Keeps the conversation of a run among the user's own, from its first word on. A crash costs its last seconds. */
export function keepConversation(heading: Heading, transcript: Transcript): Kept {
  let timer: NodeJS.Timeout | undefined
  let isNew = true
  let isOver = false
  /** One after another: each begins with what the one before has left. */
  const inTurn = takingTurns()
  void inTurn(write)

  async function write(): Promise<void> {
    try {
      const stored = await load(heading.id)
      const { atWork, ...known } = stored ?? {}
      // The user has deleted it meanwhile.
      if (!stored && !isNew) return
      const messages = joined(stored?.messages ?? [], transcript.rows)
      await save({
        ...heading,
        ...known,
        updatedAt: Date.now(),
        messageCount: messages.length,
        totalTokens: transcript.totals.tokens,
        totalCostUsd: transcript.totals.costUsd,
        messages,
        todos: [...transcript.todos],
      })
      if (isNew) platform().send(QUIET_PUSHES.onSessionChanged, heading.id)
      isNew = false
    } catch (error) {
      logLine('warn', 'runs', `a conversation could not be saved: ${messageOf(error)}`)
    }
  }
  function writeNext(): Promise<void> {
    clearTimeout(timer)
    timer = undefined
    return inTurn(write)
  }

  return {
    changed() {
      if (!isOver) timer ??= setTimeout(writeNext, SAVE_MS).unref()
    },
    async end() {
      if (isOver) return
      isOver = true
      await writeNext()
      platform().send(QUIET_PUSHES.onSessionChanged, heading.id)
    },
  }
}

/** What the window has added stays where it stood; of a row that both have, ours is the newer one. */
function joined(stored: readonly ChatMessage[], ours: readonly ChatMessage[]): ChatMessage[] {
  const newest = new Map(ours.map((row) => [row.id, row]))
  const known = new Set(stored.map(({ id }) => id))
  return [...stored.map((row) => newest.get(row.id) ?? row), ...ours.filter(({ id }) => !known.has(id))]
}
