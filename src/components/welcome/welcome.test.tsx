/*
 * Exercises the welcome screen, the onboarding and the release notes against the real app store,
 * with a fake bridge that supplies answers and records calls. The tests act through roles and
 * labels, then check the page, the store or the recorded calls.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { APP_VERSION } from '../../../shared/base/version.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { applySafetyPreset } from '../../store/settings/safetyPresets.ts'
import { Onboarding } from './Onboarding.tsx'
import { WelcomeScreen } from './WelcomeScreen.tsx'
import { WhatsNewDialog } from './WhatsNewDialog.tsx'

/**
 * A getter and not a held state: each check has to read the store anew to see what the last event
 * changed.
 */
const store = useAppStore.getState
const button = (name: string) => screen.getByRole('button', { name })
const choose = (provider: string) =>
  fireEvent.change(screen.getByLabelText('AI providers'), { target: { value: provider } })

test('the latest project is one click away, and without one a folder is asked for', async () => {
  // The null answer stands for a folder dialog that was closed without a choice, so the first
  // click may ask but must not open anything.
  fakeBridge.answer({ workspaceSet: () => ({ ok: true }), openFolderDialog: () => null })
  render(<WelcomeScreen />)
  fireEvent.click(button('Enter VAVEDI'))
  await waitFor(() => expect(fakeBridge.calls('openFolderDialog')).toHaveLength(1))
  expect(store().workspace).toBe('')

  // Seven paths against six rows: the count below proves the cut, and '/a', being first, is the
  // one the button has to open.
  store().updateSettings({ recentPaths: ['a', 'b', 'c', 'd', 'e', 'f', 'g'].map((name) => `/${name}`) })
  await waitFor(() => expect(screen.getAllByText('Open project')).toHaveLength(6))
  fireEvent.click(button('Enter VAVEDI'))
  await waitFor(() => expect(store().workspace).toBe('/a'))
})

test('a key that was typed at the first start makes its provider the one that answers', async () => {
  useAppStore.setState({ onboardingOpen: true })
  fakeBridge.answer({
    // The adopted provider's default model is the name that the wait near the end of this test
    // looks for.
    providerEnable: () => ({ ok: true, models: ['gpt'], adopt: true, defaultModel: 'gpt' }),
  })
  render(<Onboarding />)
  expect(document.activeElement).toBe(button('Enter VAVEDI'))
  expect(screen.queryByText('Provider ready')).toBeNull()
  choose('openai')
  fireEvent.change(screen.getByLabelText('API key'), { target: { value: 'sk-1' } })
  expect(screen.getByText('Provider ready')).toBeTruthy()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  const settings = { onboardingDone: true, lastSeenVersion: APP_VERSION }
  expect(store()).toMatchObject({ onboardingOpen: false, settings })
  // The first message may be faster than the provider's list.
  expect(store().settings.model.provider).toBe('openai')
  // The provider is set at once, but the model name comes with the bridge's answer, hence the
  // wait.
  await waitFor(() => expect(store().settings.model).toMatchObject({ provider: 'openai', model: 'gpt' }))
  expect(fakeBridge.calls('providerEnable')[0]).toMatchObject(['openai', { apiKey: 'sk-1' }])
})

// Each row gives a provider, the one field it should ask for, or null for none, and whether it
// counts as ready before anything is typed.
test.each([
  ['ollama', null, true],
  ['anthropic', 'API key', false],
  ['custom', 'Base URL', false],
])('%s asks for: %s', (provider, field, isReady) => {
  render(<Onboarding />)
  choose(provider)
  const asked = ['API key', 'Base URL'].filter((name) => screen.queryByLabelText(name))
  expect(asked).toEqual(field ? [field] : [])
  expect(screen.queryByText('Provider ready') !== null).toBe(isReady)
})

test('a posture sets what it names, and leaves the rest', () => {
  // No posture names this limit, so the 7 must come through both clicks unchanged.
  store().updateSettings({ agent: { ...store().settings.agent, maxTurns: 7 } })
  render(<Onboarding />)
  // Two postures in a row show that the second replaces the first, and that just one button stays
  // pressed.
  fireEvent.click(button('Safe'))
  fireEvent.click(button('Independent'))
  expect(screen.getAllByRole('button', { pressed: true })).toEqual([button('Independent')])
  expect(store().settings).toMatchObject({
    permissionMode: 'fullAccess',
    terminalGuard: 'off',
    agent: { maxTurns: 7, taskBudgetUsd: 2, verifierMode: 'fail-closed', networkAllowlist: [] },
  })
  // An unknown name is refused with false.
  expect(applySafetyPreset('reckless')).toBe(false)
})

test('the release notes stay until they are acknowledged', () => {
  render(<WhatsNewDialog />)
  fireEvent.keyDown(document.body, { key: 'Escape' })
  // Still undefined, so Escape has not passed for an acknowledgement.
  expect(store().settings.lastSeenVersion).toBeUndefined()
  fireEvent.click(button('Great — let’s go'))
  expect(store().settings.lastSeenVersion).toBe(APP_VERSION)
})
