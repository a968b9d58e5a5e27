/*
 * Tests the library against real files in temporary folders, from scanning and noting to
 * forgetting, clearing, revealing and importing. Each test starts with an empty user data folder
 * and one workspace, both named through environment variables. Listings share a scan for a short
 * time, so a test that adds a file after a listing has to move the clock.
 */
import { existsSync, mkdirSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { platform } from '../../platform/index.ts'
import { importLibraryItem } from './import.ts'
import {
  clearLibrary,
  forgetLibraryItem,
  listLibraryItems,
  noteLibraryItem,
  openLibraryItem,
} from './library.ts'

let home = ''
let workspace = ''

beforeEach(() => {
  home = join(tempFolder(), 'data')
  workspace = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', home)
  vi.stubEnv('VAROVA_WORKSPACES', workspace)
  vi.stubEnv('VAROVA_DOWNLOADS_DIR', '')
  // Points at a folder that does not exist, so that the real downloads of whoever runs the tests
  // stay out of the results.
  vi.spyOn(platform().paths, 'downloads').mockReturnValue(join(home, 'none'))
  mkdirSync(home)
})

/**
 * Creates the parent folders too and returns the path, so that a call can stand where a path is
 * needed.
 */
function put(path: string, content = 'x'): string {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return path
}

/** What was found a moment ago is used again; the page does not mind. */
const later = () => vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2000)

test('finished files are found by their kind, and nothing that is secret, empty, linked or a source', async () => {
  const real = put(join(workspace, 'a.png'))
  // The two archives differ only in their place: below `Downloads` a `file` becomes a `download`.
  put(join(workspace, 'Downloads/b.zip'))
  put(join(workspace, 'c.zip'))
  put(join(home, 'exports/d.html'))
  // One name for each reason to pass a file over: two look secret, one is a source, one lies in a
  // skipped folder, and the last is five folders down where a workspace is searched only four
  // deep.
  for (const name of ['api_key.txt', '.env.txt', 'main.ts', 'node_modules/x.png', '1/2/3/4/5/deep.png'])
    put(join(workspace, name))
  put(join(workspace, 'empty.txt'), '')
  // A directory entry for a link is neither a file nor a folder, so the scan ignores it.
  symlinkSync(real, join(workspace, 'link.png'))
  const items = await listLibraryItems()
  expect(Object.fromEntries(items.map(({ title, kind }) => [title, kind]))).toEqual({
    'a.png': 'image',
    'b.zip': 'download',
    'c.zip': 'file',
    'd.html': 'export',
  })
})

test('a file that was noted stands there once, with the words of the note and the size that was found', async () => {
  const path = put(join(workspace, 'a.pdf'), 'four')
  // The scan would date this file to 1970. The note's own time wins over that, while the size of 4
  // bytes comes from the scan because the note gave none.
  utimesSync(path, 1, 1)
  noteLibraryItem({ kind: 'document', path, title: 'Old' })
  const noted = noteLibraryItem({ kind: 'document', path, title: 'Report', origin: 'make_document' })
  // Noted last, so it comes first in the list even if all notes fall into the same millisecond.
  noteLibraryItem({ kind: 'document', path: put(join(home, 'x/later.pdf')) })
  const [later, item, ...others] = await listLibraryItems()
  expect(later?.title).toBe('later.pdf')
  expect(item).toMatchObject({ id: 'id' in noted && noted.id, title: 'Report', size: 4 })
  expect(others).toEqual([])
})

test('a forgotten file stays on the disk, and comes back when it is made again', async () => {
  const path = put(join(workspace, 'a.html'))
  const [item] = await listLibraryItems()
  expect(await forgetLibraryItem(item?.id ?? '')).toEqual({ ok: true, persisted: true })
  // No need to move the clock here: forgotten paths are filtered out of the shared scan at each
  // listing.
  expect(await listLibraryItems()).toEqual([])
  expect(existsSync(path)).toBe(true)
  // Noting a path takes it off the forgotten list.
  noteLibraryItem({ kind: 'export', path })
  expect(await listLibraryItems()).toHaveLength(1)
  expect(await clearLibrary()).toEqual({ ok: true, persisted: true })
  expect(await listLibraryItems()).toEqual([])
  expect(await forgetLibraryItem('none')).toMatchObject({ ok: false, persisted: true })
  put(join(workspace, 'new.html'))
  // The last scan is younger than a second and does not know `new.html`; 2000 ms later a new one
  // is made.
  later()
  expect(await listLibraryItems()).toHaveLength(1)
})

test('sources do not use up what may be found', async () => {
  // More than the 600 files that one folder may yield. Files without a kind do not count towards
  // that limit, so the picture is still found.
  for (let n = 0; n < 650; n++) put(join(workspace, `a/${n}.ts`))
  put(join(workspace, 'z.png'))
  expect(await listLibraryItems()).toHaveLength(1)
})

test('an entry is shown in the file manager by its id', async () => {
  const path = put(join(workspace, 'a.png'))
  // Replaced so that no file manager opens during the test.
  const reveal = vi.spyOn(platform(), 'reveal').mockResolvedValue({ ok: true })
  const [item] = await listLibraryItems()
  expect(await openLibraryItem(item?.id ?? '')).toBe(true)
  expect(reveal).toHaveBeenCalledWith(path)
  expect(await openLibraryItem('none')).toBe(false)
})

test('what can be imported lies in a folder of the user', () => {
  const path = put(join(workspace, 'a.csv'))
  // The link itself lies in the workspace, but its target does not.
  symlinkSync('/etc/passwd', join(workspace, 'out'))
  expect(importLibraryItem({ path })).toMatchObject({ ok: true, item: { kind: 'file', origin: 'import' } })
  expect(importLibraryItem({ path })).toMatchObject({ alreadyIndexed: true })
  // The second import has added nothing to the file on the disk.
  expect(JSON.parse(readFileSync(join(home, 'library.json'), 'utf8')).items).toHaveLength(1)
  // In the order of the messages below. The second path is put together as text because `join`
  // would resolve the `..` and hide what is tested.
  const refusals = ['', `${workspace}/../x`, '//server/a', '/etc/passwd', join(workspace, 'out'), `${path}x`]
  expect(refusals.map((wrong) => importLibraryItem({ path: wrong }))).toEqual(
    [
      'Choose a file or folder to import.',
      'Path traversal is not allowed in imports.',
      'Network/UNC paths cannot be imported.',
      'Import is limited to your home, temporary, workspace and app folders.',
      'Symlink points outside the allowed import folders.',
      'That file or folder no longer exists.',
    ].map((error) => ({ ok: false, error })),
  )
})
