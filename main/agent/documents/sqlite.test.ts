/*
 * Puts questions and writes to real SQLite files through the sqlite_query tool, and checks both
 * the answer and what the user was asked. Each of these tests makes its own workspace with
 * python3, so none depends on what another left behind. The last test needs no database and calls
 * the table formatter directly.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { toolWorkspace } from '../../../test/support/toolWorkspace.ts'
import { formatSqlRows, sqlRows } from './sqlTable.ts'

const MAKE = `import sqlite3, sys; sqlite3.connect(sys.argv[1]).executescript(sys.argv[2])`

/** A workspace with the database "a.db", and what a query on it answers. */
function database(sql = '', given = {}) {
  const space = toolWorkspace({}, given)
  execFileSync('python3', ['-c', MAKE, space.at('a.db'), sql])
  return {
    ...space,
    // The measured time differs from run to run, so it becomes 1ms and whole answers can be
    // compared. What is in "more" comes last and may replace the statement itself.
    query: async (query: string, more = {}) => {
      const { output } = await space.call('sqlite_query', { db: 'a.db', sql: query, ...more })
      return output.replace(/\d+ms/, '1ms')
    },
  }
}

/**
 * Ends in an open "with" clause that yields 1 to 300, more than the 200 rows an answer may have;
 * the test adds the insert that uses it.
 */
const NUMBERS =
  'create table n(i); with recursive c(i) as (select 1 union all select i + 1 from c where i < 300)'

test('values come as they are: without a loss, and broken or binary ones too', async () => {
  const { query, asked } = database()
  // The first number is 2^53 + 1, which a JavaScript number would turn into ...992. The names "2"
  // and "1" guard the column order: a plain object would put the key 1 first. The byte ff is not
  // valid UTF-8 and comes back as the replacement character.
  expect(
    await query(
      `select 9007199254740993 "2", 1.0 "1", 9e999 inf, null n, x'00ff' b, cast(x'ff41' as text) t`,
    ),
  ).toBe(
    [
      'sqlite (python3/sqlite3, 1ms): 1 row(s)',
      '| 2                | 1 | inf | n    | b       | t  |',
      '| ---------------- | - | --- | ---- | ------- | -- |',
      "| 9007199254740993 | 1 | inf | NULL | X'00FF' | �A |",
    ].join('\n'),
  )
  expect(await query('select 1 a, 2 a')).toMatch(/\| a \|\n\| - \|\n\| 2 \|$/)
  expect(asked).toEqual([])
})

// Without a limit 100 rows come; 0 is raised to 1 and 1000 lowered to 200. The last case has
// exactly as many rows as its limit, which must not count as cut.
test.each([
  [{}, 100, true],
  [{ limit: 0 }, 1, true],
  [{ limit: 1000 }, 200, true],
  [{ limit: 200, sql: 'select * from n limit 200' }, 200, false],
])('with %j there are %i rows', async (more, count, truncated) => {
  const { query } = database(`${NUMBERS} insert into n select i from c;`)
  const answer = await query('select * from n', more)
  // Three lines stand before the rows: the summary, the names and the dashes.
  expect(answer.split('\n')).toHaveLength(count + 3)
  expect(answer.includes('[truncated')).toBe(truncated)
})

test('a question changes nothing, however it is put', async () => {
  const { query, at } = database('create table t(a); insert into t values (1);')
  // None of these begins with words that the tool's pattern takes for a write, so they run
  // read-only and it is the engine that must refuse them.
  for (const sql of [
    'with x as (select 1) delete from t',
    'create unique index u on t(a)',
    'pragma user_version = 3',
    'select 1; delete from t',
  ])
    expect(await query(sql), sql).toMatch(/^sqlite_query failed \(python3 engine, exit 1\): /)
  expect(await query("/**/ attach 'b.db' as b")).toContain('not authorized')
  expect(await query("/**/ vacuum into 'c.db'")).toMatch(/failed/)
  expect(readdirSync(at('.'))).toEqual(['a.db'])
  expect(await query('select count(*) c from t')).toMatch(/\| 1 \|$/)
})

test('a write waits for the user, and stays in the workspace', async () => {
  const { query, asked, at, call } = database('create table t(a)')
  const insert = 'insert into t values (1), (2) returning a'
  expect(await query(insert)).toMatch(/^sqlite_query refused: "insert .*…" is a WRITE statement/)
  expect(asked).toEqual([])
  // The limit cuts what is shown, not what is written: one row comes back, yet the update below
  // changes two.
  expect(await query(insert, { write: true, limit: 1 })).toMatch(/1 row\(s\) \[truncated/)
  expect(await query('update t set a = 3', { write: true })).toBe(
    'OK (python3/sqlite3, write): 2 change(s) in 1ms.',
  )
  expect(asked).toMatchObject([{ kind: 'write', title: 'SQLite write', payload: { path: at('a.db') } }, {}])
  expect(await query('vacuum', { write: true })).toMatch(/^OK/)
  expect(await query("vacuum into '/tmp/outside.db'", { write: true })).toContain('authorization denied')
  expect(existsSync('/tmp/outside.db')).toBe(false)

  // This file lies in another workspace. The place is checked before the user is asked, so the
  // count of questions stays at the four writes above.
  const other = database('create table t(a)')
  const db = other.at('a.db')
  const outside = await call('sqlite_query', { db, sql: 'drop table t', write: true })
  expect(outside.output).toBe(`Write queries only target databases inside the workspace: ${db}`)
  expect(asked).toHaveLength(4)
})

test('what is refused or not there is told before anything is opened', async () => {
  const { query, call, at } = database('create table t(a)', { allow: false })
  expect(await query('drop table t', { write: true })).toMatch(/^User denied/)
  // Reading still works where approval is denied, and the table is there because the refused drop
  // never ran.
  expect(await query('select * from t')).toMatch(/0 rows/)
  // The missing file is reported instead of a denial, which shows that it is looked for before the
  // user is asked.
  const missing = await call('sqlite_query', { db: 'b.db', sql: 'create table t(a)', write: true })
  expect(missing.output).toContain(`database file not found: ${at('b.db')}`)
  const folder = await call('sqlite_query', { db: join(at('.'), '..'), sql: 'select 1' })
  expect(folder.output).toMatch(/^db is not a file/)
})

test('long cells and many columns are cut', () => {
  const columns = Array.from({ length: 20 }, (_, at) => `c${at}`)
  const [, head = '', , row = ''] = formatSqlRows(sqlRows(columns, [['x'.repeat(200)]]), false, 'e', 1).split(
    '\n',
  )
  expect(head.match(/c\d+/g)).toHaveLength(16)
  // After the two characters of the left border come 119 letters and the ellipsis, 120 in all,
  // then the blank before the next border.
  expect(row.slice(2, 123)).toBe(`${'x'.repeat(119)}… `)
})
