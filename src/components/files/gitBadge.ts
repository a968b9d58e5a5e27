export interface GitBadge {
  letter: string
  /** A colour of the style sheet. */
  tone: `--${string}`
  /** The key of what it means. */
  label: string
}

const BADGES: Readonly<Record<string, GitBadge>> = {
  M: { letter: 'M', tone: '--warn', label: 'ws.stModified' },
  A: { letter: 'A', tone: '--ok', label: 'ws.stAdded' },
  D: { letter: 'D', tone: '--bad', label: 'ws.stDeleted' },
  R: { letter: 'R', tone: '--agent', label: 'ws.stRenamed' },
}

/** What a changed file is marked with, by the status that git gives it. */
export const gitStatusBadge = (status: string): GitBadge =>
  BADGES[status.charAt(0)] ?? { letter: 'U', tone: '--agent', label: 'ws.stUntracked' }
