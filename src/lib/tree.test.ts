import { beforeEach, expect, test } from 'vitest'
import type { TreeEntry } from '../../shared/workspace/files.ts'
import { pathRelativeTo } from './paths.ts'
import { collectDirPaths, countTreeEntries, filterTreeByName } from './tree.ts'
import { focusParentItem, moveTreeFocus } from './treeFocus.ts'

const file = (path: string): TreeEntry => ({ name: path.split('/').at(-1) ?? '', path, type: 'file' })
const dir = (path: string, ...children: TreeEntry[]): TreeEntry => ({ ...file(path), type: 'dir', children })
const root = dir('/w', dir('/w/lib', file('/w/lib/Lamp.ts')), dir('/w/lamps'), file('/w/readme'))

test.each([
  ['lamp', ['/w', '/w/lib', '/w/lamps'], { files: 1, dirs: 2 }],
  ['lib', ['/w', '/w/lib'], { files: 0, dirs: 1 }],
])('the filter %s leaves what is named so, and the way there', (needle, dirs, counts) => {
  const left = filterTreeByName(root, needle)
  expect(left && collectDirPaths(left)).toEqual(dirs)
  expect(countTreeEntries(left)).toEqual(counts)
})

test('nothing is counted beyond 4,001 entries', () => {
  const many = Array.from({ length: 3000 }, (_, at) => dir(`/w/${at}`, file(`/w/${at}/f`)))
  const { files, dirs } = countTreeEntries(dir('/w', ...many))
  expect(files + dirs).toBe(4001)
})

test.each([
  ['/w/a/b.ts', '/w', 'a/b.ts'],
  ['/w/a', '/w/', 'a'],
  ['C:\\w\\a', 'C:\\w', 'a'],
  ['/web/a', '/w', '/web/a'],
  ['/w', '/w', '/w'],
  ['/w/a', '', '/w/a'],
])('%s seen from %j: %s', (path, from, relative) => {
  expect(pathRelativeTo(path, from)).toBe(relative)
})

beforeEach(() => {
  const rows = ['lib 1', 'lib/a 2', 'lib/b 2', 'readme 1'].map((row) => row.split(' '))
  const items = rows.map(
    ([path, level]) => `<p role="treeitem" tabindex="-1" data-path="${path}" aria-level="${level}"></p>`,
  )
  document.body.innerHTML = `<div role="tree">${items.join('')}</div>`
})

test.each([
  ['lib/b', 'the next row', 'readme'],
  ['lib/b', 'the row above', 'lib/a'],
  ['lib/b', 'its folder', 'lib'],
  ['readme', 'the next row', undefined],
  ['lib', 'its folder', undefined],
] as const)('from %s to %s: %s', (from, way, to) => {
  const row = document.querySelector<HTMLElement>(`[data-path="${from}"]`)
  const reported: string[] = []
  const report = (path: string) => reported.push(path)
  if (row && way === 'its folder') focusParentItem(row, report)
  else if (row) moveTreeFocus(row, way === 'the next row' ? 1 : -1, report)
  expect(reported).toEqual(to ? [to] : [])
  expect((document.activeElement as HTMLElement).dataset.path).toBe(to)
})
