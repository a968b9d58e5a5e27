/*
 * Runs the settings store and the functions for the page against a real `settings.json`, in a
 * temporary folder of its own for each test. `store` and `stored` go straight to the file, past
 * the program, to set what was left there and to check what a save wrote. `start` loads the
 * modules anew, so a second call within a test plays a restart: what was in memory is gone, and
 * what is in the file remains. A keystore that is passed in stays in the hands of the test, which
 * can lock it between steps.
 */
import {
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import type { Keystore } from '../../platform/types.ts'

let folder: string
let file: string
let warnings: string[]

beforeEach(() => {
  folder = tempFolder()
  file = join(folder, 'settings.json')
  warnings = []
  // Leads the program to this folder, so it must be set before `start`.
  vi.stubEnv('VAVEDI_TEST_USERDATA', folder)
  vi.spyOn(process.stdout, 'write').mockReturnValue(true)
  // `push` gives the new length, at least 1, so the stub collects the text and answers true.
  vi.spyOn(process.stderr, 'write').mockImplementation((text) => warnings.push(String(text)) > 0)
})

/** Never the same bytes twice, like a real one; locked, it still encrypts nothing and decrypts nothing. */
function fakeKeystore(): Keystore & { locked: boolean } {
  let count = 0
  return {
    locked: false,
    // Reads `this.locked` at each call, so a test can lock the keystore under a running program.
    // `encryptSecret` asks here before it encrypts, which is why `encrypt` has no check of its
    // own.
    available() {
      return !this.locked
    },
    backend: () => 'fake',
    load: async () => {},
    // The text `abc` becomes the reversed bytes of `0|abc`, the next time of `1|abc`. `decrypt`
    // takes the number as proof that the bytes came from here.
    encrypt: (text) => Buffer.from(`${count++}|${text}`).reverse(),
    decrypt(bytes) {
      const text = Buffer.from(bytes).reverse().toString()
      if (this.locked || !/^\d+\|/.test(text)) throw new Error('not mine')
      return text.replace(/^\d+\|/, '')
    },
  }
}

/** The program as it starts: nothing in memory, the folder as it was left. */
async function start(keystore?: Keystore) {
  // The store's memory and the note that the keystore warning was given live in the modules. The
  // platform has to be imported after the reset too, or `setPlatform` would set one that the new
  // store doesn't use.
  vi.resetModules()
  const { setPlatform } = await import('../../platform/index.ts')
  const { createHeadlessPlatform } = await import('../../platform/headless.ts')
  if (keystore) setPlatform({ ...createHeadlessPlatform(), keystore })
  return { ...(await import('./store.ts')), ...(await import('./forPage.ts')) }
}

const stored = () => JSON.parse(readFileSync(file, 'utf8'))
const store = (value: unknown) => writeFileSync(file, JSON.stringify(value))

test('without a file the settings are the defaults, and reading makes no file', async () => {
  const { readSettingsForPage } = await start()
  expect(readSettingsForPage()).toEqual(DEFAULT_SETTINGS)
  expect(existsSync(file)).toBe(false)
})

test('an old file is brought to the current schema, once and for its owner alone', async () => {
  store({ schemaVersion: 3, model: { provider: 'openrouter', model: 'claude-sonnet-4-5', temperature: 0.3 } })
  const { getSettings } = await start()
  const model = { provider: 'openrouter', model: 'claude-sonnet-5.5' }
  expect(getSettings().model).toEqual(model)
  // The whole file is compared: the defaults are not written into it. `temperature` is gone
  // because the refreshed model is built from provider and model alone.
  expect(stored()).toEqual({
    schemaVersion: 4,
    modelRefreshedTo2026: true,
    model,
    agent: { allowModelFailover: false },
  })
  // The mask cuts off the bits for the kind of file, and 0o600 lets the owner alone read and
  // write.
  expect(statSync(file).mode & 0o777).toBe(0o600)

  // The file now has version 4, so the migration returns it untouched and the old model counts as
  // the user's choice.
  store({ ...stored(), model: { provider: 'anthropic', model: 'claude-sonnet-4-5' } })
  expect(getSettings().model.model).toBe('claude-sonnet-4-5')
})

test('a group keeps its other defaults, and members that nobody knows survive a save', async () => {
  // `logs` is no group at all and `allowModelFailover` is a text instead of a boolean; both must
  // end as their defaults. `later` is a member that the program doesn't know.
  store({
    schemaVersion: 4,
    editor: { tabSize: 4 },
    logs: null,
    agent: { allowModelFailover: 'true' },
    later: [1],
  })
  const { getSettings, saveSettings } = await start()
  expect(getSettings()).toMatchObject({
    editor: { ...DEFAULT_SETTINGS.editor, tabSize: 4 },
    logs: { level: 'info' },
    agent: { allowModelFailover: false, toolProfile: 'balanced' },
  })
  saveSettings({ ...getSettings(), fontSize: 15 })
  expect(stored()).toMatchObject({ later: [1], fontSize: 15, agent: { allowModelFailover: false } })
})

test('an unchanged file is read once; a change by another program is seen at the next call', async () => {
  store({ schemaVersion: 4, theme: 'light' })
  const { getSettings, getSettingsDiskReadCount } = await start()
  for (let i = 0; i < 10_000; i++) getSettings()
  expect(getSettingsDiskReadCount()).toBe(1)
  // Both themes have five characters, so the size of the file doesn't tell the change. The time
  // set below surely differs from that of the first write, even when both writes fall into the
  // same tick of the clock.
  store({ schemaVersion: 4, theme: 'dusk!' })
  utimesSync(file, 1, 1)
  expect(getSettings().theme).toBe('dusk!')
})

test('a damaged file gives the defaults, and the next save keeps it beside the new one', async () => {
  writeFileSync(file, '{"theme": "light",')
  const { getSettings, saveSettings } = await start()
  expect(getSettings().theme).toBe('obsidian')
  expect(warnings.join('')).toContain(
    '[varova] settings: settings.json could not be read/parsed — using safe defaults: ',
  )
  // The save must not write over the damaged text, which may be all that is left of the user's
  // settings.
  expect(saveSettings({ ...getSettings(), fontSize: 15 }).fontSize).toBe(15)
  expect(readFileSync(`${file}.bad`, 'utf8')).toBe('{"theme": "light",')
})

test('a file that cannot be read for a moment costs nothing', async () => {
  const text = JSON.stringify({ schemaVersion: 4, theme: 'light', providers: { xai: { apiKey: 'enc:abc' } } })
  // A folder in place of the file makes reading fail with EISDIR. A missing file would not do,
  // since that simply means defaults.
  const gone = () => {
    renameSync(file, `${file}.there`)
    mkdirSync(file)
  }
  // `rmdirSync` takes an empty folder only, so it would also fail if a save had put something
  // inside.
  const back = () => {
    rmdirSync(file)
    renameSync(`${file}.there`, file)
  }
  writeFileSync(file, text)
  gone()
  const { getSettings, readSettingsForPage, saveSettings, saveSettingsFromPage } = await start()
  expect(getSettings()).toEqual(DEFAULT_SETTINGS)
  // The page would take the defaults for the user's choice.
  expect(readSettingsForPage).toThrow('EISDIR')
  expect(() => saveSettingsFromPage({ fontSize: 15 })).toThrow('EISDIR')
  expect(() => saveSettings(DEFAULT_SETTINGS)).toThrow('EISDIR')
  back()
  // None of the refused calls has changed the file, and the key that cannot be decoded here is
  // still in it.
  expect(readFileSync(file, 'utf8')).toBe(text)
  expect(getSettings().theme).toBe('light')
  gone()
  // After one good read the last settings hold through a failure; the defaults would give
  // `obsidian`.
  expect(getSettings().theme).toBe('light')
})

test('members of the wrong kind have their defaults', async () => {
  const { schemaVersion, ...members } = DEFAULT_SETTINGS
  for (const wrong of [null, 5, 'text', [null], {}]) {
    // `ui` is added by hand, and may be left out of the result, hence its fallback below.
    const every = Object.fromEntries([...Object.keys(members), 'ui'].map((name) => [name, wrong]))
    store({ schemaVersion, ...every, model: { provider: wrong, model: wrong } })
    const { getSettings } = await start()
    const { model, recentPaths, mcpServers, usageLog, permissionMode, ui = {}, language } = getSettings()
    expect({ recentPaths, mcpServers, usageLog, permissionMode, ui, language }).toEqual({
      recentPaths: [],
      mcpServers: [],
      usageLog: [],
      permissionMode: 'default',
      ui: {},
      language: 'en',
    })
    // `text` is a valid string for both members, so the kind is all that can be expected in every
    // round.
    expect([typeof model.provider, typeof model.model]).toEqual(['string', 'string'])
  }
})

test('a key is stored encrypted, shown masked, kept by its mask and removed by an empty one', async () => {
  const { getSettings, readSettingsForPage, saveSettingsFromPage, unwrapMaskedKey } = await start(
    fakeKeystore(),
  )
  const withKey = (apiKey: string) => ({ ...readSettingsForPage(), providers: { deepseek: { apiKey } } })

  // The key is trimmed before it is stored. It has 22 characters, so its mask shows the first five
  // and the last four.
  const answer = saveSettingsFromPage(withKey('  sk-test-1234567890abcd\n'))
  expect(answer.providers).toEqual({ deepseek: { apiKey: 'sk-te…abcd' } })
  expect(getSettings().providers.deepseek?.apiKey).toBe('sk-test-1234567890abcd')
  expect(unwrapMaskedKey('deepseek', ' sk-te…abcd ')).toBe('sk-test-1234567890abcd')
  // No key is stored for this provider, so the mask stands for nothing and must not be used as a
  // key itself.
  expect(unwrapMaskedKey('openai', 'sk-te…abcd')).toBeUndefined()
  const text = readFileSync(file, 'utf8')
  expect(text).toContain('"apiKey": "enc:')
  expect(text).not.toContain('1234567890')

  saveSettingsFromPage(answer)
  // The mask brings back the stored text as it is. Encrypting the key again would give other
  // bytes, since the keystore counts up.
  expect(readFileSync(file, 'utf8')).toBe(text)
  saveSettingsFromPage(withKey(''))
  // An empty key removes the member, while the entry of the provider stays.
  expect(stored().providers).toEqual({ deepseek: {} })
})

test('the variables and headers of an MCP server are secrets, character by character', async () => {
  const { getSettings, readSettingsForPage, saveSettingsFromPage } = await start(fakeKeystore())
  // `MODE` starts with the mark for clear text and ends in a line break. Saving puts one more mark
  // in front, of which `encryptSecret` takes off just one, and nothing is trimmed, so the value
  // comes back whole.
  const server = { id: 'a', name: 'A', env: { TOKEN: 'abcdef-123456', MODE: 'plain:x\n', NONE: '' } }
  saveSettingsFromPage({ ...readSettingsForPage(), mcpServers: [server] })
  expect(readFileSync(file, 'utf8')).not.toMatch(/abcdef|plain/)

  const page = readSettingsForPage()
  // `plain:x\n` has eight characters, so its mask shows the first two and the last four, the line
  // break among them.
  const masked = { ...server, env: { TOKEN: 'abcde…3456', MODE: 'pl…n:x\n', NONE: '' } }
  expect(page.mcpServers).toEqual([masked])
  const other = { id: 'b', name: 'B', headers: { TOKEN: 'abcde…3456' } }
  // Masks are looked up by the server's id, not its position: `a` keeps its secrets in second
  // place, and the mask under `b` finds nothing stored and becomes empty.
  saveSettingsFromPage({ ...page, mcpServers: [other, masked] })
  expect(getSettings().mcpServers).toEqual([{ ...other, headers: { TOKEN: '' } }, server])
})

test('without a keystore a key lives in memory alone; server variables must survive a restart', async () => {
  const program = await start()
  const mcpServers = [{ id: 'a', name: 'A', env: { TOKEN: 'abcdef-123456' } }]
  const providers = { openai: { apiKey: 'sk-test-1234567890abcd' }, xai: { apiKey: 'xai-1234567890' } }
  program.saveSettingsFromPage({ ...program.readSettingsForPage(), providers, mcpServers })
  // The second save sends masks back. The file has no key for them, so they must be filled from
  // memory and held there again.
  program.saveSettingsFromPage({
    ...program.readSettingsForPage(),
    providers: program.readSettingsForPage().providers,
    fontSize: 15,
  })
  expect(program.getSettings()).toMatchObject({ providers, mcpServers, fontSize: 15 })
  expect(stored().providers).toEqual({ openai: {}, xai: {} })
  // Both keys fail to be encrypted in both saves, yet the program warns once.
  expect(warnings.filter((line) => line.includes('keystore is unavailable'))).toHaveLength(1)

  // A new start has the file alone, where the server's variable stands in the clear.
  expect((await start()).getSettings()).toMatchObject({ providers: { openai: {}, xai: {} }, mcpServers })
})

test('a keystore that is locked for a while costs no secret', async () => {
  const keystore = fakeKeystore()
  const secrets = {
    providers: { openai: { apiKey: 'sk-test-1234567890abcd' } },
    remote: { token: 'remote-1234567890' },
    mcpServers: [{ id: 'a', name: 'A', env: { TOKEN: 'abcdef-123456' } }],
  }
  const first = await start(keystore)
  first.saveSettings({ ...first.getSettings(), ...secrets })
  const before = stored()

  keystore.locked = true
  const locked = await start(keystore)
  expect(locked.getSettings().providers).toEqual({ openai: {} })
  // The page sees no key while the keystore is locked and so sends none. Each save has to tell
  // this from a removed key, by the stored text that cannot be decoded, and ten in a row show that
  // nothing wears away.
  for (let fontSize = 14; fontSize < 24; fontSize++) {
    const page = locked.readSettingsForPage()
    locked.saveSettingsFromPage({
      ...page,
      fontSize,
      providers: { ...page.providers, xai: { enabled: true } },
    })
  }
  // The encrypted texts are the very ones from before the lock.
  expect(stored()).toMatchObject({ ...before, fontSize: 23 })

  keystore.locked = false
  expect((await start(keystore)).getSettings()).toMatchObject(secrets)
})

test('a save from the page undoes nothing that the main half has stored since', async () => {
  const { getSettings, readSettingsForPage, saveSettings, saveSettingsFromPage } = await start(fakeKeystore())
  readSettingsForPage()
  saveSettings({ ...getSettings(), apiServer: { enabled: true, token: 'server-1234567890' } })
  const { apiServer } = getSettings()
  // This token stays encrypted even in the settings that are read, as `decodeSecrets` passes it
  // through.
  expect(apiServer.token).toMatch(/^enc:/)

  saveSettingsFromPage({ fontSize: 15, memory: 'Be brief.' })
  // In a patch null removes a member, while one that is not named stays.
  saveSettingsFromPage({ theme: 'light', memory: null })
  expect(getSettings()).toMatchObject({ fontSize: 15, theme: 'light', apiServer })
  expect(getSettings()).not.toHaveProperty('memory')
})

test('a change of one provider leaves its key and all other providers', async () => {
  const { getSettings, saveSettingsFromPage } = await start(fakeKeystore())
  const openai = { apiKey: 'sk-test-1234567890abcd', baseUrl: 'https://x', lastModelWarning: 'old' }
  const xai = { apiKey: 'xai-1234567890' }
  saveSettingsFromPage({ providers: { openai, xai, qwen: { enabled: true } } })
  // The patch reaches into the entry: the key and address of `openai` are not named and stay, its
  // warning and the whole of `qwen` go by null.
  saveSettingsFromPage({ providers: { openai: { enabled: true, lastModelWarning: null }, qwen: null } })
  const { apiKey, baseUrl } = openai
  expect(getSettings().providers).toEqual({ openai: { apiKey, baseUrl, enabled: true }, xai })
})

// Each row is a list of arguments, so the last one passes an empty array, which is no record
// either.
test.each([[null], [5], ['text'], [[]]])('the page cannot save %j', async (record) => {
  const { saveSettingsFromPage } = await start()
  expect(() => saveSettingsFromPage(record)).toThrow('SETTINGS_INVALID')
})

test('masks in the file are no credentials, and a record of the wrong shape breaks nothing', async () => {
  store({
    schemaVersion: 4,
    providers: {
      openai: { apiKey: 'sk-te…abcd' },
      xai: 'text',
      qwen: { apiKey: 'plain:clear', baseUrl: ' ' },
    },
    remote: null,
    apiServer: { token: 'ab…cdef' },
    mcpServers: [null, { env: { PORT: 3000 }, headers: 5 }],
  })
  const { getSettings, saveSettings } = await start(fakeKeystore())
  expect(getSettings()).toMatchObject({ providers: { openai: {}, qwen: { apiKey: 'clear' } }, apiServer: {} })
  // The entry that is null is dropped and the number becomes a text, but `headers` of the wrong
  // kind passes through unchanged.
  expect(getSettings().mcpServers).toEqual([{ env: { PORT: '3000' }, headers: 5 }])
  saveSettings(getSettings())
  // The save also encrypts the key that stood in the clear, and leaves out the `xai` entry and the
  // blank address.
  expect(stored().providers).toEqual({ openai: {}, qwen: { apiKey: expect.stringMatching(/^enc:/) } })
})
