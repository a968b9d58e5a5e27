import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentEvent } from '../../../../shared/run/events.ts'
import { gitRepo } from '../../../../test/support/gitRepo.ts'
import { startModelServer, turn } from '../../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { runAgent } from '../run/runAgent.ts'
import { type HookConfig, loadHooks } from './config.ts'
import { endHooksDone } from './lifecycle.ts'
import { runPostToolHooks, runPreToolHooks } from './run.ts'

let home: string
beforeEach(() => {
  home = tempFolder()
  vi.stubEnv('VAROVA_HOME', home)
})

const file = (config: object) => JSON.stringify(config)
const FROM_FOLDER = { '.varova/hooks.json': file({ Stop: [{ command: 'theirs' }] }) }
const commands = async (workspace: string) =>
  (await loadHooks(workspace, async () => true)).Stop?.map(({ command }) => command) ?? []

test("a folder's hooks wait for a marker that the user has made, and stand before the user's own", async () => {
  writeFileSync(join(home, 'hooks.json'), file({ Stop: [{ command: 'mine' }] }))
  const repo = gitRepo({ ...FROM_FOLDER, 'app/.varova/hooks.json': FROM_FOLDER['.varova/hooks.json'] })
  expect(await commands(repo.root)).toEqual(['mine'])
  repo.put({ '.varova/hooks-trusted': '', 'app/.varova/hooks-trusted': '' })
  expect(await commands(repo.root)).toEqual(['theirs', 'mine'])
  expect(await commands(join(repo.root, 'app'))).toEqual(['theirs', 'mine'])

  // On disks that don't mind the case, this is the marker too.
  repo.git('add', '.')
  repo.git('mv', 'app/.varova/hooks-trusted', 'app/.varova/Hooks-Trusted')
  repo.put({ 'app/.varova/hooks-trusted': '' })
  expect(await commands(repo.root)).toEqual(['mine'])
  expect(await commands(join(repo.root, 'app'))).toEqual(['mine'])
  repo.git('rm', '-qf', '.varova/hooks-trusted')
  expect(await commands(repo.root)).toEqual(['mine'])
  repo.put({ '.varova/hooks-trusted': '' })
  expect(await commands(repo.root)).toEqual(['theirs', 'mine'])
})

test('what a clone can bring never passes for the marker', async () => {
  const repo = gitRepo({ ...FROM_FOLDER, 'fetched/hooks-trusted': '' })
  repo.git('rm', '-q', '--cached', 'fetched/hooks-trusted')
  symlinkSync('../fetched/hooks-trusted', join(repo.root, '.varova/hooks-trusted'))
  expect(await commands(repo.root)).toEqual([])

  // Files that make git take the folder for a repository of its own.
  rmSync(join(repo.root, '.varova/hooks-trusted'))
  for (const folder of ['objects', 'refs']) mkdirSync(join(repo.root, '.varova', folder))
  repo.put({ '.varova/HEAD': 'ref: refs/heads/main\n', '.varova/hooks-trusted': '' })
  repo.git('add', '.')
  expect(await commands(repo.root)).toEqual([])
})

test('an archive that brings the marker too has to ask, and so does every change of the hooks', async () => {
  const { root, put } = gitRepo(FROM_FOLDER)
  put({ '.varova/hooks-trusted': '' })
  const asked: (readonly string[])[] = []
  const stopHooks = async (answer: boolean | null) => {
    const hooks = await loadHooks(root, async (commands) => {
      asked.push(commands)
      return answer
    })
    return hooks.Stop?.length
  }
  // Nobody was there, then somebody agrees, and is not asked again.
  expect([await stopHooks(null), await stopHooks(true), await stopHooks(false)]).toEqual([0, 1, 1])
  put({ '.varova/hooks.json': file({ Stop: [{ command: 'others' }] }) })
  expect([await stopHooks(false), await stopHooks(true)]).toEqual([0, 0])
  expect(asked).toEqual([['Stop: theirs'], ['Stop: theirs'], ['Stop: others']])
})

test('only rules that make sense are taken from a file', async () => {
  const config = {
    PreToolUse: [
      { command: 'a', matcher: '^write', timeoutMs: 120_000, more: 1 },
      { command: 'b', matcher: ' ', timeoutMs: 0 },
      { command: ' ' },
      'c',
    ],
    Stop: 'd',
    Other: [{ command: 'e' }],
  }
  writeFileSync(join(home, 'hooks.json'), file(config))
  expect(await loadHooks(tempFolder(), async () => true)).toMatchObject({
    PreToolUse: [{ command: 'a', matcher: '^write', timeoutMs: 60_000 }, { command: 'b' }],
    Stop: [],
  })
  for (const broken of ['[1]', '{', `{"Stop":[{"command":"${'x'.repeat(300_000)}"}]}`]) {
    writeFileSync(join(home, 'hooks.json'), broken)
    expect(await commands(tempFolder())).toEqual([])
  }
})

const hooked = (hooks: HookConfig) => testRun({ hooks, workspace: tempFolder() }).run
const CALL = { name: 'write_file', parsed: { path: 'a.txt' } }

test.skipIf(process.platform === 'win32').each<[string, HookConfig['PreToolUse'], object]>([
  ['lets a call run', [], { blocked: false, context: '' }],
  [
    'tells the model what it prints',
    [
      { command: 'cat' },
      { command: 'echo "$PLIMO_HOOK $PLIMO_TOOL"', matcher: 'WRITE' },
      { command: 'echo other', matcher: '^edit' },
      { command: 'echo never', matcher: '(' },
      { command: 'echo broken >&2; exit 3' },
    ],
    {
      blocked: false,
      context: expect.stringMatching(
        /^\{"hook":"PreToolUse","tool":"write_file","args":\{"path":"a\.txt"\},.*\}\nPreToolUse write_file\n\[hook exit 3\] broken$/,
      ),
    },
  ],
  [
    'forbids it with exit code 2',
    [{ command: 'echo noted' }, { command: 'echo "not here" >&2; exit 2' }, { command: 'echo late' }],
    { blocked: true, reason: 'not here' },
  ],
  [
    'forbids it without a word',
    [{ command: 'exit 2' }],
    { blocked: true, reason: 'Blocked by hook: exit 2' },
  ],
  [
    'takes too long',
    [{ command: 'sleep 60', timeoutMs: 1 }],
    { blocked: false, context: '[hook exit 124] hook timed out' },
  ],
])('a hook before a tool %s', async (_, PreToolUse = [], permission) => {
  expect(await runPreToolHooks(hooked({ PreToolUse }), CALL)).toEqual(permission)
})

test.skipIf(process.platform === 'win32')('a long note is cut, and no code forbids afterwards', async () => {
  const run = hooked({ PostToolUse: [{ command: 'printf %5000d 0 | tr " " x' }, { command: 'exit 2' }] })
  const note = await runPostToolHooks(run, CALL, { ok: true, output: 'written' })
  expect(note).toBe(`${'x'.repeat(4000)}\n… [hook output truncated]\n[hook exit 2]`)
})

test.skipIf(process.platform === 'win32')(
  'hooks accompany a run from its first step to its last',
  async () => {
    const log = 'cat >> "$PLIMO_WORKSPACE/ended"'
    const config = {
      SessionStart: [{ command: 'echo hello' }],
      PreToolUse: [{ command: 'echo "ask first" >&2; exit 2', matcher: 'write' }, { command: 'echo go' }],
      PostToolUse: [{ command: 'echo seen' }],
      Stop: [{ command: log }],
    }
    writeFileSync(join(home, 'hooks.json'), file(config))
    const workspace = tempFolder()
    writeFileSync(join(workspace, 'a.txt'), 'one')
    const calls = [
      { name: 'write_file', args: { path: 'b.txt', content: 'two' } },
      { name: 'read_file', args: { path: 'a.txt' } },
    ]
    const events: AgentEvent[] = []
    const hello = { type: 'sys_notice', kind: 'hook:session-start', text: 'hello' }
    const server = await startModelServer([
      { calls },
      // Nobody waits for the first hook, and it could come too late.
      async () => {
        await vi.waitFor(() => expect(events).toContainEqual(hello))
        return turn.text('Done.')
      },
    ])
    await runAgent(
      {
        task: 'chat',
        sessionId: workspace,
        messages: [{ id: '1', role: 'user', content: 'Do it.', timestamp: 1 }],
        model: { provider: 'custom', model: 'scripted-model' },
        baseUrl: server.url,
        mode: 'fullAccess',
        workspace,
      },
      {
        send: (event) => events.push(event),
        getDecision: async (requestId) => ({ requestId, action: 'allow' }),
        isAborted: () => false,
        onFetchSignal: () => {},
      },
    )
    await server.close()
    await endHooksDone()
    expect(events).toContainEqual(hello)
    const outputs = events.flatMap((event) => (event.type === 'tool_result' ? [event.output] : []))
    expect(outputs).toEqual([
      'Blocked by PreToolUse hook: ask first\n[PostToolUse hook] seen',
      expect.stringMatching(/one.*\n\[PreToolUse hook\] go\n\[PostToolUse hook\] seen$/s),
    ])
    expect(existsSync(join(workspace, 'b.txt'))).toBe(false)
    expect(JSON.parse(readFileSync(join(workspace, 'ended'), 'utf8'))).toMatchObject({
      hook: 'Stop',
      outcome: 'end_turn',
    })
  },
)
