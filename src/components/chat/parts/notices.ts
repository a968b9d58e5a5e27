/** The tag of a notice by its kind, where the dictionary has no word under "mv.notice.…". */
const LABELS: Record<string, string> = {
  verify: 'VERIFY',
  uiq: 'UI CHECK',
  goal: 'GOAL',
  critic: 'CRITIC',
  audit: 'CLAIM AUDIT',
  redgreen: 'RED→GREEN',
  regression: 'REGRESSION',
  fake: 'FAKE-TEST',
  mutation: 'MUTATION',
  proof: 'PROOF',
  guard: 'GUARD',
  compact: 'COMPACT',
  failover: 'FAILOVER',
  gate: 'GATE',
  checkpoint: 'CHECKPOINT',
  review: 'REVIEW',
  continue: 'CONTINUE',
  stop: 'STOPPED',
  progress: 'AGENT',
  mode: 'MODE',
  sys: 'SYSTEM',
  thinking: 'THINK',
}

/** Kinds by which a run carries on across a break. */
const CONTINUITY = new Set(['compact', 'continue', 'progress', 'failover', 'gate'])

export type NoticeStamp = 'build' | 'plan' | 'debug' | 'review' | 'checkpoint'

/** Each task mode, and how a notice names it in either language. */
const MODES: [NoticeStamp, RegExp][] = [
  ['build', /\bbuild\b|البناء/i],
  ['plan', /\bplan\b|الخطة/i],
  ['debug', /\bdebug\b|الفحص/i],
  ['review', /\breview\b|المراجعة/i],
]

/** What the row of a notice shows. */
export interface NoticeView {
  label: string
  /** What the dictionary calls the label by: a kind without a word of its own is the system's. */
  textKind: string
  stamp?: NoticeStamp
  body: string
  continues: boolean
}

export function noticeView(kind: string, content: string): NoticeView {
  const textKind = kind in LABELS ? kind : 'sys'
  const label = LABELS[textKind] ?? ''
  const stamp = stampOf(kind, content)
  return {
    label,
    textKind,
    ...(stamp && { stamp }),
    body: bodyOf(kind, content) || label,
    continues: CONTINUITY.has(kind),
  }
}

function stampOf(kind: string, content: string): NoticeStamp | undefined {
  if (kind === 'checkpoint' || (kind === 'gate' && /checkpoint/i.test(content))) return 'checkpoint'
  if (kind !== 'mode') return undefined
  const named = (text: string) => MODES.find(([, name]) => name.test(text))?.[0]
  // Behind the dash stands what the mode does, and that may name another one.
  const [said = ''] = content.split('—')
  return named(said) ?? named(content)
}

function bodyOf(kind: string, content: string): string {
  const text = content.trim().replace(/\s*[\r\n]+\s*/g, '\n')
  if (kind === 'thinking')
    return text
      .replaceAll('\n', ' ')
      .replace(/^\[|\]$/g, '')
      .trim()
  // The sign of a step below another: few fonts have it, and the row stands where it belongs.
  if (text.startsWith('⎿')) return text.slice(1).trim()
  // Either a tag in brackets stands before the words, or all of them stand in brackets.
  return text.replace(/^\[[^\]]*\]\s*/, '') || text.replace(/^\[(\S+\s.*)\]$/s, '$1')
}
