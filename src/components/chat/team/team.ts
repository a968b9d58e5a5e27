/*
 * Turns delegating tool calls into what the team card draws, without touching the store or the
 * page. The arguments of each call are read into a brief, the briefs are matched with the known
 * records, and each task becomes an entry from its record, its result or, lacking both, from
 * whether the agent is at work. The state of the team and the layout of its circle are then
 * computed from the entries and their number. A record outranks a result in status and progress,
 * whereas the output comes from the result alone.
 */
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { AGENTS, type AgentRole } from '../../../../shared/run/roster.ts'
import type { SubagentRecord, SubagentStatus } from '../../../../shared/run/subagents.ts'
import type { ChatMessage } from '../../../../shared/session.ts'

export type PersonaTone = AgentRole['group'] | 'general'

export interface Persona {
  name: string
  initials: string
  tone: PersonaTone
}

/** How a specialist is presented. */
export function subagentPersona(role: string): Persona {
  // A role that is not in the roster still gets a name and initials, made from the role itself.
  const agent: AgentRole | undefined = AGENTS.find(({ id }) => id === role)
  if (!agent)
    return { name: role.replaceAll('-', ' ') || 'Subagent', initials: initialsOf(role), tone: 'general' }
  const { id, name, shortName = name, initials, group } = agent
  return { name: shortName, initials, tone: id === 'general' ? 'general' : group }
}

function initialsOf(role: string): string {
  // Splits at hyphens, underscores and blanks: "api_tester-two" gives AT from its first two parts,
  // "zen" gives ZE, and an empty role falls back to SA.
  const [first = 'sa', second] = role.split(/[-_\s]+/).filter(Boolean)
  return (second ? first.slice(0, 1) + second.slice(0, 1) : first.slice(0, 2)).toUpperCase()
}

/** How a subagent's mark looks. */
export type SubagentTone = 'breathing' | 'done' | 'warn'

export function subagentTone(status: SubagentStatus): SubagentTone {
  if (status === 'running') return 'breathing'
  // Whatever is neither running nor done counts as a warning, aborted tasks included.
  return status === 'done' ? 'done' : 'warn'
}

export function subagentPercent({
  done,
  total,
  status,
}: Pick<SubagentRecord, 'done' | 'total' | 'status'>): number {
  // Done is full whatever the step counts say. Otherwise 3 of 8 gives 38, a total of zero gives 0,
  // and counts out of range are held between 0 and 100.
  if (status === 'done') return 100
  return total > 0 ? Math.min(100, Math.max(0, Math.round((done / total) * 100))) : 0
}

/** One delegated task. */
export interface TeamEntry {
  id: string
  persona: Persona
  status: SubagentStatus
  percent: number
  /** What came back, if anything did. */
  output: string
  ok: boolean
  /** Its name in the ledger, if that knows it. */
  recordId: string | undefined
}

const OUTPUT_LENGTH = 600

export function teamEntries(
  tasks: readonly ChatMessage[],
  results: ReadonlyMap<string, ChatMessage>,
  records: readonly SubagentRecord[],
  isAtWork: boolean,
): TeamEntry[] {
  const briefs = tasks.map(briefOf)
  // Matched for all tasks at once, since a record taken by one task is no longer open to the next.
  // The matches keep the order of the tasks.
  const matches = matchSubagents(briefs, records)
  return tasks.map((task, at) => {
    const result = results.get(task.toolCallId ?? '')
    const record = matches[at]
    // Only an explicit false is a failure; a missing result or one without the flag passes as ok.
    const ok = result?.resultOk !== false
    // Used only when no record is found. No result means running or aborted, depending on the
    // agent; a result means done or error.
    const statusByResult = !result ? (isAtWork ? 'running' : 'aborted') : ok ? 'done' : 'error'
    return {
      id: task.id,
      persona: subagentPersona(briefs[at]?.role ?? 'general'),
      status: record?.status ?? statusByResult,
      percent: record ? subagentPercent(record) : result ? 100 : 0,
      output: (result?.content ?? '').trim().slice(0, OUTPUT_LENGTH),
      ok,
      recordId: record?.id,
    }
  })
}

type Brief = Pick<SubagentRecord, 'role' | 'description' | 'prompt'>

function briefOf({ content }: ChatMessage): Brief {
  const { agent, description, prompt } = parseRecord(content) ?? {}
  // Arguments come from the model's call, so a field of another type is treated as empty. Content
  // that does not yield a record gives a brief with the role 'general' and no texts.
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  return { role: text(agent) || 'general', description: text(description), prompt: text(prompt) }
}

/** The record of each task, as far as it can be told. No call carries the name of its record. */
export function matchSubagents<R extends Brief & Pick<SubagentRecord, 'status'>>(
  briefs: readonly Brief[],
  records: readonly R[],
): (R | undefined)[] {
  // A copy, so that taking records away leaves the caller's list alone.
  let free = [...records]
  return briefs.map(({ role, description, prompt }) => {
    // From the surest sign to the weakest: same prompt, same description and role, the only free
    // one of that role, the only free one still running. Empty prompts and descriptions are
    // skipped, or they would match records that lack them too.
    const found =
      (prompt && free.find((one) => one.prompt === prompt)) ||
      (description && free.find((one) => one.description === description && one.role === role)) ||
      theOnly(free.filter((one) => one.role === role)) ||
      theOnly(free.filter((one) => one.status === 'running')) ||
      undefined
    // Each record serves one task at most. When nothing was found, nothing is removed.
    free = free.filter((one) => one !== found)
    return found
  })
}

const theOnly = <T>(list: readonly T[]): T | undefined => (list.length === 1 ? list[0] : undefined)

/** The team as a whole: it works as long as one works, and one failure is its own. */
export function teamState(entries: readonly TeamEntry[]): { tone: SubagentTone; percent: number } {
  const tones = entries.map(({ status }) => subagentTone(status))
  // The order is the rule: breathing is looked for first, so a team with one failed and one
  // running task still breathes. An empty team is done.
  const tone = (['breathing', 'warn'] as const).find((one) => tones.includes(one)) ?? 'done'
  const sum = entries.reduce((total, { percent }) => total + percent, 0)
  // The divisor is at least 1, so an empty team gives 0 and not NaN.
  return { tone, percent: Math.round(sum / Math.max(1, entries.length)) }
}

/**
 * The width of a node and the space around the circle, in pixels; the styles of the nodes have to
 * agree with the width.
 */
const NODE = 24
const MARGIN = 3

/** Where the nodes of a team stand on their circle, the first at the top, the others clockwise. */
export function orbitLayout(count: number): {
  size: number
  radius: number
  nodes: { left: number; top: number }[]
} {
  // Neighbours on a circle are 2r·sin(π/n) apart, and the radius is chosen to make that at least a
  // node plus 2. Eight nodes need 26 / 0.765, so 34; up to seven fit on the minimum of 30. Fewer
  // than three skip the formula, which would divide by zero or nearly so.
  const radius = count < 3 ? 30 : Math.max(30, Math.ceil((NODE + 2) / (2 * Math.sin(Math.PI / count))))
  const size = 2 * (radius + NODE / 2 + MARGIN)
  const nodes = Array.from({ length: count }, (_, at) => {
    // Starts a quarter turn back, at the top. As y grows downwards on the page, growing angles go
    // clockwise.
    const angle = -Math.PI / 2 + (at * 2 * Math.PI) / count
    const corner = (size - NODE) / 2
    return { left: corner + radius * Math.cos(angle), top: corner + radius * Math.sin(angle) }
  })
  return { size, radius, nodes }
}
