import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import { PROVIDER_PRESETS } from '../../../../../shared/models/providers.ts'
import { fakeBridge } from '../../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { ProvidersSettings } from './ProvidersSettings.tsx'

const settings = () => useAppStore.getState().settings
const notice = () => useAppStore.getState().notice
const typeInto = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } })

beforeEach(() => {
  useAppStore.setState({ settingsLoaded: true })
  fakeBridge.answer({ saveSettings: (settings) => settings })
})

/** Opens the card of a provider. */
function openCard(label: string): HTMLElement {
  render(<ProvidersSettings />)
  const head = screen.getByRole('button', { name: new RegExp(`^${label}`) })
  if (head.getAttribute('aria-expanded') === 'false') fireEvent.click(head)
  const card = head.closest('section')
  if (!card) throw new Error(`No card of ${label}`)
  return card
}

test('the token limit shows what is typed and stores what is allowed', () => {
  render(<ProvidersSettings />)
  const field = screen.getByLabelText<HTMLInputElement>('Max output tokens')
  const stored = ['8', '80', '800', '8000'].map((typed) => {
    typeInto(field, typed)
    expect(field.value).toBe(typed)
    return settings().model.maxTokens
  })
  expect(stored).toEqual([256, 256, 800, 8000])
  typeInto(field, '70000')
  fireEvent.blur(field)
  expect(field.value).toBe('64000')
  expect(settings().model.maxTokens).toBe(64_000)
  typeInto(field, '')
  expect(settings().model).not.toHaveProperty('maxTokens')
  typeInto(screen.getByLabelText('Temperature'), '0.3')
  expect(settings().model.temperature).toBe(0.3)
})

test('another provider comes with a model of its own', () => {
  useAppStore.getState().updateSettings({ providers: { custom: { lastModels: ['mine'] } } })
  render(<ProvidersSettings />)
  const choose = (value: string) => {
    fireEvent.change(screen.getByLabelText('Provider'), { target: { value } })
    return settings().model.model
  }
  expect(['xai', 'custom', 'ollama'].map(choose)).toEqual([PROVIDER_PRESETS.xai.models[0], 'mine', ''])
})

test('the model in use is marked in the live list, which may spell it otherwise', () => {
  useAppStore.getState().updateSettings({
    model: { provider: 'anthropic', model: 'claude-sonnet-5.5' },
    providers: { anthropic: { lastModels: ['claude-opus-5-5', 'claude-sonnet-5-5'] } },
  })
  const marked = within(openCard('Anthropic')).getAllByRole('button', { pressed: true })
  expect(marked.map((button) => button.textContent)).toEqual(['claude-sonnet-5-5'])
})

test('an enabled provider brings its models, and its default becomes the model in use', async () => {
  useAppStore.getState().updateSettings({
    model: { provider: 'anthropic', model: 'claude-sonnet-5.5', reasoning: 'high', maxTokens: 800 },
    providers: { deepseek: { apiKey: 'sk-1…2345' } },
  })
  fakeBridge.answer({
    providerEnable: () => ({ ok: true, models: ['a', 'b'], adopt: true, defaultModel: 'a' }),
  })
  const card = openCard('DeepSeek')
  fireEvent.click(within(card).getByRole('switch'))
  await waitFor(() => expect(notice()).toBe('Provider enabled — model a selected'))
  expect(fakeBridge.calls('providerEnable')).toMatchObject([
    [
      'deepseek',
      {
        apiKey: 'sk-1…2345',
        baseUrl: 'https://api.deepseek.com/v1',
        active: { provider: 'anthropic', hasKey: false },
      },
    ],
  ])
  expect(settings().providers.deepseek).toMatchObject({ enabled: true, lastModels: ['a', 'b'] })
  expect(settings().model).toEqual({ provider: 'deepseek', model: 'a', reasoning: 'high', maxTokens: 800 })
})

test('a provider that cannot be asked is enabled with the models we know, and says so', async () => {
  fakeBridge.answer({ providerEnable: () => Promise.reject(new Error('boom')) })
  const card = openCard('DeepSeek')
  fireEvent.click(within(card).getByRole('switch'))
  const code = await within(card).findByText('ENABLE_UNAVAILABLE: boom')
  expect(code.parentElement?.textContent).toContain('Model list unavailable right now')
  expect(within(card).getByRole('switch').getAttribute('aria-checked')).toBe('true')
  // What we know is not what the provider has listed. Once it has, nothing is left to warn of.
  expect(within(card).getByText('Curated presets')).toBeTruthy()
  fakeBridge.answer({ providerVerify: () => ({ ok: true, models: ['deepseek-next'] }) })
  fireEvent.click(within(card).getByRole('button', { name: 'Verify' }))
  await within(card).findByText('Live list')
  expect(within(card).queryByText('ENABLE_UNAVAILABLE: boom')).toBeNull()
})

test('an answer holds for the key that was tried, and for no other', async () => {
  fakeBridge.answer({
    providerVerify: (_id, credentials) =>
      credentials?.apiKey === 'right'
        ? { ok: true, models: ['a'] }
        : { ok: false, models: [], error: 'HTTP 401' },
  })
  const card = openCard('DeepSeek')
  const field = within(card).getByLabelText('API key')
  const verify = within(card).getByRole('button', { name: 'Verify' })
  typeInto(field, 'wrong')
  fireEvent.click(verify)
  await within(card).findByText('HTTP 401')
  typeInto(field, ' right ')
  expect(within(card).queryByText('HTTP 401')).toBeNull()
  fireEvent.click(verify)
  // Still under way when the key changes once more.
  typeInto(field, 'other')
  await within(card).findByText('Live list')
  expect(within(card).queryByText(/^Connected/)).toBeNull()
})

test('a stored key is replaced as a whole, for its mask means that it stays', () => {
  useAppStore.getState().updateSettings({ providers: { deepseek: { apiKey: 'sk-1…2345' } } })
  const field = within(openCard('DeepSeek')).getByLabelText<HTMLInputElement>('API key')
  act(() => field.focus())
  expect([field.selectionStart, field.selectionEnd]).toEqual([0, field.value.length])
})

test('an address with a login is neither stored nor used, and the field says why', () => {
  const card = openCard('Custom')
  const field = within(card).getByLabelText<HTMLInputElement>('Base URL')
  typeInto(field, 'https://me:secret')
  typeInto(field, 'https://me:secret@host')
  expect(within(card).getByRole('alert').textContent).toMatch(/must not hold a name or password/)
  expect(JSON.stringify(settings())).not.toContain('secret')
  typeInto(field, '\u200elocalhost:11434 ')
  expect(within(card).queryByRole('alert')).toBeNull()
  expect(settings().providers.custom?.baseUrl).toBe('localhost:11434')
})

test('a provider without its key stays off and asks for the key', async () => {
  fakeBridge.answer({
    providerEnable: () => ({ ok: false, models: [], adopt: false, fieldErrors: { apiKey: 'MISSING_KEY' } }),
  })
  const card = openCard('DeepSeek')
  fireEvent.click(within(card).getByRole('switch'))
  expect((await within(card).findByRole('alert')).textContent).toBe(
    'An API key is required to enable this provider.',
  )
  expect(within(card).getByRole('switch').getAttribute('aria-checked')).toBe('false')
})

test('an own server is asked for its models once it has an address, and one of them is chosen', async () => {
  fakeBridge.answer({
    providerVerify: () => ({ ok: true, models: ['llama', 'qwen'] }),
    listModels: () => ({ ok: false, models: [], error: 'HTTP 401' }),
  })
  const card = openCard('Custom')
  const verify = within(card).getByRole<HTMLButtonElement>('button', { name: 'Verify' })
  expect(verify.disabled).toBe(true)
  typeInto(within(card).getByLabelText('Base URL'), 'http://localhost:8000')
  typeInto(within(card).getByLabelText('API key'), 'secret')
  fireEvent.click(verify)
  fireEvent.click(await within(card).findByRole('button', { name: 'qwen' }))
  expect(fakeBridge.calls('providerVerify')).toEqual([
    ['custom', { apiKey: 'secret', baseUrl: 'http://localhost:8000' }],
  ])
  expect(within(card).getByText('Connected (2)')).toBeTruthy()
  expect(settings().model).toMatchObject({ provider: 'custom', model: 'qwen' })
  expect(settings().providers.custom).toMatchObject({ apiKey: 'secret', lastModels: ['llama', 'qwen'] })

  fireEvent.click(within(card).getByRole('button', { name: 'Load live models' }))
  await within(card).findByText('HTTP 401')
  expect(within(card).getByRole('button', { name: 'qwen' })).toBeTruthy()
})

test('the way to the first key leads into its field', () => {
  render(<ProvidersSettings providersOnly />)
  act(() => fireEvent.click(screen.getByRole('button', { name: 'Add provider key' })))
  expect(document.activeElement).toBe(screen.getByLabelText('API key'))
})

test('where the system keeps no keys, a key is not called saved', async () => {
  fakeBridge.answer({ secStatus: () => ({ safeStorage: { available: false, backend: null } }) })
  useAppStore.getState().updateSettings({ providers: { deepseek: { apiKey: 'sk-1…2345' } } })
  const card = openCard('DeepSeek')
  await within(card).findByText('Key kept until you quit')
  expect(screen.getByText(/forgotten when VAVEDI closes/)).toBeTruthy()
  expect(screen.queryByText('Key saved locally', { selector: '.provider-state' })).toBeNull()
})

const depths = () => within(screen.getByLabelText('Reasoning depth')).getAllByRole('option')

test('the levels are those of the model, and none chosen is "Auto"', () => {
  const choose = (model: object) =>
    act(() =>
      useAppStore.getState().updateSettings({ model: { provider: 'anthropic', model: '', ...model } }),
    )
  render(<ProvidersSettings />)
  choose({ model: 'claude-opus-5.5' })
  const names = [
    'Auto',
    'Low — quick reasoning',
    'Medium — balanced',
    'High — hardest problems',
    'Extra high',
    'Max',
  ]
  expect(depths().map((option) => option.textContent)).toEqual(names)

  const field = screen.getByLabelText<HTMLSelectElement>('Reasoning depth')
  expect(field.value).toBe('')
  fireEvent.change(field, { target: { value: 'xhigh' } })
  expect(settings().model.reasoning).toBe('xhigh')
  choose({ model: 'claude-sonnet-4-6', reasoning: 'xhigh' })
  expect(field.value).toBe('high')
  fireEvent.change(field, { target: { value: '' } })
  expect(settings().model).not.toHaveProperty('reasoning')

  choose({ provider: 'xai', model: 'grok-build-0.1' })
  expect(screen.queryByLabelText('Reasoning depth')).toBeNull()
})

test('a level that the server has refused is not offered again', async () => {
  useAppStore.getState().updateSettings({ model: { provider: 'custom', model: 'mine', reasoning: 'high' } })
  fakeBridge.answer({
    effortLevels: (provider, model) => ({ provider, model, source: 'curated', param: '', levels: [] }),
  })
  render(<ProvidersSettings />)
  await waitFor(() => expect(screen.queryByLabelText('Reasoning depth')).toBeNull())
})
