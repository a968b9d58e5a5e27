/*
 * Packs and unpacks real ZIP files through the archive tools, with zipinfo, zip and python3 as
 * independent helpers to make and inspect them. The tests check the answer, the requests in
 * `asked` and the folder listings, because a refused or failed call must leave no half-made
 * archive or folder behind. Several archives are hostile in shape: entries that climb out of their
 * folder, links that lead away and names that read as options or patterns.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readlinkSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { createRunGates } from '../../gates/runGates.ts'
import { leavesFolder } from './archive.ts'

const entriesOf = (archive: string) =>
  execFileSync('zipinfo', ['-1', archive], { encoding: 'utf8' }).trim().split('\n').sort()

/** Entries of any name, which no packer would write. */
function archiveOf(path: string, entries: Record<string, string>) {
  // The path and the entries are passed as arguments rather than put into the script, so no name
  // has to be escaped for Python.
  const script =
    'import json, sys, zipfile\nwith zipfile.ZipFile(sys.argv[1], "w") as z:\n for n, t in json.loads(sys.argv[2]).items(): z.writestr(n, t)'
  execFileSync('python3', ['-c', script, path, JSON.stringify(entries)])
}

test('an archive holds paths from the workspace on, and nothing of the one it replaces', async () => {
  const { call, asked, at } = toolWorkspace({
    'src/a.txt': 'a',
    'src/-x': 'x',
    '-dash': 'd',
    'src/out.zip': 'old',
  })
  // The link must be stored as a link. Followed, it would bring the content of /etc into the
  // archive.
  symlinkSync('/etc', at('src/link'))
  const args = { paths: ['src', '-dash'], dest: 'src/out.zip' }
  expect(await call('archive_create', args)).toMatchObject({
    ok: true,
    output: expect.stringMatching(/^Created .*src\/out\.zip \(\d+ bytes, 2 path\(s\)\)\.$/),
  })
  // The archive lies in a folder that it packs, yet neither its old self nor the file in the
  // making is among the entries. `-dash` is packed as a file, not read as an option.
  expect(entriesOf(at('src/out.zip'))).toEqual(['-dash', 'src/', 'src/-x', 'src/a.txt', 'src/link'])
  // Nothing temporary stays beside the finished archive.
  expect(readdirSync(at('src')).sort()).toEqual(['-x', 'a.txt', 'link', 'out.zip'])
  expect(asked).toMatchObject([
    { title: 'Create archive', force: false, payload: { path: at('src/out.zip') } },
  ])
})

// Each case fails at a different check: the ending of dest, a source that is not there, a list
// that is empty once blank paths are dropped, and a destination outside the workspace.
test.each([
  [{ paths: ['a'], dest: 'out.tar' }, 'dest must end with .zip'],
  [{ paths: ['a', 'b'], dest: 'out.zip' }, 'Source not found: '],
  [{ paths: [''], dest: 'out.zip' }, 'Missing required parameter: paths'],
  [{ paths: ['a'], dest: '../out.zip' }, 'PathEscapesWorkspace: '],
])('nobody is asked to pack %j', async (args, start) => {
  const { call, asked } = toolWorkspace({ a: '' })
  const { ok, output } = await call('archive_create', args)
  expect([ok, output.slice(0, start.length), asked]).toEqual([false, start, []])
})

test('what is unpacked takes the place of what was there, and is noted', async () => {
  const { call, ctx, at, text, put } = toolWorkspace({ 'lib/a.txt': 'old', 'lib/mine.txt': 'mine' })
  const gates = createRunGates(ctx.sessionId)
  archiveOf(at('new[1].zip'), { 'a.txt': 'new', 'sub/b.txt': 'b', 'empty/': '' })
  // As a pattern, `new[1].zip` fits the name new1.zip, so a careless call would open this file
  // instead.
  put('new1.zip', 'another one, should the name be taken for a pattern')
  const { ok, output } = await call('archive_extract', { archive: 'new[1].zip', destDir: 'lib' })
  expect([ok, output]).toEqual([true, `Extracted ${at('new[1].zip')} → ${at('lib')}`])
  // Unpacking merges: a.txt is replaced, while mine.txt, which the archive does not know, stays.
  expect(['lib/a.txt', 'lib/sub/b.txt', 'lib/mine.txt'].map(text)).toEqual(['new', 'b', 'mine'])
  expect(readdirSync(at('lib')).sort()).toEqual(['a.txt', 'empty', 'mine.txt', 'sub'])
  // Files are noted, folders are not: `sub` and `empty` are missing here.
  expect([...gates.beforeHashes.keys()].sort()).toEqual([at('lib/a.txt'), at('lib/sub/b.txt')])
})

test('an archive that would write elsewhere is refused, and no folder is made', async () => {
  const { call, at } = toolWorkspace()
  // The harmless entry stands first, and still it is not unpacked, since the names are looked
  // through before anything is written.
  archiveOf(at('a.zip'), { 'fine.txt': '', '../evil.txt': '' })
  expect(await call('archive_extract', { archive: 'a.zip', destDir: 'out' })).toEqual({
    ok: false,
    output:
      'Blocked (zip-slip): archive entry "../evil.txt" would extract outside the destination directory.',
  })
  expect(readdirSync(at('.'))).toEqual(['a.zip'])
})

// Both kinds of slash and drive letters count on every system. In the last case the dots are part
// of longer names, and no part of the path is exactly `..`.
test.each([
  ['a/../../x', true],
  ['a\\..\\x', true],
  ['/etc/x', true],
  ['c:\\x', true],
  ['a..b/..c', false],
])('entry %s leaves its folder: %s', (entry, leaves) => {
  expect(leavesFolder(entry)).toBe(leaves)
})

test('links stay inside what was unpacked, and none in the workspace leads a file elsewhere', async () => {
  const { call, at } = toolWorkspace()
  const made = tempFolder()
  const zip = (target: string, name: string) => {
    const folder = join(made, name)
    mkdirSync(join(folder, 'd'), { recursive: true })
    writeFileSync(join(folder, 'd/f'), '')
    symlinkSync(target, join(folder, 'link'))
    execFileSync('zip', ['-qry', at(`${name}.zip`), '.'], { cwd: folder })
  }
  zip('d/f', 'good')
  expect(await call('archive_extract', { archive: 'good.zip', destDir: 'good' })).toMatchObject({ ok: true })
  expect(readlinkSync(at('good/link'))).toBe('d/f')

  // The target does not exist, so the link has to be judged by where it points and not by what is
  // found there.
  zip('../not-there-yet', 'bad')
  const bad = await call('archive_extract', { archive: 'bad.zip', destDir: 'bad' })
  expect(bad.output).toContain('ZIP_SLIP_DETECTED: symlink link → ../not-there-yet escapes ')
  expect(existsSync(at('bad'))).toBe(false)

  mkdirSync(at('to'))
  // good.zip has a folder `d` with a file in it. Placed through this link, the file would land
  // outside the workspace.
  symlinkSync(made, at('to/d'))
  const led = await call('archive_extract', { archive: 'good.zip', destDir: 'to' })
  // The exact text matters: it lacks the count of entries in their place that a failure during
  // placing adds, so the clash was found before the first entry moved.
  expect(led.output).toBe(`archive_extract failed: ${at('to/d')} is there already, and no folder`)
  expect(readdirSync(at('to'))).toEqual(['d'])
})

test('files that start programs are asked for by name', async () => {
  const { call, asked, at } = toolWorkspace()
  archiveOf(at('a.zip'), { '.git/hooks/post-checkout': 'x', 'b.txt': '' })
  // Without destDir the archive's own folder is the destination, here the workspace root, and so
  // the entry becomes a hook of that very workspace.
  await call('archive_extract', { archive: 'a.zip' })
  const hook = at('.git/hooks/post-checkout')
  // The first card is about the archive as a whole. The second names the hook and leaves out
  // b.txt.
  expect(asked.slice(1)).toMatchObject([{ kind: 'write', detail: hook, writes: [hook] }])
})

test('an archive from elsewhere is asked for in every mode but full access', async () => {
  const { call, asked, at } = toolWorkspace()
  const archive = join(dirname(at('.')), 'a.zip')
  archiveOf(archive, { a: '' })
  // The destination falls back to the folder of the archive, which is outside. That fails before
  // any card, so the single request below comes from the next call.
  expect((await call('archive_extract', { archive })).output).toMatch(/^PathEscapesWorkspace/)
  await call('archive_extract', { archive, destDir: 'a' })
  expect(asked).toMatchObject([{ force: true }])
})

test('a failure shows what the program said, and leaves nothing', async () => {
  const { call, at } = toolWorkspace({ 'a.zip': 'no archive' })
  const { output } = await call('archive_extract', { archive: 'a.zip', destDir: 'out' })
  // The listing fails on this file too, but the message comes from the unpacking, which is tried
  // regardless.
  expect(output).toMatch(/^archive_extract failed \(exit 9\): .*End-of-central-directory/s)
  standIns({}, { alone: true })
  const missing = await call('archive_create', { paths: ['a.zip'], dest: 'b.zip' })
  expect(missing.output).toMatch(/^archive_create failed: "zip" is not installed on this system\. Hint: /)
  expect(readdirSync(at('.'))).toEqual(['a.zip'])
})
