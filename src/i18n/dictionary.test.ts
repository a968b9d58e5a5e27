/*
 * Checks the text tables and the code that uses them, mostly by reading both as raw text. The JSON
 * sources show what a parsed table hides, such as a repeated key or an invisible mark, and the
 * parsed `uiStrings` serves for the texts themselves. The last test follows imports from the main
 * script, to prove that a key's table is loaded by the time a script names it. Its helpers work on
 * paths in the form of the glob keys, so a path written otherwise would find no source and count
 * as empty.
 */
import { expect, test } from 'vitest'
import { RUN_ERROR_TEXT } from '../../shared/run/vocabulary.ts'
import { uiStrings } from './dictionary.ts'

const files = import.meta.glob<string>('./tables/**/*.json', {
  query: '?raw',
  import: 'default',
  eager: true,
})
const sources = import.meta.glob<string>(['../**/*.{ts,tsx}', '!../**/*.test.*'], {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** The screens bring the texts of these keys themselves, in both languages. */
const TEXT_OF_THE_SCREEN = [
  'app.tagline',
  'auth.point.privacy',
  'ck.tagline.arabic',
  'ck.tagline.latin',
  'mcp.restarting',
  'mcp.restarts',
  'rail.library',
  'rail.prompts',
  'set.account.export',
  'set.account.export.done',
  'set.account.export.failed',
  'set.account.export.go',
  'set.account.export.hint',
  'set.updates.feed.hint.v1131',
  'settings.agent.toolProfile.full.desc.v1131',
  'wiki.spread.a11y',
  'wiki.spread.hint',
  'wiki.spread.label',
  'wiki.spread.page',
]

/**
 * Reads the raw text because parsing would silently drop a repeated key. It relies on the layout:
 * two spaces, the key, and the opening bracket on the same line.
 */
const keysOf = (json: string) => [...json.matchAll(/^ {2}"([^"]+)": \[/gm)].map(([, key = '']) => key)
/**
 * Both `{n}` and `{n:# file|# files}` give "n". Sorting lets each language place its parameters in
 * its own order, and repeats are kept.
 */
const parameters = (text: string) =>
  [...text.matchAll(/\{+(\w+)(?::[^{}]*)?\}+/g)]
    .map(([, name]) => name)
    .sort()
    .join(' ')
const entries = [...uiStrings]

test('each key stands once, in one file, in order', () => {
  const tables = Object.values(files).map(keysOf)
  for (const keys of tables) expect(keys).toEqual([...keys].sort())
  // A key that stands twice, in one table or in two, makes the left list longer, since the map
  // holds it once.
  expect(tables.flat().sort()).toEqual([...uiStrings.keys()].sort())
})

test('no text is missing in either language', () => {
  expect(entries.filter(([, { en, ar }]) => !en.trim() || !ar.trim())).toEqual([])
})

test('both languages name the same parameters, each once', () => {
  // Its braces are an example of what stays as written, a word in each language.
  const filled = entries.filter(([key]) => key !== 'flows.vars.hint')
  expect(filled.filter(([, { en, ar }]) => parameters(en) !== parameters(ar))).toEqual([])
  // Finds a plain placeholder such as `{n}` that stands twice. English is enough: an Arabic text
  // that doubles a name its English has once already fails above.
  expect(filled.filter(([, { en }]) => /(\{\w+\}).*\1/.test(en))).toEqual([])
})

test('the product has one name in each language', () => {
  expect(entries.filter(([, { en, ar }]) => /zurar/i.test(en) || /vavedi(?!\/)/i.test(ar))).toEqual([])
})

test('direction marks are written so that they can be seen', () => {
  // In the raw JSON an escaped mark is plain letters and passes, while the mark itself fails. The
  // parsed texts below hold the real character.
  for (const json of Object.values(files)) expect(json).not.toMatch(/[\u200e\u200f]/)
  expect(uiStrings.get('slash.model.hint')?.ar).toContain('\u200e/model')
  expect(uiStrings.get('git.terminalHint')?.ar).toMatch(/^\u200fCtrl/)
})

test('a refused run reads the same on the page and in the engine', () => {
  expect(uiStrings.get('err.run.badParams')).toMatchObject(textsOf(RUN_ERROR_TEXT.badParams))
  expect(uiStrings.get('err.setup.noWorkspace')).toMatchObject(textsOf(RUN_ERROR_TEXT.noWorkspace))
})

test('every key that the page asks for by name is there', () => {
  // Sees only a key written as a literal first argument of `t`; keys put together at run time are
  // left to `keysIn`.
  const asked = Object.values(sources).flatMap((code) => matches(code, /\bt\(\s*'([\w.-]+)'/g))
  expect(asked.filter((key) => !uiStrings.has(key) && !TEXT_OF_THE_SCREEN.includes(key))).toEqual([])
})

test('every script brings the texts that it shows, or comes after one that did', () => {
  expect(textless('../main.tsx', new Set())).toEqual([])
})

/** The keys that a script and those it loads later name, but that no table has brought by then. */
function textless(script: string, before: ReadonlySet<string>): string[] {
  // Static imports arrive together with the script, so the tables among them count for all its
  // modules. Each dynamic import is then checked with what was brought so far, but not with what
  // its siblings bring, since their order is open.
  const modules = [...modulesOf(script)]
  const brought = new Set([...before, ...modules.flatMap((path) => keysOf(files[path] ?? ''))])
  const named = modules.flatMap((path) => keysIn(sources[path] ?? ''))
  const later = modules.flatMap((path) => importsOf(path, /\bimport\('(\.[^']+)'\)/g))
  return [
    ...named
      .filter((key) => !brought.has(key) && !TEXT_OF_THE_SCREEN.includes(key))
      .map((key) => `${script}: ${key}`),
    ...later.flatMap((path) => textless(path, brought)),
  ]
}

function modulesOf(path: string, found = new Set<string>()): Set<string> {
  // The set is both the result and the guard that ends circular imports.
  if (found.has(path)) return found
  found.add(path)
  // Types are gone before a script is loaded.
  for (const next of importsOf(path, /^(?!import type).*(?:from|^import) '(\.[^']+)'/gm))
    modulesOf(next, found)
  return found
}

const importsOf = (path: string, imports: RegExp) =>
  matches(sources[path] ?? '', imports).map((target) => relativeTo(path, target))

/** Also keys that stand in a table, and all that begin like one which is put together. Names of settings look the same. */
function keysIn(code: string): string[] {
  // A name right after `field(` is a setting, not a text. Other quoted strings count only if the
  // dictionary knows them.
  const whole = matches(code, /(?<!field\()'([\w.-]+)'/g).filter((key) => uiStrings.has(key))
  // A template that begins with `chat.` before its first `${` makes every key beginning with
  // "chat." count as named.
  const begun = matches(code, /`([a-z]\w*\.[\w.]*)\$\{/gi)
  return [...whole, ...[...uiStrings.keys()].filter((key) => begun.some((start) => key.startsWith(start)))]
}

const matches = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(([, found = '']) => found)

/** The path as the globs above write it. */
function relativeTo(path: string, target: string): string {
  // From "../main.tsx", "./i18n/dictionary.ts" resolves to "/src/i18n/dictionary.ts" and becomes
  // "./dictionary.ts"; "./app.ts" becomes "../app.ts".
  const { pathname } = new URL(target, new URL(path, 'file:///src/i18n/'))
  return pathname.startsWith('/src/i18n/') ? `.${pathname.slice(9)}` : `..${pathname.slice(4)}`
}

/**
 * Drops whatever else an entry carries, so that just the two languages are compared.
 */
const textsOf = ({ en, ar }: { en: string; ar: string }) => ({ en, ar })
