/*
 * Gathers the evidence that runs leave behind: proof files on disk, figures on false claims of
 * success, and the cost of proven changes. The proof folder is read again at each listing, and no
 * state is kept here. A proof that cannot be read or parsed does not fail the listing; its row
 * then holds the path alone.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import type { Reply } from '../../../shared/bridge/member.ts'
import type { HonestyMetrics } from '../../../shared/bridge/models.ts'
import type { EvidenceList, EvidenceProofRow } from '../../../shared/bridge/settings.ts'
import { platform } from '../../platform/index.ts'
import { falseDoneStats } from './falseDone.ts'
import { proofsFolder } from './proof/build.ts'
import { costPerProvenChange, provenCosts } from './provenCosts.ts'

const MAX_PROOFS = 20
const MAX_ROWS = 12

/** The newest proofs, and the last runs that were judged. */
export function listEvidence(limit = 10): EvidenceList {
  // Every proof is dated and sorted, so that `count` is the full number, but only the rows shown
  // are opened and parsed.
  const files = proofFiles()
  // Rounds down and stays within 1 and 20: 2.7 gives 2 and 50 gives 20, while 0 and NaN become 1
  // through `|| 1`.
  const shown = Math.min(Math.max(Math.floor(limit) || 1, 1), MAX_PROOFS)
  const { claimed, falseDone, rate, recent } = falseDoneStats()
  return {
    proofs: { dir: proofsFolder(), count: files.length, recent: files.slice(0, shown).map(rowOf) },
    falseDone: {
      claimed,
      falseDone,
      rate,
      recent: recent
        .slice(-6)
        .map(({ runId, at, gateVerdict, falseDone }) => ({ runId, at, gateVerdict, falseDone })),
    },
  }
}

export function honestyMetrics(): HonestyMetrics {
  const { claimed, falseDone, rate } = falseDoneStats()
  return {
    falseDone: { claimed, falseDone, rate },
    costPerProvenChange: costPerProvenChange(provenCosts()).slice(0, MAX_ROWS),
  }
}

/** Shows the proofs in the desktop's file manager. */
export async function openProofsFolder(): Promise<Reply<{ path: string }>> {
  const path = proofsFolder()
  try {
    // Before the first proof there is none.
    await mkdir(path, { recursive: true })
    const opened = await platform().openPath(path)
    // A failed reply of the platform is passed on as it is; a thrown error becomes a reply in the
    // `catch`, so callers need not handle a rejection.
    return opened.ok ? { ok: true, path } : opened
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** The newest first. */
function proofFiles(): string[] {
  try {
    // A file that vanishes between the listing and `statSync` gets the time 0 and sorts last
    // instead of throwing.
    return readdirSync(proofsFolder())
      .filter((name) => name.endsWith('.json'))
      .map((name) => join(proofsFolder(), name))
      .map((file) => ({ file, time: statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0 }))
      .sort((a, b) => b.time - a.time)
      .map(({ file }) => file)
  } catch {
    // A folder that does not exist yet ends here too, and counts as one without proofs.
    return []
  }
}

function rowOf(file: string): EvidenceProofRow {
  const { id, verdict, createdAt, workspaceName, task } = readProof(file) ?? {}
  // The values come from parsed JSON and may have any type. The filter below keeps strings alone,
  // so a verdict of 3 leaves no `verdict` key in the row.
  const members = { id, verdict, createdAt, workspaceName, taskKind: isRecord(task) ? task.kind : undefined }
  return {
    file,
    ...Object.fromEntries(Object.entries(members).filter(([, value]) => typeof value === 'string')),
  }
}

function readProof(file: string): Record<string, unknown> | null {
  try {
    return parseRecord(readFileSync(file, 'utf8'))
  } catch {
    return null
  }
}
