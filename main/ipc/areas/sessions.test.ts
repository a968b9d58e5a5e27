/*
 * Checks that opening a conversation lets the page read its worktree, at the place git knows and
 * not the one the record claims.
 */
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { gitRepo } from '../../../test/support/gitRepo.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { isInsideAnyRoot } from '../../services/files/roots.ts'
import { save } from '../../services/sessions/store.ts'
import { sessions } from './sessions.ts'

test('with a conversation that works in a worktree, the page may read what is there', async () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  const { root, git } = gitRepo({ 'a.txt': '' })
  // The worktree lies beside the repository, outside its folder, so the time keeps its name from
  // clashing with earlier runs.
  const name = `fix-${Date.now()}`
  const path = join(dirname(root), `vavedi-${name}`)
  git('worktree', 'add', '-q', path)
  // The path is wrong on purpose: only the name may be used to find the worktree.
  const worktree = { name, path: '/etc', branch: name }
  await save({ id: 's', workspace: root, worktree, messages: [] })
  try {
    expect(isInsideAnyRoot(path)).toBe(false)
    expect(await sessions.loadSession?.('s')).toMatchObject({ worktree })
    expect([isInsideAnyRoot(path), isInsideAnyRoot('/etc')]).toEqual([true, false])
  } finally {
    // Runs after a failed expectation too, so that no worktree is left behind.
    git('worktree', 'remove', '--force', path)
  }
})
