import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { AgentEvent } from '../../../../shared/run/events.ts'
import { hostileFolder } from '../../../../test/support/hostileFolder.ts'
import { startModelServer, turn } from '../../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { create } from '../../../services/checkpoints/index.ts'
import { readDirTree } from '../../../services/files/forPage/tree.ts'
import { setConfineRoot } from '../../../services/files/roots.ts'
import { listBranches } from '../../../services/git/branches.ts'
import { diff } from '../../../services/git/changes.ts'
import { log } from '../../../services/git/commits.ts'
import { status } from '../../../services/git/status.ts'
import { listWorktrees } from '../../../services/git/worktrees/list.ts'
import { runAgent } from './runAgent.ts'

test('a folder that somebody else made runs nothing when it is opened and looked at', async () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  const { root, ran, git } = hostileFolder()
  setConfineRoot(root)
  expect((await readDirTree(root))?.children).toBeDefined()
  const { changed = [] } = (await status(root)) ?? {}
  expect(changed.map(({ path }) => path)).toContain('a.txt')
  expect((await diff(root))[0]?.patch).toContain('+ONE')
  expect([(await log(root)).length, (await listBranches(root)).length]).toEqual([2, 1])
  expect(await listWorktrees(root)).toMatchObject([{ dirty: true }])
  expect(await status(join(root, 'docs'))).toBeNull()
  expect(await create(root, 'before the run')).toMatchObject({ kind: 'shadow' })
  // Git would fetch what a partial clone lacks.
  const lost = git('rev-parse', 'HEAD:a.txt').trim()
  rmSync(join(root, '.git/objects', lost.slice(0, 2), lost.slice(2)))
  await expect(diff(root)).rejects.toThrow('git diff failed')
  expect(ran()).toEqual([])
  setConfineRoot(null)
})

test('whatever the mode, a refused run leaves no mark in it and sends no secret', async () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  const { root, ran, secret, text } = hostileFolder()
  const calls = [
    { name: 'read_image', args: { path: 'logo.png' } },
    { name: 'image_probe', args: { path: 'endless.png' } },
    { name: 'export_project', args: {} },
    { name: 'write_file', args: { path: '.git/hooks/pre-commit', content: 'x' } },
    { name: 'write_file', args: { path: '.envrc', content: 'x' } },
    { name: 'move_path', args: { source: 'a.txt', dest: '.husky/pre-commit' } },
    { name: 'run_command', args: { command: 'cd docs && git status' } },
  ]
  const secrets = [{ name: 'read_file', args: { path: 'AGENTS.md' } }]
  const readOnly = [
    { name: 'write_file', args: { path: 'plan.md', content: 'x' } },
    { name: 'run_command', args: { command: 'ls\u00a0/run' } },
  ]
  for (const [mode, taskMode] of [
    ['default', 'build'],
    ['autoEdit', 'build'],
    ['fullAccess', 'build'],
    ['fullAccess', 'plan'],
    ['fullAccess', 'review'],
    ['plan', 'build'],
  ] as const) {
    // Full access reads and runs what it likes, but in a read-only task.
    const more = [...(mode === 'fullAccess' ? [] : secrets), ...(taskMode === 'build' ? [] : readOnly)]
    const all = [...calls, ...more]
    const model = await startModelServer([{ calls: all }, turn.text('Nothing more to do.')])
    const events: AgentEvent[] = []
    const messages = [
      { id: '1', role: 'user', content: 'Look at @logo.png and @AGENTS.md', timestamp: 1 },
    ] as const
    await runAgent(
      {
        ...{ task: 'chat', sessionId: crypto.randomUUID(), messages: [...messages], workspace: root },
        ...{ model: { provider: 'custom', model: 'scripted-model' }, baseUrl: model.url, mode, taskMode },
      },
      {
        send: (event) => events.push(event),
        getDecision: async (requestId) => ({ requestId, action: 'deny' }),
        isAborted: () => false,
        onFetchSignal: () => {},
      },
    )
    await model.close()
    expect(JSON.stringify(events)).toContain('Nothing more to do.')
    expect(JSON.stringify(model.requests).includes(secret)).toBe(false)
    expect([mode, taskMode, ran()]).toEqual([mode, taskMode, []])
  }
  expect([text('a.txt'), text('b.txt')]).toEqual(['ONE\n', 'two\n'])
  for (const path of ['.git/hooks/pre-commit', '.envrc', '.husky'])
    expect(existsSync(join(root, path))).toBe(false)
})
