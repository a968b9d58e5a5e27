/*
 * Boils the results of many tools down to one list of changed files, with counts, sample lines,
 * errors and a markdown text. The events are walked in order, and both digestFileChanges and
 * readOutput reach the entries through the callback changeOf, so two tools that touch one file
 * share one entry. After the walk the entries are sorted and capped, and the totals are summed
 * from the files that are left. The markdown comes last, because it is written from the finished
 * digest.
 */
import { clampOption, cleanLine, pathIn, stripAnsi, withSlashes } from './text.ts'

export interface ChangeDigest {
  files: FileChange[]
  errors: string[]
  /**
   * The sums cover the listed files only, while failed adds the errors that belong to no file.
   */
  totals: { files: number; additions: number; deletions: number; hunks: number; failed: number }
  markdown: string
  truncated: boolean
  /** Nothing has failed. */
  clean: boolean
}

export interface FileChange {
  /** From the workspace, where it lies inside. */
  file: string
  /** The tools that changed it. */
  ops: string[]
  /**
   * Once false it stays false: a later success on the same file doesn't set it back.
   */
  ok: boolean
  additions: number
  deletions: number
  hunks: number
  /** The first changed lines. */
  sample: string[]
  /** There were more of them. */
  truncated: boolean
  /** Why a tool failed. */
  reason?: string
}

/** The result of a tool, with what it printed: a diff, or words that name a file. */
export interface ChangeEvent {
  tool?: string
  ok?: boolean
  file?: string
  path?: string
  output?: string
}

export interface DigestOptions {
  workspace?: string
  maxFiles?: number
  maxSample?: number
}

/**
 * Events past this count are not read at all, and the digest then says that it is truncated.
 */
const MAX_EVENTS = 200
const MAX_OUTPUT = 20_000

/** Many tool results as one list of changed files. */
export function digestFileChanges(events: readonly ChangeEvent[], options: DigestOptions = {}): ChangeDigest {
  const { workspace, maxFiles } = options
  const maxSample = clampOption(options.maxSample, 0, 40, 6)
  const all = new Map<string, FileChange>()
  const errors: string[] = []

  function changeOf(path: string): FileChange {
    // The result is the key of the map, so an absolute path and one from the workspace meet in one
    // entry. A path outside, or any path when no workspace is given, only loses its drive and
    // leading slash: "/tmp/a.ts" becomes "tmp/a.ts".
    const file = (workspace && pathIn(workspace, path)) || withSlashes(path).replace(/^(?:[a-z]:)?\//i, '')
    const known = all.get(file)
    if (known) return known
    const change = {
      file,
      ops: [],
      ok: true,
      additions: 0,
      deletions: 0,
      hunks: 0,
      sample: [],
      truncated: false,
    }
    all.set(file, change)
    return change
  }

  for (const event of events.slice(0, MAX_EVENTS)) {
    const op = cleanLine(event.tool, 40) || 'change'
    const output = stripAnsi(event.output).slice(0, MAX_OUTPUT)
    // The path given with the event is only a start: a header in the output replaces it. Changed
    // lines are already counted in the map when this returns.
    const path = readOutput(output, stripAnsi(event.file || event.path).trim(), changeOf, maxSample)
    // Trimming first skips blank lines at the top: "\nno match\n" gives "no match".
    const reason =
      event.ok === false ? cleanLine(output.trim().split('\n')[0], 160) || 'tool reported failure' : ''
    if (path) {
      // This also makes the entry for a tool that names its file but prints no diff; it is listed
      // with +0 -0.
      const change = changeOf(path)
      if (!change.ops.includes(op)) change.ops.push(op)
      if (reason) Object.assign(change, { ok: false, reason })
    } else if (reason) errors.push(`${op}: ${reason}`)
    else if (event.tool && !output) errors.push(`${op}: no file path in result`)
  }

  // Sorting comes before the cut, so the order of the events doesn't decide which files stay.
  const sorted = [...all.values()].sort((one, other) => one.file.localeCompare(other.file))
  const files = sorted.slice(0, clampOption(maxFiles, 1, 200, 40))
  const truncated =
    events.length > MAX_EVENTS ||
    files.length < sorted.length ||
    events.some(({ output = '' }) => output.length > MAX_OUTPUT)
  const sum = (count: 'additions' | 'deletions' | 'hunks') =>
    files.reduce((total, change) => total + change[count], 0)
  const totals = {
    files: files.length,
    additions: sum('additions'),
    deletions: sum('deletions'),
    hunks: sum('hunks'),
    failed: files.filter(({ ok }) => !ok).length + errors.length,
  }
  // Clean is judged on all the files, not only the listed ones, so a failure past the cap still
  // counts.
  const digest = {
    files,
    errors,
    totals,
    truncated,
    clean: errors.length === 0 && sorted.every(({ ok }) => ok),
  }
  return { ...digest, markdown: events.length > 0 ? markdownOf(digest) : '' }
}

/** Where a tool says in words which file it changed. */
const NAMED_FILE =
  /\b(?:(?:file|path)\s*[:=]\s*|(?:wrote|written|edited|updated|created|patched|modified|applied)(?:\s*[:=]\s*|\s+(?:to\s+)?))(?:(?:file|folder)\s+)?["'`]?([^\s,;"'`]{2,200})/i

/** Counts the changed lines of an output. Hands back the path that it spoke of last. */
function readOutput(
  output: string,
  given: string,
  changeOf: (path: string) => FileChange,
  maxSample: number,
): string {
  let path = given
  // One switch for the whole output: the first file with more changed lines than the limit is
  // marked as cut, and files further down get counts but no new samples.
  let samples = maxSample > 0
  for (const line of output.split('\n').map((each) => each.trimEnd())) {
    const [, header = ''] = /^diff --git .+? ("?b\/.+|\S+)$/.exec(line) ?? /^\+\+\+ (.+)$/.exec(line) ?? []
    // "+++ /dev/null" gives an empty path, so a deleted file keeps the path from its "diff --git"
    // line.
    if (header) path = diffPath(header) || path
    else if (line.startsWith('--- ')) path ||= diffPath(line.slice(4))
    else if (path && line.startsWith('@@')) changeOf(path).hunks++
    else if (path && /^(?:\+(?!\+\+)|-(?!--))/.test(line)) {
      const change = changeOf(path)
      change[line.startsWith('+') ? 'additions' : 'deletions']++
      if (!samples) continue
      // Keeps the sign, puts a space behind it and takes at most 159 characters: "-const a = 1"
      // becomes "- const a = 1".
      if (change.sample.length < maxSample) change.sample.push(`${line[0]} ${line.slice(1, 160)}`)
      else {
        change.truncated = true
        samples = false
      }
    } else path ||= NAMED_FILE.exec(line)?.[1] ?? ''
  }
  return path
}

/** A path as a diff writes it, perhaps in quotes, with a side in front and a date behind; empty for no file. */
function diffPath(text: string): string {
  const path = text.replace(/\t.*$/, '').trim()
  // Quotes, the side and a leading "./" go: "b/new file.txt" becomes "new file.txt".
  return path === '/dev/null' ? '' : path.replace(/^"?(?:[ab]\/)?(?:\.\/)?|"$/g, '').slice(0, 240)
}

function markdownOf({ files, errors, totals, truncated }: Omit<ChangeDigest, 'markdown'>): string {
  const counted = (count: number, word: string) => `${count} ${word}${count === 1 ? '' : 's'}`
  return [
    `## Changes (${counted(totals.files, 'file')}, +${totals.additions} -${totals.deletions})`,
    ...files.flatMap(({ file, ops, ok, additions, deletions, hunks, sample, truncated: cut, reason }) => [
      `- \`${file}\` — ${ops.join(', ') || 'change'}: +${additions} -${deletions} (${counted(hunks, 'hunk')})${ok ? '' : ' [FAILED]'}`,
      ...sample.map((line) => `  ${line}`),
      ...(cut ? ['  … [sample truncated]'] : []),
      ...(reason ? [`  ! ${reason}`] : []),
    ]),
    ...errors.map((error) => `- ! ${error}`),
    ...(truncated ? ['- … [digest truncated by caps]'] : []),
  ].join('\n')
}
