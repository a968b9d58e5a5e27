export type PlaybookSection = 'worked' | 'failed' | 'preferences' | 'recipes'

/** What the runs in one workspace have taught. */
export interface PlaybookData extends Record<PlaybookSection, PlaybookItem[]> {
  version: number
  workspace: string
  updatedAt: number
  lastLearned: string
  sessionsObserved: number
}

export interface PlaybookItem {
  id: string
  text: string
  count: number
  firstSeen: number
  lastSeen: number
  source?: string
}

export interface PlaybookRevision {
  version: number
  ts: number
  sessionId?: string
  summary: string
  changes: { section: PlaybookSection; action: 'added' | 'reinforced' | 'removed'; text: string }[]
  /** The whole playbook as Markdown, right after this revision. */
  snapshot: string
}
