import { createHash } from 'node:crypto'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { textIn } from '../../../shared/base/text.ts'
import type { FlowRecord, FlowScope } from '../../../shared/learned/flows.ts'

export const FLOW_ID_RE = /^[A-Za-z0-9_-]{1,64}$/
const NAME_CAP = 120
const PROMPT_CAP = 20_000
export const HIT_TEXT_CAP = 80
export const HIT_ORIGINAL_CAP = 2000

export const flowName = (name: string): string => name.replace(/\s+/g, ' ').trim().slice(0, NAME_CAP)
export const flowPrompt = (prompt: string): string => prompt.slice(0, PROMPT_CAP)

/** What makes two requests the same one: "Run test 1!" and "run test 2" are. */
export const normalizeHitText = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[\p{N}\p{P}\p{S}]/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, HIT_TEXT_CAP)

/** The flows of a file, which people may have edited. They have the scope of their file, whatever they say. */
export const readFlows = (stored: unknown, scope: FlowScope, now = Date.now()): FlowRecord[] =>
  Array.isArray(stored) ? stored.flatMap((raw) => readFlow(raw, scope, now) ?? []) : []

function readFlow(raw: unknown, scope: FlowScope, now: number): FlowRecord | null {
  if (!isRecord(raw)) return null
  const name = flowName(textIn(raw.name))
  const prompt = flowPrompt(textIn(raw.prompt))
  if (!name || !prompt.trim()) return null
  return {
    // Made of the flow itself when it has none, so that the next call still finds it.
    id: stableFlowId(String(raw.id ?? '').trim() || `${name}\n${prompt}`),
    name,
    prompt,
    scope,
    createdAt: isTime(raw.createdAt) ? raw.createdAt : now,
    ...(isTime(raw.lastRun) && { lastRun: raw.lastRun }),
    runCount: countOf(raw.runCount),
  }
}

const stableFlowId = (id: string): string =>
  FLOW_ID_RE.test(id) ? id : `lg-${createHash('sha1').update(id).digest('hex').slice(0, 16)}`

const isTime = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0

export function countOf(value: unknown): number {
  const count = Math.floor(Number(value))
  return Number.isFinite(count) ? Math.max(0, count) : 0
}
