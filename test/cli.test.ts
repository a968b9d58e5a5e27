import { execFile, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { stripVTControlCharacters as plain } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'

import { type Turn, turn } from './support/modelServer/index.ts'
import { spawnModelServer } from './support/modelServer/spawn.ts'
import { tempFolder } from './support/tempFolder.ts'

const PROGRAM = fileURLToPath(new URL('../bin/varova.js', import.meta.url))

/** The command line as a user starts it, with a home of its own. */
function commandLine(home = tempFolder()) {
  return (...args: string[]) =>
    new Promise<{ status: number; out: string; err: string }>((resolve) => {
      const child = execFile(
        process.execPath,
        [PROGRAM, ...args],
        { env: environment(home) },
        (_error, out, err) => resolve({ status: child.exitCode ?? -1, out: plain(out), err: plain(err) }),
      )
    })
}

function environment(home: string): NodeJS.ProcessEnv {
  const { VAVEDI_TEST_USERDATA: _, ...env } = process.env
  return { ...env, VAROVA_HOME: home }
}

async function serve(...turns: Turn[]) {
  const server = await spawnModelServer(turns)
  onTestFinished(() => server.close())
  return ['--provider', 'custom', '--base-url', server.url]
}

test('mends a project from the command line', async () => {
  const project = tempFolder()
  spawnSync('git', ['init', '-q', project])
  writeFileSync(join(project, 'sum.js'), 'exports.sum = (a, b) => a - b\n')
  writeFileSync(join(project, 'test.js'), "require('assert').equal(require('./sum').sum(1, 2), 3)\n")
  const server = await serve(
    turn.tool('read_file', { path: 'sum.js' }),
    turn.tool('edit_file', { path: 'sum.js', old_string: 'a - b', new_string: 'a + b' }),
    turn.tool('run_command', { command: 'node test.js && echo it adds up' }),
    turn.text('The sum is right now.'),
  )
  const varova = commandLine()

  const { status, out, err } = await varova('fix', 'the', 'sum', '--workspace', project, ...server)
  expect(err).toContain(`mode=fullAccess · ${project}`)
  expect(out).toMatch(
    /▸ read_file {"path":"sum.js"}\n {2}✓ [\s\S]*a - b[\s\S]*▸ edit_file [\s\S]*▸ run_command [\s\S]*it adds up[\s\S]*The sum is right now\.\n— \d+ in \/ \d+ out · \$/,
  )
  expect(status).toBe(0)
  expect(readFileSync(join(project, 'sum.js'), 'utf8')).toContain('a + b')

  expect((await varova('journals')).out).toMatch(/ cli-[\w-]+ +\d+ {2}completed +chat\n/)
  expect((await varova('journal')).out).toMatch(/✓ run_command +\d+ms\n[\s\S]*■ finish · completed\n/)
})

test('says with its status how it went', async () => {
  const varova = commandLine()
  expect(await varova()).toMatchObject({
    status: 2,
    out: '',
    err: expect.stringContaining('Usage: varova "task'),
  })
  expect(await varova('hello', ...(await serve(turn.error(402))))).toMatchObject({
    status: 1,
    out: expect.stringContaining('ERROR: Insufficient credits (402)'),
  })
  expect(await varova('journal', 'no-such-run')).toMatchObject({ status: 1 })
})

test("an interrupt ends the agent's command too", async () => {
  // The command holds a connection for as long as it lives.
  const listener = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void listener.close())
  await once(listener, 'listening')
  const { port } = listener.address() as AddressInfo
  const server = await serve(
    turn.tool('run_command', { command: `exec 3<>/dev/tcp/127.0.0.1/${port}; sleep 50` }),
  )
  const program = spawn(process.execPath, [PROGRAM, 'wait', ...server], {
    cwd: tempFolder(),
    env: environment(tempFolder()),
    stdio: 'ignore',
  })
  const [held] = await once(listener, 'connection')
  held.resume()
  program.kill('SIGINT')
  const ends = await Promise.all([once(program, 'exit'), once(held, 'close')])
  expect(ends[0]).toEqual([null, 'SIGINT'])
})
