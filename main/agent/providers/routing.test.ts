/*
 * Pins down who answers: the family of a model, the model of a role, the chain that steps in on
 * failure, and the verifier. The tests share a helper that lays providers and agent options over
 * the defaults, a set of three providers with keys, and one session model. Several expected ids
 * are the choice of chosenOf, so a change to the offered models can show up here.
 */
import { expect, test } from 'vitest'
import type { ModelConfig, ProviderId } from '../../../shared/models/providers.ts'
import { type AgentSettings, type AppSettings, DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import { profileFor } from './models/families.ts'
import { configuredProviders, failoverChain, pickVerifier, resolveRoleModel } from './routing.ts'

/**
 * The providers are replaced as a whole, while agent options are merged one by one with the
 * defaults.
 */
function settings(providers: AppSettings['providers'], agent: Partial<AgentSettings> = {}): AppSettings {
  return { ...DEFAULT_SETTINGS, providers, agent: { ...DEFAULT_SETTINGS.agent, ...agent } }
}

/**
 * The blanks around the key are deliberate: credentials must come out trimmed, as "key".
 */
const key = { apiKey: ' key ' }
const several = { anthropic: key, deepseek: key, openai: key }
const allowed = { allowModelFailover: true }
const session: ModelConfig = { provider: 'anthropic', model: 'claude-opus-5-5', temperature: 0.3, topP: 0.5 }

// Behind the router the model id decides, and one that fits no known maker leaves the router's own
// family.
test.each<[ProviderId, string, string]>([
  ['openai', 'claude-sonnet-4-5', 'gpt'], // a maker's own provider decides
  ['openrouter', 'anthropic/claude-opus-5.5', 'claude'],
  ['openrouter', 'vendor/o3', 'gpt'],
  ['openrouter', 'vendor/o5-mini', 'openrouter'],
  ['moonshot', 'something', 'open'],
  ['ollama', 'gpt-oss:20b', 'local'],
  ['elsewhere' as ProviderId, 'something', 'unknown'],
])('%s with %s is of the family %s', (provider, model, family) => {
  expect(resolveRoleModel('plan', DEFAULT_SETTINGS, { provider, model }).family).toBe(family)
})

test('a role runs on its own model with the tuning of the session, or else on the session model', () => {
  const roles = {
    search: { provider: 'deepseek', model: 'deepseek-chat' },
    edit: { provider: 'xai', model: '' },
  } as const
  const chosen = settings({ deepseek: { apiKey: ' key ', baseUrl: ' http://x ' } }, { modelRoles: roles })
  // The session's topP of 0.5 is absent, because routed carries over only temperature, maxTokens
  // and reasoning.
  expect(resolveRoleModel('search', chosen, session)).toEqual({
    model: { provider: 'deepseek', model: 'deepseek-chat', temperature: 0.3 },
    apiKey: 'key',
    baseUrl: 'http://x',
    reason: 'explicit search role',
    family: 'deepseek',
  })
  // A role with a provider but a blank model counts as not set. The session model comes back
  // without credentials.
  expect(resolveRoleModel('edit', chosen, session)).toEqual({
    model: session,
    reason: 'session model (no role override)',
    family: 'claude',
  })
})

test('other models step in only for who has several keys and allowed it', () => {
  const own = { provider: 'anthropic', model: 'claude-opus-5-5' }
  const deepseek = { provider: 'deepseek', model: 'deepseek-flash' }
  const openai = { provider: 'openai', model: 'gpt-6.1-terra' }
  expect(failoverChain(settings(several, allowed), session)).toEqual([own, deepseek, openai])
  // The cap counts only the others, so 1 still gives two entries.
  expect(failoverChain(settings(several, allowed), session, 1)).toEqual([own, deepseek])
  // A blank key is none, which leaves one configured provider, and alternates needs at least two.
  expect(failoverChain(settings({ anthropic: key, openai: { apiKey: ' ' } }, allowed), session)).toEqual([
    own,
  ])
  // Consent must be a real boolean; the text "true" does not count.
  const notReally = { allowModelFailover: 'true' as unknown as boolean }
  expect(failoverChain(settings(several, notReally), session)).toEqual([own])
})

test('in a failover the same family comes last, and a server without a known model is skipped', () => {
  const providers = {
    qwen: { ...key, lastModels: ['qwen9', 'qwen3.8-flash'] },
    custom: key,
    // Both are gone since, though the list of that time still holds them.
    deepseek: { ...key, lastModels: ['deepseek-chat', 'deepseek-reasoner'] },
    ollama: { ...key, lastModels: ['mine'] },
  }
  // The cap of 9 cuts nothing off. Qwen was added first but shares the session's family, so it
  // moves behind deepseek and ollama, which keep their order. Custom has a key but no model to
  // offer and drops out.
  const chain = failoverChain(settings(providers, allowed), { provider: 'moonshot', model: 'kimi-k3' }, 9)
  expect(chain.map((ref) => ref.model)).toEqual(['kimi-k3', 'deepseek-flash', 'mine', 'qwen3.8-flash'])
})

test('the verifier is of another family where it can be', () => {
  // The worker's own provider comes first in the list but is passed over for its family, so
  // deepseek is next.
  expect(pickVerifier(settings(several, allowed), session)).toMatchObject({
    model: { provider: 'deepseek', model: 'deepseek-flash' },
    apiKey: 'key',
    reason: 'independent cross-family verifier (deepseek ≠ claude)',
    family: 'deepseek',
  })
  // Keys alone are not enough: without the permission no other model is considered.
  expect(pickVerifier(settings(several), session)).toEqual({
    model: session,
    reason: 'no opted-in cross-family provider — same-model verifier (degraded)',
    family: 'claude',
  })
  // A verifier named by the user is taken even though it is of the worker's family and failover is
  // not allowed.
  const verify = { provider: 'anthropic', model: 'claude-haiku-5-5' } as const
  expect(pickVerifier(settings(several, { modelRoles: { verify } }), session)).toMatchObject({
    model: verify,
    reason: 'explicit verify role',
  })
})

test('what nobody knows as a provider gets no key of the user', () => {
  // Only xai is left: "elsewhere" is not a known provider id, and a number is not a usable key.
  const providers = { elsewhere: key, xai: key, openai: { apiKey: 5 } } as unknown as AppSettings['providers']
  expect(configuredProviders(settings(providers))).toEqual(['xai'])
})

test('some families are told more', () => {
  expect(profileFor({ provider: 'zai', model: 'glm-5.3' }).promptAddendum).toMatch(/^\[profile: GLM\]/)
  expect(profileFor(session).promptAddendum).toBe('')
})
