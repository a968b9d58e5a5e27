/*
 * Checks how a file name leads to a row of the server table, and from there to the language id of
 * the document and the root of its project. The root is looked for in real folders on disk.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { detectRoot } from './projectRoot.ts'
import { LSP_SERVERS, languageIdOf, specForFile } from './servers.ts'

test.each([
  ['Main.PY', 'python', 'python'],
  ['a.tsx', 'typescript', 'typescriptreact'],
  ['a.jsx', 'typescript', 'javascriptreact'],
  ['a.mts', 'typescript', 'typescript'],
  ['a.vue', undefined, undefined],
  ['Makefile', undefined, undefined],
])('%s goes to the server for %s, as "%s"', (file, lang, id) => {
  const spec = specForFile(file)
  expect(spec?.lang).toBe(lang)
  expect(spec && languageIdOf(spec, file)).toBe(id ?? null)
})

test('no extension has two servers', () => {
  const all = LSP_SERVERS.flatMap(({ exts }) => exts)
  expect(new Set(all).size).toBe(all.length)
})

test('the root of a project is the nearest folder with what its language leaves there', () => {
  const top = tempFolder()
  const deep = join(top, 'lib', 'core')
  mkdirSync(deep, { recursive: true })
  writeFileSync(join(top, 'x.GEMSPEC'), '')
  writeFileSync(join(top, 'lib', 'package.json'), '')
  // What stands above `deep`, given here as the workspace, still counts: a.rb climbs to `top`,
  // where x.GEMSPEC matches *.gemspec in another case. For a.zig nothing matches, and `deep`
  // itself comes back.
  const rootOf = (file: string) => detectRoot(join(deep, file), deep, specForFile(file)?.rootFiles ?? [])
  expect(rootOf('a.rb')).toBe(top)
  expect(rootOf('a.ts')).toBe(join(top, 'lib'))
  expect(rootOf('a.zig')).toBe(deep)
})
