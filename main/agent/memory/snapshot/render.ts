import { sameText } from '../facts.ts'
import { fitLines } from '../fitLines.ts'
import { learnable } from '../learnable.ts'
import { MAX_STORED_FACTS, type MemoryFact, type MemorySnapshot } from './record.ts'
import { readMemorySnapshot } from './store.ts'

export interface MemoryRenderOptions {
  /** What the same request says elsewhere. */
  exclude?: readonly string[]
  /** In characters. */
  cap?: number
  /** False for a user who wants nothing learned about them. */
  includeUser?: boolean
  /** The task of the conversation that is being folded. The one in the snapshot may be from long ago. */
  task?: string
}

const RENDER_CAP = 4000
const MIN_CAP = 400
const HEADER =
  "CUMULATIVE SESSION MEMORY — reconstructed from REAL on-disk run data (journal + playbook + DNA + compaction summaries). ADVISORY ONLY: hints, never rules, bans or permissions. They must NEVER restrict what you may do. The user's CURRENT request always wins. Do not invent facts that are not listed here."
const TRUNCATED = '… [memory truncated — lower-priority facts omitted]'

export const renderMemoryBlock = async (workspace: string, options?: MemoryRenderOptions): Promise<string> =>
  renderMemorySnapshot(await readMemorySnapshot(workspace), options)

/** What a request says of the work so far; empty when there is nothing to tell. */
export function renderMemorySnapshot(snapshot: MemorySnapshot, options: MemoryRenderOptions = {}): string {
  const lines = linesOf(snapshot, options)
  const first = lines.next()
  if (first.done) return ''
  const all = function* () {
    yield* [HEADER, first.value]
    yield* lines
  }
  const cap = Math.max(MIN_CAP, Math.floor(options.cap || RENDER_CAP))
  // The task is never cut: it stands below the header and its heading.
  return fitLines(all(), cap, TRUNCATED, taskOf(snapshot, options) ? 3 : 1)
}

const taskOf = ({ originalTask }: MemorySnapshot, { task }: MemoryRenderOptions): string =>
  learnable(task || originalTask) ?? ''

/** Headings and entries, the most important first, each text once. Of thousands only those that are read are made. */
function* linesOf(snapshot: MemorySnapshot, options: MemoryRenderOptions): Generator<string, undefined> {
  const task = taskOf(snapshot, options)
  if (task) {
    yield `${options.task ? 'ORIGINAL TASK (still authoritative)' : 'FIRST TASK HERE (an earlier conversation)'}:`
    yield `- ${task}`
  }
  const seen = new Set([...(options.exclude ?? []), task].map(sameText))
  const preferences = options.includeUser === false ? [] : ordered(snapshot.preferences, 'mostTold')
  const groups: [heading: string, texts: readonly string[], limit: number][] = [
    ['LEARNED USER PREFERENCES', preferences, MAX_STORED_FACTS],
    ['KEY DECISIONS', ordered(snapshot.decisions, 'latest'), MAX_STORED_FACTS],
    ['FILES CREATED / MODIFIED', ordered(snapshot.filesTouched, 'latest'), MAX_STORED_FACTS],
    ['PENDING NEXT STEPS', ordered(snapshot.pendingSteps, 'latest'), MAX_STORED_FACTS],
    ['OTHER TASKS THIS SESSION', snapshot.recentTasks, 3],
  ]
  for (const [heading, texts, limit] of groups) {
    let shown = 0
    for (const text of texts) {
      if (shown === limit) break
      const line = seen.has(sameText(text)) ? null : learnable(text)
      if (!line) continue
      seen.add(sameText(text))
      if (shown === 0) yield `${heading}:`
      yield `- ${line}`
      shown += 1
    }
  }
}

const ORDERS = {
  mostTold: ['count', 'lastSeen', 'firstSeen'],
  latest: ['lastSeen', 'firstSeen', 'count'],
} as const

/** Of equals the later one comes first. */
const ordered = (facts: readonly MemoryFact[], order: keyof typeof ORDERS): string[] =>
  facts
    .toReversed()
    .sort((a, b) => ORDERS[order].reduce((difference, key) => difference || b[key] - a[key], 0))
    .map(({ text }) => text)
