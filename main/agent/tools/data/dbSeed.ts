import { existsSync, rmSync } from 'node:fs'
import { relative } from 'node:path'
import { readText } from '../../../services/files/readText.ts'
import { refusedWrite, runSqlite } from '../../documents/sqlite.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, fsFault } from '../../toolkit/failures.ts'
import { resolveInWorkspace, writeTarget } from '../../toolkit/paths.ts'
import { shQuote } from '../../toolkit/quoting.ts'
import { runClient } from './runClient.ts'
import { type Database, findServer, isServerKind } from './sqlClients.ts'
import { countStatements } from './statements.ts'

/** Runs a script on a database: all of it, or nothing. */
export async function dbSeed(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const file = asString(args.sql).trim() ? '' : await writeTarget(args.file, ctx)
  let sql = asString(args.sql)
  try {
    if (file) sql = (await readText(file)).text
  } catch (error) {
    const { what, fix } = fsFault(error, file, 'read')
    return coreFail('db_seed', what, fix)
  }
  const count = countStatements(sql)
  if (count === 0)
    return coreFail(
      'db_seed',
      'there is no statement to run',
      'pass "sql", or "file" with the path of a .sql file',
    )

  const script = { sql, count, source: file && relative(ctx.workspace, file) }
  if (!isServerKind(args.kind)) return seedFile(script, args.db, ctx)
  const found = await findServer('db_seed', args.kind, args.db)
  return 'output' in found ? found : seedServer(script, found, ctx)
}

interface Script {
  sql: string
  /** Of its statements. */
  count: number
  /** The file that it comes from; empty for none. */
  source: string
}

async function seedFile({ sql, count }: Script, given: unknown, ctx: ToolContext): Promise<ToolOutcome> {
  const db = resolveInWorkspace(given, ctx)
  if (!db) return fail('Missing required parameter: db')
  const refusal = await refusedWrite(db, sql, 'Seed a SQLite database', ctx)
  if (refusal) return refusal
  const isNew = !existsSync(db)
  const answer = await runSqlite({ db, sql, mode: 'rwc', script: true }, ctx)
  if ('failure' in answer) {
    if (isNew) rmSync(db, { force: true })
    return fail(`db_seed failed${answer.failure}\nNothing was changed.`)
  }
  const changes = 'changes' in answer ? answer.changes : 0
  return ok(`OK (sqlite): ${count} statement(s) in one transaction, ${changes} row(s) changed.`)
}

const MAX_SHOWN = 2000

async function seedServer(
  { sql, count, source }: Script,
  database: Database,
  ctx: ToolContext,
): Promise<ToolOutcome> {
  const { client, kind, address } = database
  const command = `${client.program} ${shQuote(address)} ${source ? `< ${shQuote(source)}` : `-c ${shQuote(sql)}`}`
  const detail = source ? `${command}\n\n${sql.slice(0, MAX_SHOWN)}` : command
  const payload = { command, cwd: ctx.workspace }
  if (!(await ctx.approve({ kind: 'command', title: 'Seed a database', detail, payload }))) return denied(ctx)
  const run = await runClient(database, client.script(sql), ctx)
  if (!run.ok) return fail(`db_seed failed (${client.program}): ${run.error}`)
  return ok(`OK (${kind}): ${count} statement(s) in one transaction.`)
}
