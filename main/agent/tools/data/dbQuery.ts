import { clampedLimit, sqliteQuery } from '../../documents/sqlite.ts'
import { formatSqlRows, sqlRows } from '../../documents/sqlTable.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail } from '../../toolkit/failures.ts'
import { shQuote } from '../../toolkit/quoting.ts'
import { runClient } from './runClient.ts'
import { type Database, findServer, isServerKind } from './sqlClients.ts'
import { isPlainQuestion } from './statements.ts'

const MAX_SHOWN = 6000

/** Asks a database, or changes it once the user has allowed that. */
export async function dbQuery(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  if (!isServerKind(args.kind)) return sqliteQuery(args, ctx)
  const sql = asString(args.sql).trim()
  if (!sql) return fail('Missing required parameter: sql')
  const found = await findServer('db_query', args.kind, args.db)
  if ('output' in found) return found
  if (args.write === true) return change(sql, found, ctx)
  if (!isPlainQuestion(sql) || found.client.ownWords?.test(sql))
    return coreFail(
      'db_query',
      'refused, because without "write" only one plain question is run: one statement that begins with select, with, values, table, show, explain or describe, and has no ";" inside',
      'put the question like that, or pass write:true — the user will be asked to approve it',
    )
  return ask(sql, clampedLimit(args.limit), found, ctx)
}

async function ask(sql: string, limit: number, database: Database, ctx: ToolContext): Promise<ToolOutcome> {
  const { client, kind } = database
  const startedAt = performance.now()
  const run = await runClient(database, client.question(sql), ctx, { stopWhenFull: true })
  if (!run.ok) return fail(`db_query failed (${client.program}): ${run.error}`)
  const [columns = [], ...records] = client.records(run.output)
  const rows = sqlRows(columns, records)
  const ms = Math.round(performance.now() - startedAt)
  return ok(formatSqlRows(rows.slice(0, limit), run.isCut || rows.length > limit, client.program, ms, kind))
}

async function change(sql: string, database: Database, ctx: ToolContext): Promise<ToolOutcome> {
  const { client, address } = database
  // There the client would read it as a command of its own.
  if (sql.startsWith('\\')) return fail(`db_query: only SQL is run, no command of ${client.program}.`)
  const command = `${client.program} ${shQuote(address)} -c ${shQuote(sql)}`
  const request = { title: 'Change a database', detail: command, payload: { command, cwd: ctx.workspace } }
  if (!(await ctx.approve({ kind: 'command', ...request }))) return denied(ctx)
  const run = await runClient(database, client.change(sql), ctx)
  if (!run.ok) return fail(`db_query failed (${client.program}): ${run.error}`)
  return ok(`OK (${client.program}, write)\n${run.output.slice(0, MAX_SHOWN)}`.trimEnd())
}
