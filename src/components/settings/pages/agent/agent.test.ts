/*
 * Checks the helpers behind the agent page without rendering it: the parsing of typed hosts, the
 * pick of a verifier, and the filling in of defaults on a change. The inputs are small literals,
 * but the expected models and limits also rest on the shared provider tables and on
 * AGENT_DEFAULTS, so a change there shows up here.
 */
import { expect, test } from 'vitest'
import { changeOf } from '../../../../../shared/settings/field.ts'
import { type AppSettings, DEFAULT_SETTINGS } from '../../../../../shared/settings/settings.ts'
import { AGENT_DEFAULTS, limitsFilledIn, rows } from './fields.ts'
import { hostsIn } from './hosts.ts'
import { autoPickVerifyProvider, canBeCalled } from './roles.ts'

// The first text splits into four pieces: two blank ones are dropped and the other two name the
// same host, so one is left. A piece that makes no valid address, such as two words, stays as it
// is.
test.each([
  ['API.x.com, https://api.x.com/v1\n   \n', ['api.x.com']],
  ['api.x.com:8443/v1?a=b', ['api.x.com']],
  ['b.org\na.org\nB.ORG', ['b.org', 'a.org']],
  ['two words', ['two words']],
])('%j allows %j', (typed, hosts) => {
  expect(hostsIn(typed)).toEqual(hosts)
})

const choice = (providers: AppSettings['providers']) => ({
  model: { provider: 'anthropic' as const, model: 'claude-opus-5' },
  providers,
})

test('the verifier goes to another provider that has a key, and to its own default model', () => {
  // The entry of openai comes before that of deepseek but has no key, so the search goes past it.
  const keys = { anthropic: { apiKey: '•••' }, openai: {}, deepseek: { apiKey: '•••' } }
  expect(autoPickVerifyProvider(choice(keys))).toEqual({ provider: 'deepseek', model: 'deepseek-flash' })
})

test('without another key it goes to the first other provider, which can not be called', () => {
  const settings = choice({ anthropic: { apiKey: '•••' } })
  const picked = autoPickVerifyProvider(settings)
  expect(picked?.provider).toBe('openai')
  expect(canBeCalled('openai', settings.providers)).toBe(false)
  expect(canBeCalled('nobody', settings.providers)).toBe(false)
})

test('a change stores the defaults that are missing, and tells of the limits among them', () => {
  const before = { allowModelFailover: false, modelRoles: {}, taskBudgetUsd: 5 }
  const settings = { ...DEFAULT_SETTINGS, agent: before }
  const { agent = before } = changeOf(rows.promptCaching, settings, false)
  // The stored budget of 5 wins over the default of 2, which leaves the turns as the one limit
  // that was filled in.
  expect(agent).toEqual({ ...AGENT_DEFAULTS, ...before, promptCaching: false })
  expect(limitsFilledIn(before, agent)?.en).toBe('Runs now end after 40 turns')
  expect(limitsFilledIn({ allowModelFailover: false }, AGENT_DEFAULTS)?.en).toBe(
    'Runs now end after 40 turns and ask at $2',
  )
  // Here maxTurns was already 40 before, so the step to 41 is a choice and nothing has to be said.
  expect(limitsFilledIn(agent, { ...agent, maxTurns: 41 })).toBeNull()
})
