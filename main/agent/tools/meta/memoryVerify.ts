/*
 * Compares the modification times of the files that remembered facts name as sources with the
 * moment each fact was first seen here. The list entries of the memory are read, looked up in an
 * index kept in the workspace and sorted into valid and stale, and the index is written back
 * before the report is returned. Facts without sources are counted but cannot become stale.
 */
import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { oneLine } from '../../../../shared/base/text.ts'
import { jsonText } from '../../../services/files/jsonStore.ts'
import { readLearnedFile, writeLearnedFile } from '../../../services/files/learnedFile.ts'
import { readText } from '../../../services/files/readText.ts'
import { logLine } from '../../../services/log/log.ts'
import { asString } from '../../toolkit/args.ts'
import { ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { resolveInWorkspace } from '../../toolkit/paths.ts'

/** When each fact that names its sources was first seen: from then on their changes count. */
const INDEX = 'memory-index.json'
/**
 * Limits only the lines shown; the count in the report stays complete.
 */
const SHOWN_STALE = 12
const SHOWN_CHARS = 140

/** Tells which remembered facts rest on files that have changed since. */
export async function memoryVerify(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const path = resolveInWorkspace(asString(args.path).trim() || 'MEMORY.md', ctx)
  const memory = await readText(path).catch(() => null)
  if (!memory) return ok('No MEMORY.md in this workspace — nothing to verify.')

  const { workspace } = ctx
  const now = Date.now()
  // Keys that this run does not meet are written back unchanged.
  const seen = new Map(Object.entries(parseRecord(readLearnedFile(workspace, INDEX)) ?? {}))
  const facts = factsIn(memory.text)
  const stale: string[] = []
  for (const fact of facts) {
    const srcs = sourcesOf(fact)
    if (srcs.length === 0) continue
    // The key comes from the text, so a fact whose key is new is seen from now on, and earlier
    // changes to its files do not count.
    const key = oneLine(fact, 160)
    // The first time is kept over all later runs. A stale fact thus stays stale when it is checked
    // again, and an unusable entry starts afresh.
    const at = seenAt(seen.get(key)) ?? now
    seen.set(key, { srcs, at })
    if (await haveChanged(srcs, workspace, at)) stale.push(fact.slice(0, SHOWN_CHARS))
  }
  if (facts.some((fact) => sourcesOf(fact).length > 0)) {
    // A failed write costs only the memory of first sightings. The report of this run is already
    // decided, so the error is logged and not returned.
    await writeLearnedFile(workspace, INDEX, jsonText(Object.fromEntries(seen))).catch((error) =>
      logLine('warn', 'memory', `${INDEX} could not be written: ${messageOf(error)}`),
    )
  }
  return ok(reportOf(facts.length, stale, path.endsWith('MEMORY.md')))
}

/** Every entry of every list, without its mark. */
const factsIn = (memory: string): string[] =>
  memory
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => /^[-*]\s/.test(line) && line.length > 6)
    .map((line) => line.replace(/^[-*]\s+/, ''))

/** The files in the first `[src: a, b]` of a fact. */
const sourcesOf = (fact: string): string[] =>
  (/\[src:([^\]]*)\]/.exec(fact)?.[1] ?? '')
    .split(/[,;]/)
    .map((source) => source.trim())
    .filter(Boolean)

/**
 * The index is a file that may hold anything, so only a positive number is taken as a time.
 */
const seenAt = (entry: unknown): number | null =>
  isRecord(entry) && typeof entry.at === 'number' && entry.at > 0 ? entry.at : null

/** A source that is gone has changed too. */
async function haveChanged(sources: readonly string[], workspace: string, since: number): Promise<boolean> {
  // Date.now() gives whole milliseconds while mtimeMs can have a fraction. A file written at
  // 1000.7 would look newer than a fact seen at 1000 without the rounding down. The infinite time
  // of a missing file exceeds every recorded one.
  const times = await Promise.all(
    sources.map((source) =>
      stat(resolve(workspace, source)).then(
        ({ mtimeMs }) => Math.floor(mtimeMs),
        () => Number.POSITIVE_INFINITY,
      ),
    ),
  )
  return times.some((time) => time > since)
}

function reportOf(facts: number, stale: readonly string[], isMemory: boolean): string {
  // Valid means not stale: with three facts, of which one is stale and one has no source, this
  // says 2 valid.
  const lines = [`memory_verify: ${facts - stale.length} valid, ${stale.length} stale (of ${facts} facts)`]
  if (stale.length === 0) return lines.join('\n')
  lines.push('STALE — source files changed since these were recorded; re-check before trusting:')
  lines.push(...stale.slice(0, SHOWN_STALE).map((fact) => `  ⚠ ${fact}`))
  if (isMemory)
    lines.push('Consider updating or removing the stale entries in MEMORY.md before building on them.')
  return lines.join('\n')
}
