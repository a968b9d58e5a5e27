/*
 * Checks a profile's way out of the app and back in: what the export shows, how an import joins it
 * with the settings stored here, and what is refused. Most tests export, change the exported
 * object as someone might edit the file, import it and read the store again. They share a user
 * data folder that is set anew before each test, and stubs stand in for the learned parts.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '../../shared/settings/settings.ts'
import { tempFolder } from '../../test/support/tempFolder.ts'
import { exportProfile, importProfile, type LearnedParts } from './profile.ts'
import { deletePrompt, listPrompts, savePrompt } from './prompts.ts'
import { getSettings, saveSettings } from './settings/store.ts'

let file: string
// Settings and prompts both lie under this folder, so a test must not reach the store before the
// variable is set.
beforeEach(() => {
  const folder = tempFolder()
  file = join(folder, 'settings.json')
  vi.stubEnv('VAVEDI_TEST_USERDATA', folder)
  vi.spyOn(process.stderr, 'write').mockReturnValue(true)
})

const server = { id: 'a', name: 'A', command: 'node', args: ['a.js'], env: { TOKEN: 'mcp-secret-value' } }
const here = {
  ...DEFAULT_SETTINGS,
  providers: {
    openai: { apiKey: 'sk-openai-123456' },
    xai: { apiKey: 'sk-xai-12345678' },
    custom: { apiKey: 'sk-custom-12345', baseUrl: 'https://models.example.com/v1' },
  },
  apiServer: { enabled: false, token: 'api-token-123456' },
  remote: { token: 'remote-token-123456' },
  mcpServers: [server],
}

/**
 * The stubs export nothing and restore without failing, so an import on top of them reports `dna:
 * false` and no skills.
 */
const nothing: LearnedParts = {
  dna: async () => ({}),
  skills: async () => [],
  restoreDna() {},
  async restoreSkill() {},
}
const restore = (profile: unknown, parts: Partial<LearnedParts> = {}) =>
  importProfile(profile, { ...nothing, ...parts })

/** As it comes back out of the file that the page has saved. */
const exported = async () => JSON.parse(JSON.stringify(await exportProfile(nothing)))

test('a profile goes out without a secret, and back in everything is as it was', async () => {
  saveSettings(here)
  const before = getSettings()
  const profile = await exported()
  expect(Object.keys(profile).join()).toBe('format,version,exportedAt,appVersion,settings,dna,skills,prompts')
  // The search runs over the whole text, so it finds these secrets however deep they sit.
  expect(JSON.stringify(profile)).not.toMatch(/sk-openai-123456|mcp-secret-value|(api|remote)-token-123456/)
  // An empty `dna` is passed over and counts as not restored; the settings alone make the import
  // `ok`.
  expect(await restore(profile)).toEqual({ ok: true, settings: true, dna: false, skills: 0, prompts: 0 })
  expect(getSettings()).toEqual(before)
})

test('a secret never follows its entry to another place', async () => {
  saveSettings(here)
  const profile = await exported()
  const { settings } = profile
  // The masked key belongs to the old address, so it must be dropped here and not filled in from
  // the store.
  settings.providers.openai.baseUrl = 'https://elsewhere.example.com'
  // The same place, written in another way.
  settings.providers.custom.baseUrl = 'models.example.com/v1/'
  delete settings.providers.xai
  // The first server keeps its id but runs something else; the second has a masked token and no
  // stored entry to take it from.
  settings.mcpServers = [
    { ...settings.mcpServers[0], args: ['b.js'] },
    { id: 'new', name: 'New', command: 'node', env: { TOKEN: 'mcp-s…alue', MODE: 'fast' } },
  ]
  await restore(profile)
  const { providers, mcpServers } = getSettings()
  expect(providers).toEqual({
    openai: { baseUrl: 'https://elsewhere.example.com' },
    custom: { apiKey: 'sk-custom-12345', baseUrl: 'models.example.com/v1/' },
  })
  // An emptied variable keeps its name, and `MODE`, which is no mask, passes as it is.
  expect(mcpServers.map(({ env }) => env)).toEqual([{ TOKEN: '' }, { TOKEN: '', MODE: 'fast' }])
})

test('a key that cannot be decoded now keeps its whole entry', async () => {
  const stored = {
    ...here,
    providers: { openai: { apiKey: 'enc:AAAA', baseUrl: 'https://a.example.com' } },
    mcpServers: [{ ...server, env: { TOKEN: 'enc:BBBB' } }],
  }
  // Written past the store, so that the file holds exactly these undecodable values.
  writeFileSync(file, JSON.stringify(stored))
  const profile = await exported()
  profile.settings.providers.openai.baseUrl = 'https://elsewhere.example.com'
  profile.settings.mcpServers[0].command = 'other'
  await restore(profile)
  const { providers, mcpServers } = JSON.parse(readFileSync(file, 'utf8'))
  // The stored entry wins with its old address too: the key stays where it belongs and isn't lost.
  expect(providers).toEqual(stored.providers)
  expect(mcpServers).toEqual(stored.mcpServers)
})

test('a key in the clear is taken like one that the user has typed', async () => {
  const profile = await exported()
  profile.settings.providers = { openai: { apiKey: 'sk-old-profile', baseUrl: 'https://a.example.com' } }
  await restore(profile)
  expect(getSettings().providers.openai?.apiKey).toBe('sk-old-profile')
})

test('saved prompts travel along, but for those that are none', async () => {
  savePrompt('Report', 'Write it')
  const profile = await exported()
  expect(profile.prompts).toMatchObject([{ name: 'Report', text: 'Write it' }])
  // Without this the import would find a prompt of the same name and update it, and creating one
  // would go untested.
  deletePrompt(profile.prompts[0].id)
  // Blank text is refused by `savePrompt` and 7 is no record, so one of three entries counts.
  profile.prompts.push({ name: 'Empty', text: ' ' }, 7)
  expect(await restore(profile)).toMatchObject({ ok: true, prompts: 1 })
  expect(listPrompts()).toMatchObject([{ name: 'Report' }])
})

test('what cannot be restored does not keep the rest', async () => {
  saveSettings(here)
  const dna = { profile: { name: 'Mona' } }
  // Only the list itself is checked before the import, so plain strings reach `restoreSkill`.
  const profile = { ...(await exported()), dna, skills: ['bad', 'good'] }
  const restored: unknown[] = []
  const parts: Partial<LearnedParts> = {
    restoreDna: (model) => restored.push(model),
    async restoreSkill(skill) {
      // The error is caught for this one skill, and the loop goes on to the next.
      if (skill === 'bad') throw new Error('no skill')
    },
  }
  expect(await restore(profile, parts)).toEqual({
    ok: true,
    settings: true,
    dna: true,
    skills: 1,
    prompts: 0,
  })
  expect(restored).toEqual([dna])
})

const whole = { format: 'vavedi-profile', version: 1, settings: {}, dna: {}, skills: [], prompts: [] }

// Rows with two faults pin the order of the checks: a wrong format is named before a wrong
// version, bad skills before bad prompts.
test.each([
  [[], 'PROFILE_NOT_OBJECT'],
  [undefined, 'PROFILE_NOT_OBJECT'],
  [{ ...whole, format: 'x', version: 2 }, 'PROFILE_BAD_FORMAT'],
  [{ ...whole, version: '1' }, 'PROFILE_BAD_VERSION'],
  [{ ...whole, settings: [] }, 'PROFILE_BAD_SETTINGS'],
  [{ ...whole, dna: null }, 'PROFILE_BAD_DNA'],
  [{ ...whole, skills: {}, prompts: undefined }, 'PROFILE_BAD_SKILLS'],
  [{ ...whole, prompts: {} }, 'PROFILE_BAD_PROMPTS'],
])('%j is no profile: %s', async (raw, error) => {
  saveSettings(here)
  expect(await restore(raw)).toEqual({ ok: false, error })
  expect(getSettings().providers.openai).toEqual(here.providers.openai)
})
