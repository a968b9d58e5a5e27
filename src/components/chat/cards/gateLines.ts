/** What a gate of the engine found, told in the first line of a reply. */
export interface GateLine {
  tag: string
  tone: 'ok' | 'bad' | 'warn' | 'neutral'
  /** One short word, or none. */
  verdict?: string
  brief: string
}

const TAG = /^\s*\[(mutation gate|fake-test gate|critic|claim audit|proof|red→green[^\]]*)\]/

const WORDS: [string, GateLine['tone']][] = [
  ['PASSED', 'ok'],
  ['PROVEN', 'ok'],
  ['CLEAN', 'ok'],
  ['FAILED', 'bad'],
  ['INCONCLUSIVE', 'warn'],
  ['PARTIAL', 'warn'],
  ['UNPROVEN', 'warn'],
]

/** Nothing for a text that no gate has written. */
export function parseGateLine(text: string): GateLine | undefined {
  const [head, tag = ''] = text.match(TAG) ?? []
  if (!head) return undefined
  const [line = ''] = text.slice(head.length).split('\n')
  const brief = line.trim()
  return { tag, ...verdictOf(tag, brief), brief: brief.length > 160 ? `${brief.slice(0, 160)}…` : brief }
}

function verdictOf(tag: string, line: string): Pick<GateLine, 'tone' | 'verdict'> {
  // What stands behind a dash explains the verdict and may hold any of its words.
  const [said = ''] = line.split(/—|--/)
  const killed = said.match(/KILLED\D*?(\d+)\s*\/\s*(\d+)/)
  if (killed) return { tone: 'ok', verdict: `KILLED ${killed[1]}/${killed[2]}` }
  const critical = Number(said.match(/(\d+)\s+critical/i)?.[1] ?? 0)
  if (critical > 0) return { tone: 'warn', verdict: `${critical} CRIT` }
  if (/ENFORCED/i.test(tag)) return { tone: 'warn', verdict: 'ENFORCED' }
  const [verdict, tone] = WORDS.find(([word]) => new RegExp(`\\b${word}\\b`, 'i').test(said)) ?? []
  return verdict && tone ? { tone, verdict } : { tone: 'neutral' }
}
