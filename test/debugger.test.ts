/*
 * Tests the debugging tools on real programs, in Node.js and, where debugpy is installed, in
 * Python. `toolWorkspace` writes the files of a test and gives `call` to run a tool, `at` for the
 * path that the output shows, and `asked`, which gathers the requests for approval. The calls
 * follow the order that the tools need: `debug_start`, then `debug_step` or `debug_eval` while the
 * program is paused, then `debug_stop`. A second start is refused while a session is open, so a
 * test has to end one before it starts the next. Two tests go beneath the tools, to `stopCode` and
 * to the adapter's own port.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { connect } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { buildAdapterSpawnSpec, freePort } from '../main/agent/code/debug/adapters.ts'
import { stopCode } from '../main/agent/code/stop.ts'
import { pythonModuleAvailable } from '../main/services/shell/python.ts'
import { toolWorkspace } from './support/toolWorkspace.ts'

const ADD = `function add(a, b) {
  const c = a + b;
  return c;
}
let total = 0;
for (let i = 0; i < 3; i++) total = add(total, i);
`

// Node.js spells the addresses of its two kinds of modules differently.
test.each(['p.js', 'p.mjs', 'app (1)/[id] 100%/مشروع.js', 'app (1)/[id] 100%/مشروع.mjs'])(
  '%s is stopped, looked at and stepped to its end',
  async (program) => {
    const { call, at } = toolWorkspace({ [program]: ADD })
    const started = await call('debug_start', {
      kind: 'node',
      program,
      breakpoints: [{ file: program, line: 2 }],
    })
    expect(started.output).toContain(`Debugger attached (node). PAUSED at:\n  ${at(program)}:5 in `)
    for (const values of ['a = 0\n  b = 0', 'a = 0\n  b = 1', 'a = 1\n  b = 2']) {
      // The action is written in capitals on purpose: it is accepted, and the output names it in
      // small letters.
      const { output } = await call('debug_step', { action: 'CONTINUE' })
      expect(output).toBe(`After continue: PAUSED at ${at(program)}:2 in add\n\n  ${values}\n  c = undefined`)
    }
    const end = await call('debug_step', { action: 'continue' })
    expect(end.output).toBe(
      'The program ran to completion (no further stops). Session ended — root-cause evidence is retained; call debug_stop for the summary.',
    )
    const name = program.split('/').at(-1)
    // The session is already over, yet its evidence can still be read. It counts 3 states: the
    // three stops at the breakpoint, without the pause at the start.
    expect((await call('debug_stop', {})).output.split('\n').slice(0, 5)).toEqual([
      'No active debug session.',
      '',
      `ROOT-CAUSE EVIDENCE (debugger, node): program ${name}, 3 stopped state(s) recorded.`,
      `First stop: ${at(program)}:2 in add`,
      `  • ${name}:2 a=0 b=0 c=undefined`,
    ])
  },
)

test('the debugger looks unasked, and asks before it changes anything', async () => {
  const cart =
    'const cart = { items: [{ price: 3 }], of: new Map([["a", 1]]), note: "x" };\nlet total = 1;\ncart;\n'
  const { call, asked, ctx } = toolWorkspace({ 'p.js': cart })
  await call('debug_start', { kind: 'node', program: 'p.js', breakpoints: [{ file: 'p.js', line: 3 }] })
  await call('debug_step', { action: 'continue' })
  // Set only after the start, which needed a yes. From here on each request is noted and refused.
  ctx.approve = async (request) => {
    asked.push(request)
    return false
  }
  const answer = async (expression: string) => (await call('debug_eval', { expression })).output
  expect(await answer('cart')).toBe('cart → {items: [{…}], of: Map(1) {"a" => 1}, note: "x"}')
  // Calling a function is no reason to ask as long as nothing changes. With `total` at 1 the
  // result is [3 * 1, 1 * 1].
  expect(await answer('[3, 1].map((x) => x * total)')).toBe('[3, 1].map((x) => x * total) → [3, 1]')
  expect(await answer('nosuch')).toBe('debug_eval: DAP evaluate: ReferenceError: nosuch is not defined')
  // The one request is that of `debug_start`; the three expressions before this line added none.
  expect(asked).toHaveLength(1)
  expect(await answer('total = 5')).toMatch(/^User denied/)
  expect(asked[1]).toMatchObject({ kind: 'command', payload: { command: 'debug_eval total = 5' } })
  // Still 1 and not 5, so the denied expression was never run.
  expect(await answer('total')).toBe('total → 1')

  expect((await call('debug_start', { kind: 'node', program: 'p.js' })).output).toMatch(
    /^A debug session is already/,
  )
  expect((await call('debug_stop', {})).output).toMatch(/^Debug session ended \(node, 1 stopped state/)
})

test('a program may print and read as much as it likes, and its failure is told', async () => {
  // A megabyte on each stream is more than a pipe holds, so the program would hang in its first
  // line if nobody read its output. Reading descriptor 0 would hang as well if the input were left
  // open; at its end it gives the empty text seen below.
  const { call, at } = toolWorkspace({
    'noisy.js': `console.log('x'.repeat(1e6)); console.error('y'.repeat(1e6))
const read = require('fs').readFileSync(0, 'utf8')
null.x`,
    'missing.mjs': "import 'nosuchmodule'",
  })
  const breakpoints = [
    { file: 'noisy.js', line: 3 },
    { file: 'missing.mjs', line: 9 },
  ]
  await call('debug_start', { kind: 'node', program: 'noisy.js', breakpoints })
  const { output } = await call('debug_step', { action: 'continue' })
  expect(output).toBe(`After continue: PAUSED at ${at('noisy.js')}:3 in <module>\n\n  read = ""`)
  const end = await call('debug_step', { action: 'continue' })
  expect(end.output).toContain('It ended with a failure:\n')
  expect(end.output).toContain('TypeError: Cannot read properties of null')
  expect((await call('debug_stop', {})).output).toContain(
    'Breakpoint issues: missing.mjs: breakpoint rejected (line out of range?)',
  )
  // This program fails while its import is resolved, before it can pause, so the start itself has
  // to report the failure.
  const missing = await call('debug_start', { kind: 'node', program: 'missing.mjs' })
  expect(missing).toMatchObject({
    ok: false,
    output: expect.stringContaining("Cannot find package 'nosuchmodule'"),
  })
})

test('at the end of everything, a paused program goes as well', async () => {
  const port = await freePort()
  const { call } = toolWorkspace({
    'p.js': `const server = require('net').createServer().listen(${port})\nserver\n`,
  })
  await call('debug_start', { kind: 'node', program: 'p.js', breakpoints: [{ file: 'p.js', line: 2 }] })
  await call('debug_step', { action: 'continue' })
  // The system takes connections for a listening socket even while the program is paused, so this
  // one lasts as long as the process does.
  const socket = connect(port, '127.0.0.1')
  await once(socket, 'connect')
  // Set up before the stop, so that the event can't be missed. A killed process may reset the
  // connection or close it, and both count.
  const hungUp = new Promise((resolve) => socket.on('error', resolve).on('close', resolve))
  await stopCode()
  await hungUp
})

test('the adapter hangs up on a browser, and waits on', async () => {
  const port = await freePort()
  const { file, args } = await buildAdapterSpawnSpec('node', '', port, [])
  const adapter = spawn(file, args, { stdio: 'ignore' })
  onTestFinished(() => void adapter.kill())
  /** What comes back; null when the connection ends without a word. */
  const say = (text: string) =>
    new Promise<string | null>((resolve, reject) => {
      // The first outcome decides, as a promise settles once: data gives the text, a close without
      // data gives null, and a refused connection rejects.
      const socket = connect(port, '127.0.0.1', () => socket.write(text))
      socket.on('error', reject).on('close', () => resolve(null))
      socket.on('data', (data) => resolve(String(data)))
    })
  const body = '{"type":"request","seq":1,"command":"initialize"}'
  // The header counts bytes; `body.length` will do because the body is plain ASCII.
  const message = `Content-Length: ${body.length}\r\n\r\n${body}`
  // The adapter needs a moment until it listens. Until then `say` rejects and `waitFor` tries
  // again, for up to ten seconds.
  await vi.waitFor(async () => expect(await say(`POST / HTTP/1.1\r\n${message}`)).toBeNull(), 10_000)
  // The same message without the HTTP line in front is answered by the same adapter, so hanging up
  // has not ended it.
  expect(await say(message)).toContain('"success":true')
})

/**
 * Awaited at the top level because `skipIf` needs the answer while the tests are being collected.
 */
const hasDebugpy = await pythonModuleAvailable('debugpy')

test.skipIf(!hasDebugpy)('a Python program is debugged as well (debugpy)', async () => {
  const { call, at, asked } = toolWorkspace({
    'p.py': 'def add(a, b):\n    # the sum\n    c = a + b\n    return c\nadd(0, 0)\n',
    'missing.py': 'import nosuchmodule\nx = 1\nx = 2\n',
    'child.py': "import subprocess, sys\nsubprocess.run([sys.executable, '-c', ''])\nx = 1\n",
    // What the debugger needs for itself has the same name.
    'json.py': '',
  })
  // `Python` is written with a capital here, and the output below still says `python`.
  const start = (program: string) =>
    call('debug_start', { kind: 'Python', program, breakpoints: [{ file: program, line: 3 }] })
  expect((await start('p.py')).output).toContain(
    `Debugger attached (python). PAUSED at:\n  ${at('p.py')}:3 in add\n\nLive variables (top scope):\n  a = 0\n  b = 0\n`,
  )
  expect((await call('debug_eval', { expression: 'a + b' })).output).toBe('a + b → 0')
  expect(asked).toHaveLength(1)
  // Opening a file for writing is asked about, unlike `a + b`. This workspace approves, so the
  // file does appear.
  await call('debug_eval', { expression: `open('${at('owned')}', 'w').close()` })
  expect(asked).toHaveLength(2)
  expect(existsSync(at('owned'))).toBe(true)
  expect((await call('debug_step', { action: 'continue' })).output).toMatch(/^The program ran to completion/)

  expect((await start('child.py')).output).toContain(`${at('child.py')}:3 in <module>`)
  await call('debug_stop', {})

  expect(await start('missing.py')).toMatchObject({
    ok: false,
    output: expect.stringContaining("ModuleNotFoundError: No module named 'nosuchmodule'"),
  })
})

// Runs only where debugpy is absent, since only then does the card speak of installing it. With
// `allow: false` the request is refused.
test.skipIf(hasDebugpy)('what else would run than the program stands on the card', async () => {
  const { call, at, asked } = toolWorkspace({ 'p.py': 'x = 1\n' }, { allow: false })
  const breakpoints = [{ file: 'p.py', line: 1.7, condition: ' x > 1 ' }, { file: 'p.py', line: 0 }, 'p.py']
  await call('debug_start', { kind: 'python', program: 'p.py', args: ['a', 1], breakpoints })
  expect(asked[0]?.detail).toBe(
    `python ${at('p.py')} a 1\nInstalls debugpy first: python3 -m pip install debugpy\nEvaluates at p.py:1: x > 1`,
  )
})
