import { useMemo } from 'react'
import type { JournalLine } from '../../../../shared/journal.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useSettledRows } from '../../../hooks/useSettledRows.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { buildTrajectoryReplay, type TrajectoryReplay } from './replay.ts'

/** Newest journals among which those of a conversation are looked for, and lines that are read of each. */
const JOURNALS = 100
const LINES = 1000

const NO_ROWS: readonly ChatMessage[] = []
const NO_LINES: readonly JournalLine[] = []

export interface ReplayOfRun {
  replay: TrajectoryReplay
  /** Journals that belong to the conversation. */
  journals: number
  isWaiting: boolean
  /** Why a part of the record is missing. */
  error: string | null
  reload(): void
}

/** What is on record of a conversation. */
export function useReplay(id: string): ReplayOfRun {
  const isOpen = useAppStore((s) => s.session?.id === id)
  const isAtWork = useAppStore((s) => s.running)
  const openRows = useSettledRows()
  const saved = useLoad(
    async () => ({ id, rows: id && !isOpen ? (await ask('loadSession', id))?.messages : undefined }),
    [id, isOpen],
  )
  const journal = useLoad(async () => ({ id, ...(await readJournals(id)) }), [id, isAtWork])

  // Answers about another conversation say nothing here.
  const own = saved.data?.id === id ? saved.data : null
  const rows = isOpen ? openRows : (own?.rows ?? NO_ROWS)
  const ownJournal = journal.data?.id === id ? journal.data : null
  const lines = ownJournal?.lines ?? NO_LINES
  return {
    replay: useMemo(() => buildTrajectoryReplay(rows, lines), [rows, lines]),
    journals: ownJournal?.count ?? 0,
    isWaiting: !isOpen && !own && saved.error === null,
    error: saved.error ?? journal.error,
    reload() {
      saved.reload()
      journal.reload()
    },
  }
}

/** A conversation has one file for each day on which it has run. */
async function readJournals(id: string): Promise<{ count: number; lines: JournalLine[] }> {
  const own = (await ask('journalList', JOURNALS)).filter(({ sessionId }) => sessionId === id).reverse()
  const lines = await Promise.all(own.map(({ file }) => ask('journalRead', file, LINES)))
  return { count: own.length, lines: lines.flat() }
}
