/*
 * Runs the LSP tools against small fake servers, which are real processes found through PATH, so
 * starting, asking, timing out and ending are tested across a true process border. Each fake
 * writes down its process id and the methods it was sent, and the tests read those files to see
 * how many servers were started and which still live. The workspace helper records what the user
 * was asked and gives the answer that a test has set. Tests of timeouts fake two timer functions
 * and leave the rest real.
 */
import { chmodSync, existsSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { endAllPeers } from '../../rpc/peer.ts'

// The sessions live in the module and outlast a test. Servers left running would count towards the
// limit that the last test measures.
afterEach(endAllPeers)

/**
 * Puts a language server first on the search path that does this with each message. Tells the methods that servers of
 * that name were sent, a list for each that was started.
 */
function fakeServer(command: string, answer: string) {
  // Belongs to this fake alone: the file "pids" gets a line for each process, and a file named
  // after each process id gets the methods it was sent.
  const log = tempFolder()
  // `replace` with a string changes the first match only. LOG stands before ANSWER in the script,
  // so an answer that happens to contain LOG stays as it is. `JSON.stringify` makes the path a
  // quoted literal.
  putOnPath(command, SERVER.replace('ANSWER', answer).replace('LOG', JSON.stringify(log)))
  const started = () => (existsSync(join(log, 'pids')) ? lines(join(log, 'pids')).map(Number) : [])
  return {
    started,
    // In the order of starting. A process that was sent nothing yet gives an empty list.
    heard: () => started().map((pid) => lines(join(log, String(pid)))),
    alive: () => started().filter(isAlive),
  }
}

/**
 * The new folder goes in front, so a later fake of the same name wins over an earlier one and over
 * a real program. The old PATH must stay behind it, or `env` in the first line of the script would
 * not find node.
 */
function putOnPath(name: string, script: string) {
  const folder = tempFolder()
  writeFileSync(join(folder, name), script)
  chmodSync(join(folder, name), 0o755)
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
}

const lines = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8').trim().split('\n') : [])

function isAlive(pid: number): boolean {
  try {
    // Signal 0 sends nothing and just looks whether the process exists; it throws when there is
    // none.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/**
 * Reads messages framed as in LSP, which may arrive in pieces: an incomplete one waits in `text`
 * for the next piece. With "Content-Length: 20" at the start, the head has 22 characters, `end` is
 * 42 and the body is 22 to 42. Lengths are counted in characters where the protocol counts bytes,
 * so messages must be plain ASCII. The method is logged before ANSWER runs, so a message that gets
 * no reply is seen too. When its input closes, the process exits.
 */
const SERVER = `#!/usr/bin/env node
const { appendFileSync } = require('node:fs')
const log = LOG
appendFileSync(log + '/pids', process.pid + '\\n')
const write = (text) => process.stdout.write('Content-Length: ' + text.length + '\\r\\n\\r\\n' + text)
const reply = (id, result) => write(JSON.stringify({ id, result }))
let text = ''
process.stdin.on('data', (piece) => {
  text += piece
  for (let head; (head = /Content-Length: (\\d+)\\r\\n\\r\\n/.exec(text)); ) {
    const end = head.index + head[0].length + Number(head[1])
    if (text.length < end) return
    const { id, method, params } = JSON.parse(text.slice(end - head[1], end))
    text = text.slice(end)
    appendFileSync(log + '/' + process.pid, method + '\\n')
    ANSWER
  }
})
process.stdin.on('end', () => process.exit())
`
/**
 * Ends without a semicolon so that a test can go on with "; else if (id) …". Asking for `id`
 * leaves out notifications, which expect no reply.
 */
const INITIALIZE = "if (method === 'initialize') reply(id, { capabilities: {} })"
const HOVER = { path: 'a.py', line: 1, character: 1 }

test('without a server there is a reason, and an answer from the symbols where they have one', async () => {
  const { call, asked } = toolWorkspace({ 'a.yaml': 'name: x\n', 'a.py': 'def f(): pass\n' })
  // Replaces PATH instead of extending it, so a pyright that is installed on the machine can't
  // change the result.
  vi.stubEnv('PATH', tempFolder())
  const place = { path: 'a.yaml', line: 1, character: 1 }
  const definition = await call('lsp_definition', place)
  expect(definition.ok).toBe(true)
  expect(definition.output.split('\n')).toEqual([
    expect.stringMatching(
      /^lsp_definition: no real language server is configured for \.yaml\. Honest fallback: /,
    ),
    'HEURISTIC FALLBACK (find_refs / symbol_outline / repo_map / search_files; NOT LSP): definition of "name" (heuristic symbol_outline — line is real, column is NOT LSP-precise):',
    '  a.yaml : 1  const',
  ])
  const rename = await call('lsp_rename', { ...place, new_name: 'y' })
  expect(rename).toMatchObject({
    ok: false,
    output: expect.stringContaining('\nRefusing to guess rename edits'),
  })
  const hover = await call('lsp_hover', HOVER)
  expect(hover.ok).toBe(false)
  expect(hover.output).toMatch(
    /^lsp_hover: server not installed: pyright-langserver \(binary not found on PATH\)\. Install it: npm i -g pyright {2}\(or: pip install pyright\)\. Note: .*\nFix: install the matching language server/,
  )
  // A program that is not found fails before any question to the user, so there is no offer to
  // install it here.
  expect(asked).toEqual([])
})

test.each([
  [{ path: 'a.py', line: 0, character: 1 }, 'Missing required parameters: line, character (1-based).'],
  [{ path: '../b.py', line: 1, character: 1 }, 'lsp_hover: path is outside the workspace: ../b.py.'],
  [{ path: 'out.py', line: 1, character: 1 }, 'lsp_hover: path is outside the workspace: out.py.'],
  [{ path: 'no.py', line: 1, character: 1 }, 'lsp_hover: ENOENT'],
])('%j is refused, and nothing starts', async (args, reason) => {
  const server = fakeServer('pyright-langserver', INITIALIZE)
  const { call, at } = toolWorkspace({ 'a.py': '' })
  const outside = join(tempFolder(), 'b.py')
  writeFileSync(outside, '')
  // The path of out.py lies inside the workspace but its target does not, so it passes the check
  // of the path as written and is caught once links are resolved.
  symlinkSync(outside, at('out.py'))
  const { ok, output } = await call('lsp_hover', args)
  expect([ok, output.startsWith(reason)]).toEqual([false, true])
  expect(server.started()).toEqual([])
})

test('a server that may run code of the project is started when the user agrees, and asked for once', async () => {
  const server = fakeServer(
    'rust-analyzer',
    `${INITIALIZE}; else if (id) reply(id, { contents: process.env.OPENAI_API_KEY ?? 'no key' })`,
  )
  // The server answers with what it sees of this variable; "no key" at the end shows that it was
  // not handed down.
  vi.stubEnv('OPENAI_API_KEY', 'sk-of-the-user')
  const place = { path: 'src/a.rs', line: 1, character: 4 }
  const files = { 'Cargo.toml': '', 'src/a.rs': 'fn a() {}\n' }

  const refused = toolWorkspace(files, { allow: false })
  const answer = await refused.call('lsp_definition', place)
  expect(answer.output).toContain(
    'was not started: it may run code of this project, and that was not allowed.',
  )
  expect(answer.output).toContain('  src/a.rs : 1  function')
  // The refusal was given to `lsp_definition` and holds for `lsp_hover` in the same conversation,
  // so there is one card and not two.
  expect((await refused.call('lsp_hover', place)).ok).toBe(false)
  expect(refused.asked).toMatchObject([{ kind: 'command', title: 'Start language server: rust' }])

  const reading = toolWorkspace(files, { denyHint: 'plan' })
  expect((await reading.call('lsp_hover', place)).ok).toBe(false)
  // With a `denyHint` the start is refused without a question.
  expect(reading.asked).toEqual([])
  expect(server.started()).toEqual([])

  const allowed = toolWorkspace(files)
  // Both calls arrive before a server runs. They must share one pending question and one pending
  // start, or there would be two cards or two processes.
  const both = await Promise.all([allowed.call('lsp_hover', place), allowed.call('lsp_hover', place)])
  expect(both).toEqual([1, 2].map(() => ({ ok: true, output: 'no key' })))
  expect([allowed.asked.length, server.started().length]).toEqual([1, 1])
})

test('a server that does not start is offered for installing, until that was tried', async () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  // With an empty answer the server hears `initialize` and stays silent, which leads to the
  // timeout.
  const server = fakeServer('pyright-langserver', '')
  const refused = toolWorkspace({ 'a.py': '' }, { allow: false, fullAccess: true })
  // Just these two are faked, so that the process can start and write its log in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const failing = refused.call('lsp_hover', HOVER)
  // The clock may move only when the request is out; before that, its timeout might not be set
  // yet.
  await vi.waitFor(() => expect(server.heard()).toEqual([['initialize']]), 5000)
  await vi.advanceTimersByTimeAsync(15_000)
  expect((await failing).output).toContain('exited before it could answer (LSP initialize timed out)')
  vi.useRealTimers()
  const card = {
    title: 'Install language server: python',
    detail: expect.stringMatching(
      /^npm install -g --no-fund --no-audit pyright\nReason: LSP initialize timed out\nThis /,
    ),
    force: true,
  }
  expect(refused.asked).toMatchObject([card])

  // Here it tells why, and installing it does not help either.
  fakeServer('pyright-langserver', "process.stderr.write('no such toolchain\\n', () => process.exit(1))")
  // Stands in for the installer, whose command begins with npm. Exit code 3 has to turn up in the
  // event below.
  putOnPath('npm', '#!/bin/sh\nexit 3')
  const allowed = toolWorkspace({ 'a.py': '' })
  // The second round fails the same way but brings no second card and no second event: installing
  // is tried once.
  for (const _ of [1, 2])
    expect((await allowed.call('lsp_hover', HOVER)).output).toContain('(language server exited)')
  expect(allowed.asked).toMatchObject([
    { detail: expect.stringContaining('\nReason: language server exited — no such toolchain\n') },
  ])
  expect(allowed.events).toMatchObject([
    { text: expect.stringMatching(/^LSP auto-install failed \(exit 3\)/) },
  ])
})

test('a server that hangs is ended, and the next question starts another', async () => {
  const server = fakeServer('pyright-langserver', INITIALIZE)
  const { call } = toolWorkspace({ 'a.py': 'x = 1\n' })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Counts processes that were asked, not questions. Two therefore means that a second server was
  // started.
  const asked = () => server.heard().filter((methods) => methods.includes('textDocument/hover')).length
  const first = call('lsp_hover', HOVER)
  await vi.waitFor(() => expect(asked()).toBe(1), 5000)
  await vi.advanceTimersByTimeAsync(30_000)
  expect((await first).output).toMatch(/^lsp_hover: LSP textDocument\/hover timed out\n/)

  const second = call('lsp_hover', HOVER)
  await vi.waitFor(() => expect(asked()).toBe(2), 5000)
  expect(server.alive()).toHaveLength(1)
  // The question is still open when the server dies. No time is advanced after this, so the exit
  // itself has to end the wait.
  for (const pid of server.alive()) process.kill(pid, 'SIGKILL')
  expect((await second).output).toMatch(/^lsp_hover: language server exited\n/)
})

test('what a server complains of can be read, and does nothing to a terminal', async () => {
  // Character 27 is Escape, and with "[2J" it clears a terminal. The output must show it as the
  // visible sign ␛.
  const complaint =
    "write(JSON.stringify({ id, error: { message: 'no ' + String.fromCharCode(27) + '[2J' } }))"
  fakeServer('pyright-langserver', `${INITIALIZE}; else if (id) ${complaint}`)
  const { call } = toolWorkspace({ 'a.py': 'x = 1\n' })
  expect((await call('lsp_hover', HOVER)).output).toContain('LSP: no ␛[2J')
})

test('an answer that is too long ends the server', async () => {
  // Announces 70,000,000 bytes and sends none of them, so the client has to give up on the header
  // alone.
  const flood = `${INITIALIZE}; else if (id) process.stdout.write('Content-Length: 70000000\\r\\n\\r\\n')`
  const server = fakeServer('pyright-langserver', flood)
  const { call } = toolWorkspace({ 'a.py': 'x = 1\n' })
  expect((await call('lsp_hover', HOVER)).output).toContain('too long')
  await vi.waitFor(() => expect(server.alive()).toEqual([]))
})

test('of five servers the one that nobody has asked for longest goes', async () => {
  const server = fakeServer('pyright-langserver', `${INITIALIZE}; else if (id) reply(id, { contents: 'x' })`)
  const projects = [1, 2, 3, 4, 5, 6]
  const files = projects.flatMap((project) => [`${project}/setup.py`, `${project}/a.py`])
  const { call } = toolWorkspace(Object.fromEntries(files.map((file) => [file, 'x = 1\n'])))
  // One after the other, so that the first project is the one used longest ago. Each folder has
  // its own setup.py and thus its own root and server. The limit of 4 is checked before a new
  // server is added: the fifth call finds 4 and ends none, the sixth finds 5 and ends the first,
  // which leaves five.
  for (const project of projects) await call('lsp_hover', { ...HOVER, path: `${project}/a.py` })
  expect(server.started()).toHaveLength(6)
  await vi.waitFor(() => expect(server.alive()).toEqual(server.started().slice(1)))
})
