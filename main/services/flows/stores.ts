/*
 * Keeps flows in JSON files: one in the user data folder, which also holds the counted requests,
 * and one inside each project. What comes from disk passes through the readers, which drop or trim
 * entries that do not fit. The counts are a plain object in the file and a Map for callers, so
 * each global read or change converts between the two.
 */
import { statSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { textIn } from '../../../shared/base/text.ts'
import type { FlowRecord } from '../../../shared/learned/flows.ts'
import { platform } from '../../platform/index.ts'
import { type JsonStore, jsonStore } from '../files/jsonStore.ts'
import { filePlaceInside } from '../files/placeInside.ts'
import { countOf, HIT_ORIGINAL_CAP, HIT_TEXT_CAP, readFlows } from './record.ts'

const FLOWS_FILE = 'flows.json'
const MAX_BYTES = 4 * 1024 * 1024

/** One request that the user has sent, and how often. */
export interface RequestCount {
  count: number
  text: string
  original?: string
  suggested?: true
  updatedAt: number
}

export interface GlobalFlows {
  flows: FlowRecord[]
  hits: Map<string, RequestCount>
}

interface Stored {
  flows: FlowRecord[]
  hits: Record<string, RequestCount>
}

const globalFile = jsonStore<Stored>(
  () => join(platform().paths.userData(), FLOWS_FILE),
  (raw) => (isRecord(raw) ? { flows: readFlows(raw.flows, 'global'), hits: readHits(raw.hits) } : null),
  () => ({ flows: [], hits: {} }),
)

/** The flows for all projects, and the requests that may become some. */
export const GLOBAL: JsonStore<GlobalFlows> = {
  read: () => opened(globalFile.read()),
  change: (step) =>
    opened(
      globalFile.change((stored) => {
        // The step works on Maps, but JSON would write a Map as {}, so its result becomes an
        // object again before it is stored.
        const { flows, hits } = step(opened(stored))
        return { flows, hits: Object.fromEntries(hits) }
      }),
    ),
}

const opened = ({ flows, hits }: Stored): GlobalFlows => ({ flows, hits: new Map(Object.entries(hits)) })

/** The flows of one project lie in its folder. */
export function flowsIn(workspace: string): JsonStore<{ flows: FlowRecord[] }> {
  const empty = () => ({ flows: [] })
  const store = jsonStore<{ flows: FlowRecord[] }>(
    () => placeIn(workspace),
    (raw) => (isRecord(raw) ? { flows: readFlows(raw.flows, 'workspace') } : null),
    empty,
  )
  return {
    ...store,
    // Only reading falls back to no flows, for example when the file is too large. A change is the
    // store's own, so its errors reach the caller.
    read() {
      try {
        return store.read()
      } catch {
        return empty()
      }
    },
  }
}

function placeIn(workspace: string): string {
  const place = filePlaceInside(workspace, join('.varova', FLOWS_FILE))
  // A file that does not exist yet counts as 0 bytes, so a project without flows still gets its
  // place.
  const size = statSync(place, { throwIfNoEntry: false })?.size ?? 0
  if (size > MAX_BYTES) throw new Error(`${FLOWS_FILE} of this folder is too large`)
  return place
}

function readHits(stored: unknown): Record<string, RequestCount> {
  const hits = isRecord(stored) ? Object.entries(stored) : []
  return Object.fromEntries(
    hits.flatMap(([key, raw]) => {
      const hit = readHit(raw)
      // The outer brackets are needed because flatMap removes one level: the pair stays whole, and
      // an empty list drops the entry.
      return hit ? [[key, hit]] : []
    }),
  )
}

function readHit(raw: unknown): RequestCount | null {
  // Counts are rounded down first: 2.7 stays as 2, but 0.5 becomes 0 and drops the request.
  if (!isRecord(raw) || countOf(raw.count) === 0 || typeof raw.text !== 'string' || !raw.text) return null
  // A blank original is left out below, so that a suggestion falls back to the normalized text.
  const original = textIn(raw.original).slice(0, HIT_ORIGINAL_CAP)
  return {
    count: countOf(raw.count),
    text: raw.text.slice(0, HIT_TEXT_CAP),
    ...(original.trim() && { original }),
    ...(raw.suggested === true && { suggested: true }),
    updatedAt: Number.isFinite(raw.updatedAt) ? Number(raw.updatedAt) : 0,
  }
}
