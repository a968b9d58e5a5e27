import { stat } from 'node:fs/promises'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { pickPython } from '../../services/shell/python.ts'
import { runProgram } from '../../services/shell/runProgram.ts'
import { asNumber, asString } from '../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../toolkit/context.ts'
import { PathEscapesWorkspace, resolveInWorkspace, writeTarget } from '../toolkit/paths.ts'
import { approveReadPath } from '../toolkit/secrets.ts'
import script from './python/query.py?raw'
import { formatSqlRows, type SqlRow, sqlRows } from './sqlTable.ts'

const SQLITE_ROW_CAP = 200
const SQLITE_TIMEOUT_MS = 15_000
const ENGINE = 'python3/sqlite3'

const SQLITE_WRITE_RE =
  /^\s*(?:(?:insert|update|delete|drop|alter|replace|vacuum|attach|detach|reindex|begin|commit|rollback)\b|create\s+(?:table|index|view|trigger)\b)/i

/** Answers one statement on a SQLite file. Only a write that the user has allowed can change anything. */
export async function sqliteQuery(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const sql = asString(args.sql).trim()
  const db = resolveInWorkspace(asString(args.db).trim(), ctx)
  if (!db) return fail('Missing required parameter: db')
  if (!sql) return fail('Missing required parameter: sql')
  const found = await stat(db).catch(() => null)
  if (!found) return fail(`database file not found: ${db} — create it first (write mode) or check the path.`)
  if (!found.isFile()) return fail(`db is not a file: ${db}`)

  const writes = SQLITE_WRITE_RE.test(sql)
  if (writes && args.write !== true)
    return fail(
      `sqlite_query refused: "${sql.slice(0, 120)}…" is a WRITE statement and the tool ran read-only. Re-issue with write:true — the user will be asked to approve the change.`,
    )
  const refusal = writes
    ? await refusedWrite(db, sql, 'SQLite write', ctx)
    : (await approveReadPath(db, ctx, 'sqlite_query'))
      ? null
      : denied(ctx)
  if (refusal) return refusal

  const startedAt = performance.now()
  const limit = clampedLimit(args.limit)
  const answer = await runSqlite({ db, sql, limit, mode: writes ? 'rw' : 'ro' }, ctx)
  if ('failure' in answer) return fail(`sqlite_query failed${answer.failure}`)
  const ms = Math.round(performance.now() - startedAt)
  if ('changes' in answer) return ok(`OK (${ENGINE}, write): ${answer.changes} change(s) in ${ms}ms.`)
  return ok(formatSqlRows(answer.rows, answer.truncated, ENGINE, ms))
}

/** Asks for a change of a database file; null when it may be made. */
export async function refusedWrite(
  db: string,
  sql: string,
  title: string,
  ctx: ToolContext,
): Promise<ToolOutcome | null> {
  try {
    await writeTarget(db, ctx)
  } catch (error) {
    if (!(error instanceof PathEscapesWorkspace)) throw error
    return fail(`Write queries only target databases inside the workspace: ${db}`)
  }
  const isAllowed = await ctx.approve({
    kind: 'write',
    title,
    detail: `${db}\n${sql.slice(0, 300)}`,
    payload: { path: db, oldText: '(database content)', newText: `[sql: ${sql.slice(0, 120)}]` },
  })
  return isAllowed ? null : denied(ctx)
}

/** Rows that an answer may have. */
export const clampedLimit = (limit: unknown): number =>
  Math.min(Math.max(Math.floor(asNumber(limit ?? undefined, 100)), 1), SQLITE_ROW_CAP)

interface SqliteJob {
  db: string
  sql: string
  /** Read-only, read and write, or also make the file. */
  mode: 'ro' | 'rw' | 'rwc'
  limit?: number
  /** Several statements, all or none of them. */
  script?: boolean
}

type SqliteAnswer =
  | { rows: SqlRow[]; truncated: boolean }
  | { changes: number }
  /** What stands behind "<tool> failed". */
  | { failure: string }

/** Node.js has no engine of its own yet, but hardly a machine is without Python's. */
export async function runSqlite(
  { limit = 0, script: isScript = false, ...job }: SqliteJob,
  { workspace, signal, fullAccess }: ToolContext,
): Promise<SqliteAnswer> {
  const python = await pickPython()
  if (!python) return noEngine('"python3" is not installed on this system.')
  // A file of its own beside the database could lie anywhere.
  const attach = fullAccess && job.mode !== 'ro'
  const run = await runProgram(python, ['-I', '-c', LOADER], {
    cwd: workspace,
    timeoutMs: SQLITE_TIMEOUT_MS,
    input: [script, { ...job, limit, script: isScript, attach }]
      .map((part) => JSON.stringify(part))
      .join('\n'),
    signal,
  })
  if (run.ended === 'failed') return noEngine(run.stderr)
  if (run.code !== 0) {
    const tail = (run.stderr.trim() || run.stdout.trim() || 'no output').slice(-1500)
    const reason =
      run.ended === 'timeout' ? `it took longer than ${SQLITE_TIMEOUT_MS / 1000} s and was stopped` : tail
    return { failure: ` (python3 engine, exit ${run.ended === 'exit' ? run.code : 1}): ${reason}` }
  }
  const answer = parseRecord(run.stdout)
  if (!answer) return noEngine(`its answer is no JSON: ${run.stdout.slice(-1500)}`)
  return Array.isArray(answer.columns) && Array.isArray(answer.rows)
    ? {
        rows: sqlRows(answer.columns.map(String), answer.rows.filter(Array.isArray)),
        truncated: answer.truncated === true,
      }
    : { changes: Number(answer.changes) || 0 }
}

/** The program comes over the input: where Python is started through a batch file, an argument has one line only. */
const LOADER = 'import json, sys; exec(json.loads(sys.stdin.buffer.readline()))'

const noEngine = (reason: string) => ({
  failure: `: no sqlite engine available (node:sqlite missing, python3 fallback failed: ${reason}).`,
})
