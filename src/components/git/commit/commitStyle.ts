/** What a conventional message begins with: "fix: ", "feat(ui)!: " ... */
const PREFIX = /^(?:feat|fix|chore|docs|refactor|test|style|perf|build|ci|revert)(?:\([^)]*\))?!?:\s+/i

export interface CommitStyle {
  conventional: boolean
  /** They begin with a small letter. */
  lowercase: boolean
}

/** How the commits of a repository are worded. */
export function detectCommitStyle(subjects: readonly string[]): CommitStyle {
  const count = subjects.filter(Boolean).length || 1
  const share = (has: (subject: string) => boolean) => subjects.filter(has).length / count
  return {
    conventional: share((subject) => PREFIX.test(subject)) > 0.5,
    lowercase: share(beginsSmall) > 0.6,
  }
}

/** Digits and letters without case are neither small nor large. */
function beginsSmall(subject: string): boolean {
  const [first = ''] = subject.trim()
  return first === first.toLowerCase() && first !== first.toUpperCase()
}

/** The first that fits decides. */
const KINDS: [RegExp, string][] = [
  [/fix|bug|crash|error/i, 'fix'],
  [/doc|readme/i, 'docs'],
  [/test/i, 'test'],
  [/refactor|clean|rename|move/i, 'refactor'],
]

/** The message as the repository's own commits would have it. Empty when it holds nothing but quotes. */
export function fitCommitStyle(message: string, subjects: readonly string[]): string {
  const { conventional, lowercase } = detectCommitStyle(subjects)
  let text = message.trim().replace(/^["'`]+|["'`]+$/g, '')
  if (!text) return ''
  const isConventional = PREFIX.test(text)
  if (conventional && !isConventional) {
    const kind = KINDS.find(([words]) => words.test(text))?.[1] ?? 'feat'
    text = `${kind}: ${smallFirst(text)}`
  }
  if (!conventional && isConventional) text = text.replace(PREFIX, '')
  return lowercase ? smallFirst(text) : text
}

const smallFirst = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1)
