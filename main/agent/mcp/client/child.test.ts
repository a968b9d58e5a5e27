/*
 * Checks where a server process would start, with which program and arguments, and what `npx`
 * needs beforehand. The open folder is state of the module under test, read anew at each
 * resolution, so the cases set it and it is cleared after each one. The last case runs the real
 * `npm`.
 */
import { execSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { prepareRunner, resolveServerCwd, resolveSpawnTarget, setMcpWorkspace } from './child.ts'

const WORKSPACE = '$' + '{workspace}'
const server = { id: 'x', name: 'X' }
afterEach(() => setMcpWorkspace(''))

test('a server works in the open folder, and never in the one that we were started in', () => {
  const folder = tempFolder()
  expect(resolveServerCwd(server)).toBe(homedir())
  // With no folder open and no recent one in the settings, relative paths start from the home
  // folder.
  expect(resolveServerCwd({ ...server, cwd: 'sub' })).toBe(join(homedir(), 'sub'))
  setMcpWorkspace(` ${folder} `)
  expect(resolveServerCwd({ ...server, cwd: `${WORKSPACE}/sub` })).toBe(join(folder, 'sub'))
  expect(resolveServerCwd({ ...server, cwd: 'sub' })).toBe(join(folder, 'sub'))
  // An absolute path overrides the open folder.
  expect(resolveServerCwd({ ...server, cwd: tmpdir() })).toBe(tmpdir())
  expect(resolveSpawnTarget({ ...server, command: ' run ', args: [`--in=${WORKSPACE}`] })).toEqual({
    program: 'run',
    args: [`--in=${folder}`],
  })
  // The folder is looked up on disk at each use: while missing it gives way to home, and once
  // created it counts without being set again.
  setMcpWorkspace(join(folder, 'gone'))
  expect(resolveServerCwd({ ...server, cwd: WORKSPACE })).toBe(homedir())
  mkdirSync(join(folder, 'gone'))
  expect(resolveServerCwd({ ...server, cwd: WORKSPACE })).toBe(join(folder, 'gone'))
})

test.each(['npx', '/usr/bin/npx', 'C:\\node\\NPX.CMD'])(
  '"%s" takes its packages from a folder of ours',
  (command) => {
    const { args } = resolveSpawnTarget({ ...server, command, args: ['-y', 'some-server'] })
    // The prefix stands before the server's own arguments, so that `npx` takes it as its own
    // option.
    expect(args).toEqual(['--prefix', expect.stringMatching(/mcp-runner$/), '-y', 'some-server'])
  },
)

test('packages come by the settings of the whole machine', async () => {
  const settings = execSync('npm config get globalconfig', { encoding: 'utf8' })
  const target = resolveSpawnTarget({ ...server, command: 'npx' })
  expect(await prepareRunner(target)).toEqual({ npm_config_globalconfig: settings.trim() })
})
