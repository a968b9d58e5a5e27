/*
 * Checks which key and address a model call gets: sources are tried in order, from the run's own
 * parameters to the settings read anew, and the first that knows either one is used alone. The
 * last test covers handing these on to other models of the same run.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { AgentRunParams } from '../../../shared/run/run.ts'
import { DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { credentialsFor, resolveCredentials } from './credentials.ts'

const PARAMS: AgentRunParams = {
  task: 'chat',
  sessionId: 's',
  messages: [],
  model: { provider: 'openai', model: 'm' },
}
const SETTINGS = { ...DEFAULT_SETTINGS, providers: { openai: { apiKey: 'stored' } } }

test('the first source that knows a key or an address is taken whole', () => {
  const providers = { openai: { apiKey: ' given ' }, anthropic: { apiKey: 'other' } }
  expect(resolveCredentials({ ...PARAMS, providers }, SETTINGS)).toEqual({ apiKey: 'given' })
  // The address alone makes the run's parameters win, so the key under providers is not added to
  // it.
  expect(resolveCredentials({ ...PARAMS, providers, baseUrl: 'http://x' }, SETTINGS)).toEqual({
    baseUrl: 'http://x',
  })
  // A blank key counts as none, and the search goes on to the settings.
  expect(resolveCredentials({ ...PARAMS, apiKey: '  ' }, SETTINGS)).toEqual({ apiKey: 'stored' })
})

test('a key that was entered after the run began still counts', () => {
  const folder = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', folder)
  expect(resolveCredentials(PARAMS, DEFAULT_SETTINGS)).toEqual({})
  writeFileSync(
    join(folder, 'settings.json'),
    '{"schemaVersion":4,"providers":{"openai":{"baseUrl":"http://late"}}}',
  )
  // The settings passed in are still the defaults, so this address can only come from the file
  // just written.
  expect(resolveCredentials(PARAMS, DEFAULT_SETTINGS)).toEqual({ baseUrl: 'http://late' })
})

test("one provider's key never reaches another", () => {
  const run = { params: PARAMS, creds: { apiKey: 'mine', baseUrl: 'http://mine' } }
  expect(credentialsFor(run, { provider: 'openai' })).toEqual(run.creds)
  expect(credentialsFor(run, { provider: 'zai' })).toEqual({})
  expect(credentialsFor(run, { provider: 'zai' }, { apiKey: 'own' })).toEqual({ apiKey: 'own' })
})
