import { fitLines } from '../fitLines.ts'
import { learnable } from '../learnable.ts'
import type { ContinuityFact } from './record.ts'
import { readContinuity } from './store.ts'

const MAX_CHARS = 1600
const HEADER = 'WHAT I ALREADY KNOW (durable continuity — real writes, advisory)'
const LEARNING_HINT =
  "These are ALREADY known — do NOT re-record them. Record only genuinely NEW durable facts as you learn them. This active window is BOUNDED: old reinforced facts retire when new ones arrive, so learning never stops at a number. The user's CURRENT request always wins. Advisory hints only — never rules, bans or permissions."
const TRUNCATED = '… [continuity view truncated — full set on disk]'

/** What a request says of the facts that were told in this folder. Those of the user stand in the user model. */
export async function renderContinuityBlock(workspace: string): Promise<string> {
  return renderContinuityFacts((await readContinuity({ scope: 'project', workspace })).facts)
}

/** The newest first, and the newest always. */
export function renderContinuityFacts(facts: readonly ContinuityFact[]): string {
  const lines = factLines(
    facts.toSorted((a, b) => b.lastSeen - a.lastSeen || b.firstSeen - a.firstSeen || b.count - a.count),
  )
  const newest = lines.next()
  if (newest.done) return ''
  const all = function* () {
    yield* [HEADER, LEARNING_HINT, newest.value]
    yield* lines
  }
  return fitLines(all(), MAX_CHARS, TRUNCATED, 3)
}

/** One after another: of hundreds only some are shown, and each that is has to be looked at first. */
function* factLines(facts: readonly ContinuityFact[]): Generator<string, undefined> {
  for (const fact of facts) {
    const line = learnable(lineOf(fact))
    if (line) yield line
  }
}

function lineOf({ scope, kind, count, text, firstSeen, lastSeen, ...writers }: ContinuityFact): string {
  const { provenance, lastProvenance } = writers
  const again = lastProvenance && lastProvenance !== provenance ? `→${lastProvenance}` : ''
  const label = `${scope}/${kind}${count > 1 ? ` ×${count}` : ''}`
  return `- [${label}] ${text} (first ${dayOf(firstSeen)}, last ${dayOf(lastSeen)}, via ${provenance}${again})`
}

const dayOf = (time: number): string => {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? 'unknown' : date.toISOString().slice(0, 10)
}
