import { oneLine } from '../../../shared/base/text.ts'
import { ESCALATING_PATTERNS } from './taintRules.ts'

/** Where a piece of content came from. An outsider can write what stands in the first three. */
export type TaintKind = 'web' | 'mcp' | 'issue' | 'repo' | 'skill' | 'session'

export interface TaintMark {
  id: string
  kind: TaintKind
  origin: string
  note: string
  at: number
  /** Ids of the injection rules that the content matched. */
  flags: string[]
}

const ESCALATING_KINDS: ReadonlySet<TaintKind> = new Set(['web', 'mcp', 'issue'])
const DEFAULT_WINDOW_MS = 10 * 60_000
const MAX_MARKS = 200
const MAX_FLAGS = 6
const SHOWN_SOURCES = 5

let marksMade = 0

const isUntrusted = ({ kind, flags }: TaintMark): boolean => ESCALATING_KINDS.has(kind) || flags.length > 0

/**
 * The untrusted content that a run has read. While it is fresh, a risky command is not run on the permission
 * mode's word alone: the text may have asked for it.
 */
export class TaintLedger {
  private marks: TaintMark[] = []
  private hasBeenActive = false

  constructor(private readonly windowMs = DEFAULT_WINDOW_MS) {}

  mark(kind: TaintKind, origin: string, note: string, flags: readonly string[] = []): TaintMark {
    const mark = {
      id: `t${++marksMade}`,
      kind,
      origin: origin.slice(0, 200),
      note: oneLine(note, 160),
      at: Date.now(),
      flags: [...new Set(flags.filter(Boolean))].slice(0, MAX_FLAGS),
    }
    this.marks = [...this.marks, mark].slice(-MAX_MARKS)
    this.hasBeenActive ||= isUntrusted(mark)
    return mark
  }

  /** The fresh marks, newest first. */
  active(now = Date.now()): TaintMark[] {
    return this.marks.filter((mark) => mark.at >= now - this.windowMs).sort((a, b) => b.at - a.at)
  }

  /** Whether a command must be asked about. A clean read of the project's own files is no reason. */
  hasActive(now = Date.now()): boolean {
    return this.active(now).some(isUntrusted)
  }

  /** The same, however long ago it was read. */
  wasActive(): boolean {
    return this.hasBeenActive
  }

  /** The sources for an approval card, a line each. */
  describe(now = Date.now()): string {
    return this.active(now)
      .slice(0, SHOWN_SOURCES)
      .map(({ kind, origin, flags, note }) => {
        const warning = flags.length > 0 ? ` ⚠(${flags.join(',')})` : ''
        return `[${kind}] ${origin}${warning} — ${note}`
      })
      .join('\n')
  }
}

export interface TaintEscalation {
  escalate: boolean
  why: string
  classes: string[]
}

/** Whether a command needs an explicit answer because untrusted content is fresh in the run. */
export function shouldEscalateForTaint(command: string, taintActive: boolean): TaintEscalation {
  const matched = taintActive ? ESCALATING_PATTERNS.filter(({ pattern }) => pattern.test(command)) : []
  const classes = [...new Set(matched.map(({ reason }) => reason))]
  if (classes.length === 0) return { escalate: false, why: '', classes: [] }
  const why = `the command ${classes.join(' + ')} while untrusted content is active in this session's context`
  return { escalate: true, why, classes }
}
