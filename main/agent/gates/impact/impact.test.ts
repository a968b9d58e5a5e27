/*
 * Checks how a run's changed files become a shorter test command. The first half covers the
 * command: where the paths go in and how they are quoted. The second half builds small projects on
 * disk and checks which tests are chosen, and by which of the steps coverage, imports and names.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { buildNarrowedCommand } from './narrow.ts'
import { selectAffectedTests } from './select.ts'

// Paths go to the end of the runner's own link, before `&&` or `|`; a `|` in quotes parts nothing.
// A link that already names test files is passed over if another runner follows, but used if it is
// the only one. `test:unit` and a leading `CI=1` don't fit the runner patterns, so the answer is
// null.
test.each([
  ['npx vitest run', 'npx vitest run "a.test.ts"'],
  ['npm run test', 'npm run test -- "a.test.ts"'],
  ['npm test && npm run lint', 'npm test -- "a.test.ts" && npm run lint'],
  ['npx jest src/login.spec.ts; yarn test', 'npx jest src/login.spec.ts; yarn test -- "a.test.ts"'],
  ['npx jest src/b.test.ts', 'npx jest src/b.test.ts "a.test.ts"'],
  ['npx jest -t "adds|subtracts" | tee log', 'npx jest -t "adds|subtracts" "a.test.ts" | tee log'],
  ['python3 -m pytest -x', 'python3 -m pytest -x "a.test.ts"'],
  ['npm run test:unit', null],
  ['CI=1 npx jest', null],
  ['go test ./...', null],
])('%s runs one file as %s', (command, narrowed) => {
  expect(buildNarrowedCommand(command, ['a.test.ts'])).toBe(narrowed)
})

// On Windows only the double quotes are dropped and no backslashes are added, so the expected text
// holds elsewhere only.
test.skipIf(process.platform === 'win32')('the name of a file is no command', () => {
  expect(buildNarrowedCommand('npx jest', ['$(id)`id`".test.js'])).toBe('npx jest "\\$(id)\\`id\\`.test.js"')
})

const IMPORTS_PRICE = "const { price } = require('../src/price')"
/**
 * The copy in `node_modules` imports the price module too: were that folder walked, the notes
 * would count three test files, not two.
 */
const SHOP = {
  'src/price.js': '',
  'src/vat.js': '',
  'notes.txt': '',
  'test/price.test.js': IMPORTS_PRICE,
  'test/vat.test.js': "import { vat } from '../src/vat'",
  'node_modules/x/price.test.js': IMPORTS_PRICE,
}
/**
 * A statement counts as run only if its id also stands in `statementMap`.
 */
const ran = (count: number) => ({ s: { 0: count }, statementMap: { 0: { start: { line: 1 } } } })
const coverage = JSON.stringify({ 'src/price.js': ran(2), 'src/vat.js': ran(0) })
const cobertura = `<class name="price" filename="src/price.js"><lines><line number="1" hits="3"/></lines></class>
<class name="vat" filename="src/vat.js"><lines><line number="1" hits="0"/></lines></class>`
const COVERED = 'coverage data present; 1/2 changed file(s) are covered; 1 test file(s) exercise them'

// Both changed modules are imported by tests, but with a report only the covered one counts, so
// `vat.test.js` isn't chosen. The broken JSON names no file, which passes the search on to
// `coverage.xml`. In the row for names, the import spells out `.js`, which the import step doesn't
// match, so the search gets as far as names. `deleted.js` doesn't exist and drops out before any
// step.
test.each<[string, Record<string, string>, string[], string[], string]>([
  [
    'imports',
    SHOP,
    ['src/price.js', 'notes.txt', 'deleted.js'],
    ['test/price.test.js'],
    '1/2 test file(s) import the changed modules',
  ],
  [
    'a coverage report',
    { ...SHOP, 'coverage/coverage-final.json': coverage },
    ['src/price.js', 'src/vat.js'],
    ['test/price.test.js'],
    COVERED,
  ],
  [
    "Cobertura's report",
    { ...SHOP, 'coverage/coverage-final.json': '{ broken', 'coverage.xml': cobertura },
    ['src/price.js', 'src/vat.js'],
    ['test/price.test.js'],
    COVERED,
  ],
  [
    'names',
    { 'src/auth.js': '', 'src/auth.test.js': "import { login } from './auth.js'" },
    ['src/auth.js'],
    ['src/auth.test.js'],
    '1 test file(s) match the changed files by name',
  ],
  [
    'the imports of Python',
    { 'shop/price.py': '', 'tests/test_a.py': 'from shop import price', 'tests/test_b.py': 'import os' },
    ['shop/price.py'],
    ['tests/test_a.py'],
    '1/2 test file(s) import the changed modules',
  ],
  ['nothing', SHOP, ['notes.txt'], [], ''],
])('tests are found by %s', async (_, files, changed, tests, note) => {
  const root = tempFolder()
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  // Changed files go in as absolute paths, while the tests come back relative to the root.
  expect(
    await selectAffectedTests(
      root,
      changed.map((path) => join(root, path)),
    ),
  ).toEqual({ tests, note })
})
