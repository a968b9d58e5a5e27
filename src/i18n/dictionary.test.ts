import { expect, test } from 'vitest'
import { RUN_ERROR_TEXT } from '../../shared/run/vocabulary.ts'
import { uiStrings } from './dictionary.ts'

const files = import.meta.glob<string>('./tables/*.json', { query: '?raw', import: 'default', eager: true })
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
  'settings.agent.toolProfile.full.desc.v1131',
  'settings.nav.voice',
  'wiki.spread.a11y',
  'wiki.spread.hint',
  'wiki.spread.label',
  'wiki.spread.page',
]

const keysOf = (json: string) => [...json.matchAll(/^ {2}"([^"]+)": \[/gm)].map(([, key = '']) => key)
const parameters = (text: string) => (text.match(/\{+\w+\}+/g) ?? []).sort().join(' ')
const entries = [...uiStrings]

test('each key stands once, in one file, in order', () => {
  const tables = Object.values(files).map(keysOf)
  for (const keys of tables) expect(keys).toEqual([...keys].sort())
  expect(tables.flat().sort()).toEqual([...uiStrings.keys()].sort())
})

test('no text is missing in either language', () => {
  expect(entries.filter(([, { en, ar }]) => !en.trim() || !ar.trim())).toEqual([])
})

test('both languages name the same parameters, each once', () => {
  // Its braces are an example of what stays as written, a word in each language.
  const filled = entries.filter(([key]) => key !== 'flows.vars.hint')
  expect(filled.filter(([, { en, ar }]) => parameters(en) !== parameters(ar))).toEqual([])
  expect(filled.filter(([, { en }]) => /(\{\w+\}).*\1/.test(en))).toEqual([])
})

test('the product has one name in each language', () => {
  expect(entries.filter(([, { en, ar }]) => /zurar/i.test(en) || /vavedi(?!\/)/i.test(ar))).toEqual([])
})

test('direction marks are written so that they can be seen', () => {
  for (const json of Object.values(files)) expect(json).not.toMatch(/[\u200e\u200f]/)
  expect(uiStrings.get('slash.model.hint')?.ar).toContain('\u200e/model')
  expect(uiStrings.get('git.terminalHint')?.ar).toMatch(/^\u200fCtrl/)
})

test('a refused run reads the same on the page and in the engine', () => {
  expect(uiStrings.get('err.run.badParams')).toMatchObject(textsOf(RUN_ERROR_TEXT.badParams))
  expect(uiStrings.get('err.setup.noWorkspace')).toMatchObject(textsOf(RUN_ERROR_TEXT.noWorkspace))
})

test('every key that the page asks for by name is there', () => {
  const asked = Object.values(sources).flatMap((code) =>
    [...code.matchAll(/\bt\(\s*'([\w.-]+)'/g)].map(([, key = '']) => key),
  )
  expect(asked.filter((key) => !uiStrings.has(key) && !TEXT_OF_THE_SCREEN.includes(key))).toEqual([])
})

const textsOf = ({ en, ar }: { en: string; ar: string }) => ({ en, ar })
