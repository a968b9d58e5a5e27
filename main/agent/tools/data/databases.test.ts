import { execFileSync } from 'node:child_process'
import { chownSync, existsSync } from 'node:fs'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { countStatements, isPlainQuestion } from './statements.ts'

test.each([
  ['select 1;', true],
  ['  WITH x as (select 1) table x ', true],
  ['select 1; commit', false],
  ["select ';'", false],
  ["select 1 into outfile '/tmp/a'", false],
  ['copy (select 1) to stdout', false],
  ['selector', false],
  ['\\! ls', false],
])('%j is a plain question: %s', (sql, plain) => {
  expect(isPlainQuestion(sql)).toBe(plain)
})

test.each([
  [' ;; -- nothing; \n /* ; */', 0],
  ["insert into t values ('a;b''c;');\n-- it's done;\ninsert into t values (1)", 2],
  ['begin; select 1; end;', 3],
  ['create trigger a after insert on t begin delete from u; select case when 1 then 2 end; end; select 1', 2],
  ['create function f() returns int as $x$ begin return 1; end; $x$ language plpgsql;', 1],
])('%j holds %i statements', (sql, count) => {
  expect(countStatements(sql)).toBe(count)
})

describe('sqlite', () => {
  test('a seed runs whole or not at all, and may make the file', async () => {
    const { call, asked, at, put } = toolWorkspace()
    put(
      'seed.sql',
      'PRAGMA foreign_keys=OFF; BEGIN TRANSACTION; create table t(a); insert into t values (1), (2); COMMIT;',
    )
    const seeded = await call('db_seed', { db: 'a.db', file: 'seed.sql' })
    expect(seeded.output).toBe('OK (sqlite): 5 statement(s) in one transaction, 2 row(s) changed.')
    expect(asked).toMatchObject([{ kind: 'write', payload: { path: at('a.db') } }])

    for (const sql of ['delete from t; commit; select nope', 'delete from t; rollback; select 1'])
      expect((await call('db_seed', { db: 'a.db', sql })).output).toContain('Nothing was changed.')
    expect((await call('db_query', { db: 'a.db', sql: 'select count(*) c from t' })).output).toMatch(
      /\| 2 \|$/,
    )
    await call('db_seed', { db: 'b.db', sql: 'select nope' })
    expect(existsSync(at('b.db'))).toBe(false)
  })

  test.each([{}, { sql: '-- none' }, { file: '' }])(
    'without a statement, %j, nobody is asked',
    async (args) => {
      const { call, asked } = toolWorkspace()
      expect((await call('db_seed', { db: 'a.db', ...args })).output).toContain('no statement to run')
      expect(asked).toEqual([])
    },
  )
})

const BIN = '/usr/lib/postgresql/15/bin'
const canServe = existsSync(BIN) && process.getuid?.() === 0

/** With PostgreSQL 15 from the system's packages; it serves no root, so it runs as its own user. */
describe.skipIf(!canServe)('a PostgreSQL server', () => {
  let folder = ''
  const as = (...command: string[]) =>
    execFileSync('setpriv', ['--reuid=postgres', '--regid=postgres', '--clear-groups', ...command], {
      cwd: folder,
      stdio: 'ignore',
    })
  beforeAll(() => {
    folder = execFileSync('mktemp', ['-d'], { encoding: 'utf8' }).trim()
    const { uid, gid } = idOf('postgres')
    chownSync(folder, uid, gid)
    as(`${BIN}/initdb`, '-A', 'trust', '--no-sync', '-D', `${folder}/d`)
    as(`${BIN}/pg_ctl`, '-D', `${folder}/d`, '-w', '-o', `-k ${folder} -c listen_addresses=''`, 'start')
  })
  afterAll(() => {
    as(`${BIN}/pg_ctl`, '-D', `${folder}/d`, '-m', 'immediate', 'stop')
    execFileSync('rm', ['-r', folder])
  })

  async function space() {
    const tools = toolWorkspace()
    const db = `postgres://postgres:secret@/postgres?host=${folder}`
    const run = (name: string, args: object) => tools.call(name, { kind: 'postgres', db, ...args })
    await run('db_query', { write: true, sql: 'drop table if exists t; create table t(a int, b text)' })
    await run('db_query', { write: true, sql: 'insert into t values (1, null), (2, E\'x,\\n"y"\')' })
    tools.asked.length = 0
    return { ...tools, run }
  }

  test('answers as a table', async () => {
    const { run, asked } = await space()
    const { output } = await run('db_query', { sql: 'select * from t order by a' })
    expect(output.replace(/\d+ms/, '1ms')).toBe(
      [
        'postgres (psql, 1ms): 2 row(s)',
        '| a | b      |',
        '| - | ------ |',
        '| 1 | NULL   |',
        '| 2 | x,\n"y" |',
      ].join('\n'),
    )
    const many = await run('db_query', {
      sql: "select repeat('x', 100) from generate_series(1, 1000000)",
      limit: 3,
    })
    expect(many.output).toMatch(/3 row\(s\) \[truncated/)
    expect((await run('db_query', { sql: 'select * from t where false' })).output).toMatch(/0 rows/)
    expect(asked).toEqual([])
  })

  test('a question changes nothing, on the server or beside it', async () => {
    const { run, asked } = await space()
    const owned = `${folder}/owned`
    const refused = [
      'select 1; commit; begin read write; delete from t',
      `copy (select 1) to program 'touch ${owned}'`,
      `\\! touch ${owned}`,
    ]
    for (const sql of refused) expect((await run('db_query', { sql })).output).toContain('refused')
    const sql = 'with x as (delete from t returning *) select * from x'
    expect((await run('db_query', { sql })).output).toContain(
      'cannot execute SELECT in a read-only transaction',
    )
    expect((await run('db_query', { sql: 'select count(*) from t' })).output).toMatch(/\| 2 /)
    expect(existsSync(owned)).toBe(false)
    expect(asked).toEqual([])
  })

  test('a change waits for the user, who sees no password', async () => {
    const { run, asked } = await space()
    const changed = await run('db_query', { sql: 'delete from t where a = 1', write: true })
    expect(changed.output).toBe('OK (psql, write)\nDELETE 1')
    const command = `psql 'postgres://postgres@localhost/postgres?host=${folder}' -c 'delete from t where a = 1'`
    expect(asked).toMatchObject([{ kind: 'command', payload: { command } }])
    expect(JSON.stringify(asked)).not.toContain('secret')
    expect((await run('db_query', { sql: `\\! touch ${folder}/owned`, write: true })).ok).toBe(false)
  })

  test('a seed runs no program, and whole or not at all', async () => {
    const { run, put, at } = await space()
    put('seed.sql', `insert into t values (3);\nselect 1 \\g |touch ${at('owned')}\n`)
    expect((await run('db_seed', { file: 'seed.sql' })).output).toMatch(
      /^db_seed failed \(psql\).*restricted/s,
    )
    expect(existsSync(at('owned'))).toBe(false)
    expect((await run('db_query', { sql: 'select count(*) from t' })).output).toMatch(/\| 2 /)

    const url = `postgresql:///postgres?host=${folder}&user=postgres`
    const dump = execFileSync('pg_dump', ['--clean', '--dbname', url], { encoding: 'utf8' })
    expect((await run('db_seed', { sql: dump })).output).toMatch(/^OK \(postgres\): \d+ statement/)
  })
})

function idOf(user: string) {
  const [uid, gid] = ['-u', '-g'].map((part) =>
    Number(execFileSync('id', [part, user], { encoding: 'utf8' })),
  )
  return { uid: uid ?? 0, gid: gid ?? 0 }
}

describe('a MySQL server', () => {
  const db = 'mysql://me:p%40ss@db.example.com:3307/shop'
  /** Answers like the client: the last statement gives its name and its value. */
  const answering = (answer: string) =>
    `word=$(sed -n "s/^SELECT '\\(.*\\)';$/\\1/p" "$input"); printf '${answer}'; printf '%s\\n%s\\n' "$word" "$word"`

  test('is asked over the input, in a session that only reads', async () => {
    vi.stubEnv('MYSQL_PWD', 'other')
    const calls = standIns({ mysql: answering('a\\tb\\n1\\tx\\\\ty\\n2\\tNULL\\n') })
    const { call } = toolWorkspace()
    const { output } = await call('db_query', { kind: 'mysql', db, sql: 'select * from t' })
    expect(output.split('\n').slice(1)).toEqual([
      '| a | b    |',
      '| - | ---- |',
      '| 1 | x\ty  |',
      '| 2 | NULL |',
    ])
    const { args, input, env } = calls('mysql').at(-1) ?? {}
    expect(args?.join(' ')).toBe(
      '--batch --binary-mode --host=db.example.com --port=3307 --user=me --database=shop --quick',
    )
    expect(input).toMatch(/^SET SESSION TRANSACTION READ ONLY;\nselect \* from t\n/)
    expect(env?.MYSQL_PWD).toBe('p@ss')
    const tricky = await call('db_query', { kind: 'mysql', db, sql: 'select 1\ndelimiter |' })
    expect(tricky.output).toContain('refused')
  })

  test('whose client has dropped the end of a script has not run it', async () => {
    standIns({ mysql: 'echo mysql 8' })
    const { call } = toolWorkspace()
    const seeded = await call('db_seed', { kind: 'mysql', db, sql: "insert into t values ('a" })
    expect(seeded).toEqual({
      ok: false,
      output: 'db_seed failed (mysql): the text ends inside a quote or a comment',
    })
  })
})

test('an address that cannot be read is not repeated, and a missing client is told', async () => {
  const { call, asked } = toolWorkspace()
  for (const db of ['host=a password=secret', 'mysql://u:secret@h/d', 'postgres://u:1/secret@h/d']) {
    const { output } = await call('db_query', { kind: 'postgres', db, sql: 'select 1' })
    expect(output).toContain('postgres://user:password@host:5432/database')
    expect(output).not.toContain('secret')
  }
  standIns({}, { alone: true })
  const { output } = await call('db_seed', { kind: 'mysql', db: 'mysql://h/d', sql: 'select 1' })
  expect(output).toMatch(/^db_seed: mysql is not installed — run "sudo .*, then retry\. Nothing was run\.$/)
  expect(asked).toEqual([])
})
