/** What the program has learned about its user: the view of all layers together. */
export interface UserDNA {
  version: 1
  profile: {
    name?: string
    role?: string
    expertise: string[]
    languages: string[]
    likes: string[]
    dislikes: string[]
    styleNotes: string[]
  }
  patterns: DnaPattern[]
  /** Newest first. */
  feedback: DnaFeedback[]
  stats: { sessionsObserved: number; factsRecorded: number; updatedAt: number }
}

export interface DnaPattern {
  id: string
  kind: 'command' | 'workflow' | 'style' | 'correction'
  text: string
  count: number
  firstSeen: number
  lastSeen: number
  confidence: number
}

export interface DnaFeedback {
  /** Also what names the entry. */
  ts: number
  kind: 'praise' | 'correction' | 'preference'
  note: string
  context?: string
}

export interface DnaStats {
  sessionsObserved: number
  patterns: number
  factsRecorded: number
  patternCap: number
  atCap: boolean
  feedback: number
  /** One entry a day, today last. */
  growth: { date: string; count: number }[]
}
