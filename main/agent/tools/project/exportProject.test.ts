import { execFileSync } from 'node:child_process'
import { symlinkSync } from 'node:fs'
import { expect, test } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { filesToExport } from './exportFiles.ts'

/**
 * "build" is there but empty, so it is listed among the scripts and yet not picked as the default.
 */
const MANIFEST = '{"scripts":{"test":"x","pack":"y","build":""}}'

const namesIn = (archive: string) =>
  execFileSync('python3', [
    '-c',
    'import sys, zipfile; print(*zipfile.ZipFile(sys.argv[1]).namelist())',
    archive,
  ])
    .toString()
    .trim()
    .split(' ')
    .sort()

test('a project is built by its own manager, and what came of it is packed', async () => {
  const { call, at, put, asked } = toolWorkspace({
    'web/package.json': MANIFEST,
    'web/yarn.lock': '',
    'web/dist/old.zip': 'x',
  })
  // The build leaves one new file in dist, next to the old archive and the link made below. Only
  // a/index.html may end up in the zip: the archive leaves itself out and links are skipped.
  const calls = standIns({ yarn: 'mkdir -p dist/a; echo hi > dist/a/index.html' })
  symlinkSync(at('web/package.json'), at('web/dist/link'))
  const { ok, output } = await call('export_project', {
    dir: 'web',
    script: 'pack',
    dest: 'web/dist/old.zip',
  })
  expect(output).toMatch(
    /^Export ready: .+\/web\/dist\/old\.zip\nbuild: yarn run pack \(exit 0\) · output dir: .+\/web\/dist\nzip: 1 files, \d+B\nNext: /,
  )
  expect(ok).toBe(true)
  expect(calls('yarn')).toMatchObject([{ args: ['run', 'pack'], cwd: at('web') }])
  expect(namesIn(at('web/dist/old.zip'))).toEqual(['a/index.html'])
  expect(asked).toMatchObject([
    { kind: 'command', detail: `yarn run pack in ${at('web')}` },
    {
      kind: 'write',
      detail: `1 file(s) from ${at('web/dist')} → ${at('web/dist/old.zip')}\nreplaces the existing file`,
    },
  ])
  // Both lock files are now there, and pnpm wins because its entry comes first in MANAGERS.
  put('web/pnpm-lock.yaml', '')
  standIns({ pnpm: 'echo "no such module" >&2; exit 3' })
  expect(await call('export_project', { dir: 'web', script: 'pack' })).toMatchObject({
    ok: false,
    output: expect.stringMatching(/"pnpm run pack" exited 3 — no zip was produced\.\n.*no such module/s),
  })
})

test.each([
  [{}, 'no build script found. Available scripts: test, pack, build. Pass'],
  [{ script: '--version' }, 'cannot be the name of a script'],
  [{ dir: '..' }, 'dir must stay inside the workspace: ..'],
  [{ dir: 'src' }, 'no package.json found at'],
  [{ script: 'test' }, 'no output directory was found (checked: dist, build, out,'],
  [{ script: 'test', out_dir: 'src' }, 'is empty — nothing to zip'],
  [{ script: 'test', out_dir: 'src', dest: '../a.zip' }, 'resolves outside the workspace'],
])('%j: %s', async (args, answer) => {
  const { call, at } = toolWorkspace({ 'package.json': MANIFEST })
  execFileSync('mkdir', [at('src')])
  // This npm succeeds without making anything, so the cases with a valid script get past the build
  // and fail at the output folder or the destination.
  standIns({ npm: 'true' })
  expect(await call('export_project', args)).toMatchObject({
    ok: false,
    output: expect.stringContaining(answer),
  })
})

test('an archive has its limits', async () => {
  const { at } = toolWorkspace({ 'a.txt': '1234', 'b/c.txt': '1234' })
  const stopped = async (limits: object) => (await filesToExport(at('.'), '', limits)).stopped
  // Two files of 4 bytes each meet both limits exactly, which is still allowed; one file or one
  // byte less stops the walk.
  expect(await stopped({ maxFiles: 2, maxBytes: 8 })).toBeNull()
  expect(await stopped({ maxFiles: 1 })).toBe('file cap reached')
  expect(await stopped({ maxBytes: 7 })).toBe('size cap reached')
})
