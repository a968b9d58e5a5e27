import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { tracesFolder } from '../engine/records/trace.ts'
import { readSkillGate, skillGateRecordUse, skillGateStatus } from './gate.ts'

const DAY = 24 * 60 * 60 * 1000

export interface PromotionScanResult {
  /** Files read. */
  scanned: number
  /** How the last run ended that used the skill. */
  skillUses: Map<string, boolean>
  /** One text for each change of a status. */
  promotions: string[]
}

/**
 * Evidence for skills that were used before anybody counted. A skill that has an entry is left alone: its runs were
 * judged when they ended, by more than a trace tells.
 */
export async function promoteSkillsFromTraces(days = 7): Promise<PromotionScanResult> {
  const result: PromotionScanResult = { scanned: 0, skillUses: new Map(), promotions: [] }
  const uses: [slug: string, ok: boolean][] = []
  for (const file of await recentTraces(Date.now() - days * DAY)) {
    const text = await readFile(file, 'utf8').catch(() => null)
    if (text === null) continue
    result.scanned++
    const { slugs, ok } = readSkillTrace(text)
    for (const slug of slugs) uses.push([slug, ok])
  }
  // Read after the last wait, so that two replays at the same time count nothing twice.
  const judged = readSkillGate()
  for (const [slug, ok] of uses) {
    result.skillUses.set(slug, ok)
    if (judged.has(slug)) continue
    const before = skillGateStatus(slug, false)
    const after = skillGateRecordUse(slug, ok)
    if (after !== before) result.promotions.push(`${slug}: ${before} → ${after}`)
  }
  return result
}

async function recentTraces(since: number): Promise<string[]> {
  const root = tracesFolder()
  const days = (await readdir(root).catch(() => [])).filter((name) => /^\d{4}-\d\d-\d\d$/.test(name)).sort()
  const files: string[] = []
  for (const day of days) {
    for (const name of await readdir(join(root, day)).catch(() => [])) {
      const path = join(root, day, name)
      if (!/^trace-.*\.jsonl$/.test(name)) continue
      if (((await stat(path).catch(() => null))?.mtimeMs ?? 0) >= since) files.push(path)
    }
  }
  return files
}

/** The skills that a run has loaded, and whether it came to its end. */
function readSkillTrace(text: string): { slugs: Set<string>; ok: boolean } {
  const slugs = new Set<string>()
  let ok = false
  for (const line of text.split('\n')) {
    // Most lines are neither, and parsing them all would take long.
    if (!/"(?:use_skill|finish|footer)"/.test(line)) continue
    const step = parseRecord(line)
    if (!step) continue
    if (step.type === 'finish' || step.type === 'footer') ok = step.ok === true && !step.failure
    const isUse = step.name === 'use_skill' && (step.kind === 'tool_call' || step.type === 'tool')
    const slug = isUse ? slugIn(step) : ''
    if (slug) slugs.add(slug)
  }
  return { slugs, ok }
}

function slugIn(step: Record<string, unknown>): string {
  const shown = typeof step.argsPreview === 'string' ? parseRecord(step.argsPreview) : null
  const given = isRecord(step.args) ? step.args : null
  const [slug] = [shown?.slug, given?.slug].filter((value) => typeof value === 'string' && value.trim())
  return typeof slug === 'string' ? slug.trim() : ''
}
