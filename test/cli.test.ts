/*
 * Runs the command line program as a child process against a scripted model server and checks its
 * exit status, its output and what it leaves on disk. `serve` takes the turns of the model and
 * gives back the flags that point the program at that server, and `commandLine` gives a function
 * that runs the program and resolves to status, out and err. Runs made through one such function
 * share a home, which is how a later `journals`, `journal` or `verify` finds what an earlier run
 * has stored. The turns have to stand in the order in which the program will need them.
 */
import { execFile, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { appendFileSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { stripVTControlCharacters as plain } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'

import { type Turn, turn } from './support/modelServer/index.ts'
import { spawnModelServer } from './support/modelServer/spawn.ts'
import { tempFolder } from './support/tempFolder.ts'

/**
 * Resolved from this module's own address, so the folder the tests are started in makes no
 * difference.
 */
const PROGRAM = fileURLToPath(new URL('../bin/varova.js', import.meta.url))

/** The command line as a user starts it, with a home of its own. */
function commandLine(home = tempFolder()) {
  return (...args: string[]) =>
    new Promise<{ status: number; out: string; err: string }>((resolve) => {
      // A failing exit reaches the callback as an error, but the promise resolves all the same, so
      // a test can check the status itself. `exitCode` is null when a signal ended the child, and
      // -1 is given for that. Colours are stripped, so that patterns can match the bare text.
      const child = execFile(
        process.execPath,
        [PROGRAM, ...args],
        { env: environment(home) },
        (_error, out, err) => resolve({ status: child.exitCode ?? -1, out: plain(out), err: plain(err) }),
      )
    })
}

function environment(home: string): NodeJS.ProcessEnv {
  // The variable is left out of a copy, and `process.env` stays as it was. The home is set after
  // the spread, so it wins over a `VAROVA_HOME` from the developer's own shell.
  const { VAVEDI_TEST_USERDATA: _, ...env } = process.env
  // An answer that is cut off stays so.
  return { ...env, VAROVA_HOME: home, VAROVA_MAX_TOKENS_CONTINUES: '0' }
}

async function serve(...turns: Turn[]) {
  // Each call starts a server of its own and hangs its closing on the running test, so `serve` has
  // to be called from within a test.
  const server = await spawnModelServer(turns)
  onTestFinished(() => server.close())
  return ['--provider', 'custom', '--base-url', server.url]
}

test('mends a project from the command line', async () => {
  const project = tempFolder()
  spawnSync('git', ['init', '-q', project])
  writeFileSync(join(project, 'sum.js'), 'exports.sum = (a, b) => a - b\n')
  writeFileSync(join(project, 'test.js'), "require('assert').equal(require('./sum').sum(1, 2), 3)\n")
  // The old line gives 1 - 2 = -1 where the assertion wants 3, so `node test.js` passes only after
  // the edit, and the `&&` lets the echo run only then.
  const server = await serve(
    turn.tool('read_file', { path: 'sum.js' }),
    turn.tool('edit_file', { path: 'sum.js', old_string: 'a - b', new_string: 'a + b' }),
    turn.tool('run_command', { command: 'node test.js && echo it adds up' }),
    turn.text('The sum is right now.'),
  )
  const varova = commandLine()

  // The task comes as three separate words; the journal further down shows them joined as "fix the
  // sum".
  const { status, out, err } = await varova('fix', 'the', 'sum', '--workspace', project, ...server)
  expect(err).toContain(`mode=fullAccess · ${project}`)
  // `[\s\S]*` also runs across line ends, so this holds the steps to their order but lets other
  // output stand between them.
  expect(out).toMatch(
    /▸ read_file {"path":"sum.js"}\n {2}✓ [\s\S]*a - b[\s\S]*▸ edit_file [\s\S]*▸ run_command [\s\S]*it adds up[\s\S]*The sum is right now\.\n[\s\S]*— \d+ in \/ \d+ out · \$/,
  )
  expect(status).toBe(0)
  expect(readFileSync(join(project, 'sum.js'), 'utf8')).toContain('a + b')

  // No server is named here: both commands read what the run above has stored in the shared home.
  expect((await varova('journals')).out).toMatch(/ cli-[\w-]+ +\d+ {2}completed +fix the sum\n/)
  expect((await varova('journal')).out).toMatch(/✓ run_command +\d+ms\n[\s\S]*■ finish · completed\n/)
})

const PRICE = `exports.price = (count, vip) => {
  if (vip === true && count === 30) return 20
  return count * 10
}
`
/**
 * Before the edit only the last case fails: `price(3, true)` gives 30 where 20 is wanted. The
 * cases (3, false) and (1, true) each hold one half of the condition: a mutant that drops the
 * `vip` check or the `count` check gets 20 for one of them and fails.
 */
const PRICE_TESTS = `const test = require('node:test')
const assert = require('node:assert')
const { price } = require('../price')
for (const [count, vip, expected] of [[1, false, 10], [3, false, 30], [1, true, 10], [3, true, 20]])
  test(\`\${count} for \${vip}\`, () => assert.equal(price(count, vip), expected))
`

test('proves a change, and anybody can check the proof', async () => {
  const [project, home] = [tempFolder(), tempFolder()]
  spawnSync('git', ['init', '-q', project])
  mkdirSync(join(project, 'test'))
  writeFileSync(join(project, 'package.json'), '{ "scripts": { "test": "node --test" } }')
  writeFileSync(join(project, 'price.js'), PRICE)
  writeFileSync(join(project, 'test', 'price.test.js'), PRICE_TESTS)
  // The tests run once before the edit, when they fail, and once after it, when they pass. '30'
  // stands in `PRICE` exactly once, so the edit can mean no other place.
  const server = await serve(
    turn.tool('run_command', { command: 'npm test' }),
    turn.tool('read_file', { path: 'price.js' }),
    turn.tool('edit_file', { path: 'price.js', old_string: '30', new_string: '3' }),
    turn.tool('run_command', { command: 'npm test' }),
    turn.text('Three pieces cost 20 now.'),
    turn.text('NOTHING'),
  )
  const varova = commandLine(home)

  const { out, status } = await varova('fix the price', '--workspace', project, ...server)
  expect(out).toContain('✅ Varova Proven Change — PROVEN')
  // A mutant counts as killed when the tests fail on it, so 4/4 says that no altered form of the
  // change got past them.
  expect(out).toContain('[mutation gate] KILLED 4/4 (100%)')
  expect(status).toBe(0)
  expect(JSON.parse(readFileSync(join(home, 'costs', 'proven.json'), 'utf8'))).toHaveLength(1)

  const [name = ''] = readdirSync(join(home, 'proofs'))
  const proof = join(home, 'proofs', name)
  // By its name alone, as the run has told it.
  const verify = () => varova('verify', name, '--workspace', project)
  expect(await verify()).toMatchObject({ status: 0, out: expect.stringContaining('PROOF VALID') })
  // One added space is enough: the proof itself is untouched, but the file is no longer the one it
  // speaks of.
  appendFileSync(join(project, 'price.js'), ' ')
  expect(await verify()).toMatchObject({
    status: 1,
    out: expect.stringMatching(/~ price\.js — tree moved on[\s\S]*TREE DRIFTED/),
  })
  // The project still has its added space here, so this also checks that a broken signature is
  // what gets reported when the tree has drifted too.
  writeFileSync(proof, readFileSync(proof, 'utf8').replace('fix the price', 'fix the prize'))
  expect(await verify()).toMatchObject({ status: 1, out: expect.stringContaining('SIGNATURE INVALID') })
  // Valid JSON, but no proof. The complaint goes to err here, while the verdicts on real proofs go
  // to out.
  writeFileSync(proof, '{}')
  expect(await verify()).toMatchObject({
    status: 1,
    err: expect.stringMatching(/^not a Varova proof package/),
  })
})

test('says with its status how it went', async () => {
  const varova = commandLine()
  // A call without a task ends with 2, apart from the 1 of a run that failed, and the usage goes
  // to err so that out stays empty.
  expect(await varova()).toMatchObject({
    status: 2,
    out: '',
    err: expect.stringContaining('Usage: varova "task'),
  })
  expect(await varova('hello', ...(await serve(turn.error(402))))).toMatchObject({
    status: 1,
    out: expect.stringContaining('ERROR: Insufficient credits (402)'),
  })
  // `environment` sets the number of continues to 0, so the cut-off answer is reported at once and
  // one turn is enough.
  expect(await varova('hello', ...(await serve(turn.text('Half an ans', { stop: 'length' }))))).toMatchObject(
    {
      status: 1,
      out: expect.stringContaining('ERROR: The answer was cut off'),
    },
  )
  // The pattern allows one line and nothing after it, so a stack trace would fail the test.
  expect(await varova('hello', '--mode', 'Plan')).toMatchObject({
    status: 1,
    err: expect.stringMatching(/^fatal: --mode is one of [^\n]*\n$/),
  })
  expect(await varova('journal', 'no-such-run')).toMatchObject({ status: 1 })
})

test("an interrupt ends the agent's command too", async () => {
  // The command holds a connection for as long as it lives.
  const listener = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void listener.close())
  await once(listener, 'listening')
  const { port } = listener.address() as AddressInfo
  // Bash opens the connection as descriptor 3 and `sleep` inherits it, so the listener sees it
  // close only once both the shell and its child are gone.
  const server = await serve(
    turn.tool('run_command', { command: `exec 3<>/dev/tcp/127.0.0.1/${port}; sleep 50` }),
  )
  const program = spawn(process.execPath, [PROGRAM, 'wait', ...server], {
    cwd: tempFolder(),
    env: environment(tempFolder()),
    stdio: 'ignore',
  })
  // The signal must not be sent before this: the connection is the sign that the command is really
  // running.
  const [held] = await once(listener, 'connection')
  // A socket that nobody reads never gets to its end, and the 'close' awaited below would not
  // come.
  held.resume()
  program.kill('SIGINT')
  // Both waits begin together, so neither event can slip by while the other is awaited.
  const ends = await Promise.all([once(program, 'exit'), once(held, 'close')])
  // No exit code but a signal name: the program died of the interrupt itself, which is what a
  // calling shell expects to see.
  expect(ends[0]).toEqual([null, 'SIGINT'])
})
