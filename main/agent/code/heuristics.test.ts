/*
 * Runs the code tools and the index beneath them on small real folders, and compares their answers
 * with exact text. The first tests call the tools by name through a workspace, as an agent would;
 * the last two drive CodeIndex directly, to see which files it takes in and what it reports as
 * changed. Within a test the order matters, because later expectations build on files and an index
 * left by earlier steps.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { toolWorkspace } from '../../../test/support/toolWorkspace.ts'
import { CodeIndex } from './index/codeIndex.ts'
import { findReferences } from './index/queries.ts'

/**
 * src/b.ts holds the edge cases: "add" in a comment, which is not counted, and "add" as the
 * beginning of addAll, which is.
 */
const PROJECT = {
  'src/math.ts': 'export function add(a: number, b: number) {\n  return a + b;\n}\n',
  'src/a.ts': "import { add } from './math';\nexport const x = add(1, 2);\n",
  'src/b.ts': '// add is great\nconst addAll = 1;\n',
}

test('who uses a name, and what its change reaches', async () => {
  const { call, put } = toolWorkspace(PROJECT)
  expect((await call('find_refs', { name: 'add' })).output).toBe(
    [
      '3 reference(s) to "add":',
      "  src/a.ts:1 → import { add } from './math';",
      '  src/a.ts:2 → export const x = add(1, 2);',
      '  src/b.ts:2 → const addAll = 1;',
    ].join('\n'),
  )
  const impact = (await call('impact_of', { name: 'add' })).output.split('\n')
  // The declaration itself is no reference, so src/math.ts shows 0 but is still one of the 3
  // files. The 3 refs are the 2 in src/a.ts and the 1 in src/b.ts.
  expect(impact).toEqual([
    'Definition: function add — src/math.ts:1',
    '  src/math.ts: 0 reference(s)',
    '  src/a.ts: 2 reference(s) [imports defining module]',
    '  src/b.ts: 1 reference(s)',
    'blast_radius name=add kind=function def=src/math.ts:1 files=3 refs=3 importers=1 radius=medium',
  ])
  expect((await call('repo_map', {})).output).toBe('Repo map (3 files indexed):\nsrc/math.ts: add (1)')

  // Written after the index has already answered, so the next call must notice the new file; the
  // count below rises from 3 to 4.
  put('src/c.ts', 'export class Alone {}\n')
  expect((await call('find_refs', { name: 'Alone' })).output).toBe(
    'No references to "Alone" outside its definition (src/c.ts:1)',
  )
  expect((await call('find_refs', { name: 'nobody' })).output).toBe(
    'No references or definitions for "nobody" in the index (4 files indexed).',
  )
  expect((await call('impact_of', { name: 'nobody' })).output).toContain('symbol not found in the index')
  expect(await call('find_refs', {})).toMatchObject({ ok: false })
})

test('an edit tells what it reaches, once somebody has asked about the code', async () => {
  const { call } = toolWorkspace(PROJECT)
  const edit = async (from: string, to: string) => {
    await call('read_file', { path: 'src/math.ts' })
    return (await call('edit_file', { path: 'src/math.ts', old_string: from, new_string: to })).output
  }
  // Nothing has asked about the code yet, so this edit says nothing of its reach. The repo_map
  // call that follows is what makes the second edit speak.
  expect(await edit('a + b', 'b + a')).not.toContain('[impact]')
  await call('repo_map', {})
  expect((await edit('b + a', 'a - b')).split('\n').slice(1)).toEqual([
    '[impact] editing function add may affect 3 file(s): src/math.ts, src/a.ts, src/b.ts',
  ])
})

test('the outline of a file, and of what has none', async () => {
  const { call, at } = toolWorkspace({
    'a.py': 'class A:\n  def f(self):\n    pass\n',
    'a.bin': Buffer.from([0, 1]),
  })
  expect((await call('symbol_outline', { path: 'a.py' })).output).toBe(
    `${at('a.py')}\n    1 class     A\n    2 method    f  (in A)`,
  )
  expect((await call('symbol_outline', { path: 'a.bin' })).output).toBe(
    `No recognized symbols in ${at('a.bin')} (binary or unsupported language).`,
  )
  expect(await call('symbol_outline', { path: 'no.py' })).toMatchObject({ ok: false })
})

test('the index follows the folder, and reads only what has changed', async () => {
  const root = tempFolder()
  const put = (path: string, text: string) => writeFileSync(`${root}/${path}`, text)
  // A leading dot does not decide alone: .hidden is left out, while .src is indexed.
  for (const folder of ['node_modules', '.hidden', '.src']) {
    mkdirSync(`${root}/${folder}`)
    put(`${folder}/a.js`, 'function f() {}')
  }
  put('a.min.js', 'function f() {}')
  // 600,000 characters, which is too large to be indexed.
  put('large.js', '//'.repeat(300_000))
  put('b.js', 'function f() {}')
  symlinkSync(`${root}/b.js`, `${root}/link.js`)

  const index = new CodeIndex(root)
  // Two updates at the same moment must count as one, which is why the number read below is 1 and
  // not 2.
  await Promise.all([index.update(), index.update()])
  expect([...index.files.keys()].sort()).toEqual(['.src/a.js', 'b.js'])
  const { update } = index.changesSince(0)
  expect(update).toBe(1)

  put('b.js', 'function changed() {}')
  rmSync(`${root}/.src/a.js`)
  await index.update()
  // Asked from update 1 on, the index names only what happened since, and a deleted file is
  // reported as gone instead of just missing.
  expect(index.changesSince(update)).toMatchObject({
    update: 2,
    changes: [
      { path: 'b.js', isGone: false },
      { path: '.src/a.js', isGone: true },
    ],
  })
  // Files passed over for their name, their size or being a link are neither errors nor a reason
  // to call the index partial.
  expect(index).toMatchObject({ isPartial: false, errors: 0 })
})

test('names that are no plain words are found too, and those in a declaration are not', async () => {
  const root = tempFolder()
  writeFileSync(`${root}/a.py`, 'def café():\n  pass\nx = café()\n  # café\nprint(a.b)\n')
  const index = new CodeIndex(root)
  await index.update()
  const lines = (name: string) => findReferences(index, name, 50).map(({ line }) => line)
  expect([lines('café'), lines('a.b'), lines('caf'), lines('')]).toEqual([[3], [5], [1, 3], []])
})
