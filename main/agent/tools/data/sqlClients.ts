import { randomBytes } from 'node:crypto'
import { versionOf } from '../../../services/shell/versionOf.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, notInstalled } from '../../toolkit/failures.ts'

/** Arguments and input of a client. */
export interface Call {
  args: string[]
  input?: string
  /** A word that ends the output if all of the input was understood. */
  end?: string
}

/** A database server, reached through the program that comes with it. */
export interface SqlClient {
  program: string
  install: string
  /** The form in which addresses are read. */
  address: string
  protocols: readonly string[]
  /** The arguments that lead to a database, without the password. */
  reach(address: URL): string[]
  passwordName: string
  /** What a question may not hold, because the client itself would act on it. */
  ownWords?: RegExp
  /** One plain question, in a session that may only read. */
  question(sql: string): Call
  change(sql: string): Call
  /** Several statements in one transaction. */
  script(sql: string): Call
  /** The records of an answer, the names of the columns first. */
  records(output: string): string[][]
  /** An error that speaks of the client, in words that help. */
  explain?(errors: string): string | null
}

/** Both clients also run programs that a text names. Each is called in the way in which it does not. */
const SQL_CLIENTS = {
  postgres: {
    program: 'psql',
    install:
      'run "sudo apt-get install postgresql-client" (macOS: "brew install libpq", Windows: "winget install PostgreSQL.PostgreSQL.17")',
    address: 'postgres://user:password@host:5432/database',
    protocols: ['postgres:', 'postgresql:'],
    reach: ({ href }) => [
      ...['-X', '-w', '--csv', '--pset=null=NULL', '--set=ON_ERROR_STOP=1'],
      `--dbname=${href}`,
    ],
    passwordName: 'PGPASSWORD',
    // With "-c" the server gets the text as it is. Rows come in groups, or the client would keep them all in memory.
    question: (sql) => ({
      args: ['-q', '--set=FETCH_COUNT=500', '-c', 'set default_transaction_read_only=on', '-c', sql],
    }),
    change: (sql) => ({ args: ['-c', sql] }),
    script: (sql) => ({
      args: ['--single-transaction', '--file=-'],
      input: `\\restrict ${randomWord()}\n${withoutOwnFence(sql)}`,
    }),
    records: csvRecords,
    explain: (errors) =>
      errors.includes('invalid command \\restrict')
        ? 'this psql is too old to keep a script from running programs; update it to 13.22, 14.19, 15.14, 16.10, 17.6 or newer'
        : null,
  },
  mysql: {
    program: 'mysql',
    install:
      'run "sudo apt-get install default-mysql-client" (macOS: "brew install mysql-client", Windows: "winget install Oracle.MySQL")',
    address: 'mysql://user:password@host:3306/database',
    protocols: ['mysql:', 'mariadb:'],
    reach: ({ hostname, port, username, pathname, searchParams }) => [
      ...['--batch', '--binary-mode'],
      ...(hostname ? [`--host=${hostname.replace(/^\[|\]$/g, '')}`] : []),
      ...(port ? [`--port=${port}`] : []),
      ...(searchParams.has('socket') ? [`--socket=${searchParams.get('socket')}`] : []),
      ...(username ? [`--user=${decodeURIComponent(username)}`] : []),
      ...(pathname.length > 1 ? [`--database=${decodeURIComponent(pathname.slice(1))}`] : []),
    ],
    passwordName: 'MYSQL_PWD',
    // Another mark than ";" between statements.
    ownWords: /\bdelimiter\b|\\d/i,
    question: (sql) => whole(`SET SESSION TRANSACTION READ ONLY;\n${sql}`, ['--quick']),
    change: (sql) => whole(sql),
    script: (sql) => whole(`START TRANSACTION;\n${sql}\n;\nCOMMIT`),
    records: batchRecords,
  },
} satisfies Record<string, SqlClient>

export type ServerKind = keyof typeof SQL_CLIENTS

export const isServerKind = (kind: unknown): kind is ServerKind =>
  typeof kind === 'string' && Object.hasOwn(SQL_CLIENTS, kind)

export interface Database {
  kind: ServerKind
  client: SqlClient
  /** For people, without the password. */
  address: string
  args: string[]
  env: Record<string, string>
}

/** The database that a tool is called with, or the tool's answer when it can't be reached. */
export async function findServer(
  tool: string,
  kind: ServerKind,
  db: unknown,
): Promise<Database | ToolOutcome> {
  const { program, install, address } = SQL_CLIENTS[kind]
  const text = asString(db).trim()
  if (!text) return fail('Missing required parameter: db')
  const database = readAddress(kind, text)
  // It may hold a password, so it is not repeated.
  if (!database)
    return coreFail(
      tool,
      'the address of the database has another form',
      `pass it as ${address}, with signs like "/" and "@" in the password written as %2F and %40`,
    )
  return (await versionOf(program)) ? database : notInstalled(tool, program, install)
}

/** Null for a text of another form. */
function readAddress(kind: ServerKind, text: string): Database | null {
  const client: SqlClient = SQL_CLIENTS[kind]
  try {
    // The host may stand behind the "?", such as the folder of a socket; then it counts, and not this one.
    const url = new URL(text.replace(/@(?=\/)/, '@localhost'))
    // A password that holds a "/" as it is ends up there.
    if (!client.protocols.includes(url.protocol) || url.pathname.includes('@')) return null
    const [, inQuery = ''] = /[?&]password=([^&]*)/.exec(url.search) ?? []
    const password = decodeURIComponent(url.password || inQuery)
    url.password = ''
    url.search = url.search.replace(/([?&])password=[^&]*&?/, '$1').replace(/[?&]$/, '')
    const env = password ? { [client.passwordName]: password } : {}
    return { kind, client, address: url.href, args: client.reach(url), env }
  } catch {
    return null
  }
}

const randomWord = (): string => randomBytes(16).toString('hex')

/** The client drops a last statement that is not finished, and calls it a success. */
function whole(sql: string, args: string[] = []): Call {
  const end = randomWord()
  return { args, input: `${sql}\n;\nSELECT '${end}';\n`, end }
}

/** Dumps bring such a fence along, and one can't stand inside another. */
function withoutOwnFence(sql: string): string {
  const [line, word] = /^\\restrict (\w+)\r?$/m.exec(sql) ?? []
  return line ? sql.replace(line, '').replace(new RegExp(`^\\\\unrestrict ${word}\\r?$`, 'm'), '') : sql
}

/** What stands in quotes may hold commas, line breaks, and quotes that are doubled. */
const CSV_VALUE = /(?:"([^"]*(?:""[^"]*)*)"|([^",\n]*))(,|\n|$)/g

function csvRecords(output: string): string[][] {
  const records: string[][] = [[]]
  for (const [, quoted, plain = '', end] of output.matchAll(CSV_VALUE)) {
    records.at(-1)?.push(quoted === undefined ? plain : quoted.replaceAll('""', '"'))
    if (end === '\n') records.push([])
  }
  // Behind the last line break stands nothing.
  return records.slice(0, -1)
}

const ESCAPED: Record<string, string> = { n: '\n', t: '\t', 0: '\0' }

/** Lines with tabs between the values. */
function batchRecords(output: string): string[][] {
  const plain = (value: string) => value.replace(/\\(.)/g, (_mark, code) => ESCAPED[code] ?? code)
  const lines = output.split('\n').slice(0, -1)
  return lines.map((line) => line.split('\t').map(plain))
}
