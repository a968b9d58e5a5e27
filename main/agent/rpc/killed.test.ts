/*
 * Runs a script in a Node process of its own, which starts a peer and a background command, prints
 * their process ids and kills itself with SIGKILL. No exit handler can run after that signal, so
 * the test then waits for both process groups to vanish.
 */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'

/** Starts a program of either kind, prints the process groups that they lead, and is killed. */
const SCRIPT = `
  import { runnerImport } from 'vite'
  const main = process.argv[1]
  const load = async (file) => (await runnerImport(main + file, { configFile: false, logLevel: 'error' })).module
  const { startPeer } = await load('/agent/rpc/peer.ts')
  const { start, list } = await load('/services/processes/background.ts')
  const { child } = startPeer('/bin/sh', ['-c', 'sleep 1000 & wait'], { cwd: '/' })
  await start('sleep 1000 & sleep 1000', process.env.VAVEDI_TEST_USERDATA)
  console.log([child.pid, ...list().map(({ pid }) => pid)].join())
  process.kill(process.pid, 'SIGKILL')`

test.skipIf(process.platform === 'win32')('nothing that we have started outlives a kill', async () => {
  const env = { ...process.env, VAVEDI_TEST_USERDATA: tempFolder() }
  const main = join(import.meta.dirname, '../..')
  const args = ['--input-type=module', '--eval', SCRIPT, main]
  const { stdout, signal } = spawnSync(process.execPath, args, { encoding: 'utf8', env })
  const groups = stdout.trim().split(',').map(Number)
  // The signal shows that the script came to its last line. An id of 1 would turn the check below
  // into -1, which means far more than one group.
  expect([signal, groups.length, groups.every((group) => group > 1)]).toEqual(['SIGKILL', 2, true])
  // A negative id stands for a group, and signal 0 only asks whether it exists. ESRCH means that
  // nobody is left in it, which may take a moment.
  for (const group of groups)
    await vi.waitFor(() => expect(() => process.kill(-group, 0)).toThrow('ESRCH'), 10_000)
})
