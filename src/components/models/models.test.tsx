/*
 * Tests the picker through the rendered dialog and the real app store, and the grouping and
 * formatting functions directly. Most dialog tests go the same way: open sets the store and
 * renders, small helpers type, press keys or read rows, and the store or the page is then checked.
 * Answers of the bridge are set before open, because the loads start with the first render.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { ModelInfoReply } from '../../../shared/models/info.ts'
import type { ModelConfig } from '../../../shared/models/providers.ts'
import type { ProviderEntry } from '../../../shared/settings/settings.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { formatContextWindow, formatPricePerMillion } from '../../lib/format/models.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ModelPicker } from './ModelPicker.tsx'
import { knownGroups, routerRowsOf } from './pickerRows.ts'

/**
 * The getter itself, not a state: each call to store() reads what holds now.
 */
const store = useAppStore.getState

/**
 * Replaces the providers as a whole. Without a router entry there is no router key, so the live
 * list is not asked for.
 */
function open(model: ModelConfig, router?: ProviderEntry): void {
  const { settings } = store()
  const providers = { anthropic: { apiKey: '•••' }, ...(router && { openrouter: router }) }
  useAppStore.setState({ settings: { ...settings, model, providers }, modelPickerOpen: true })
  render(<ModelPicker />)
}

const filter = () => screen.getByRole('combobox')
const write = (value: string) => fireEvent.change(filter(), { target: { value } })
const press = (key: string) => fireEvent.keyDown(filter(), { key })
/**
 * A row is known by the text of its code element, which is the model id as listed.
 */
const idOf = (row: Element | null | undefined) => row?.querySelector('code')?.textContent
const active = () => idOf(document.querySelector('[aria-selected="true"]'))
/**
 * Rows that the filter leaves out stay in the document but hidden, and the role query skips hidden
 * elements.
 */
const shown = () => screen.getAllByRole('option').map(idOf)

const SONNET: ModelConfig = { provider: 'anthropic', model: 'claude-sonnet-5.5' }

// The columns are the case's name, the model before, what is typed in the filter, and the model
// expected after Enter.
test.each<[string, ModelConfig, string, ModelConfig]>([
  [
    'the level goes over, the rest does not',
    { ...SONNET, reasoning: 'high', temperature: 0.4 },
    'gpt-5.3-codex',
    { provider: 'openai', model: 'gpt-5.3-codex', reasoning: 'high' },
  ],
  [
    'a level that the model lacks becomes the nearest',
    { ...SONNET, reasoning: 'medium' },
    'glm-5.3-flashx',
    { provider: 'zai', model: 'glm-5.3-flashx', reasoning: 'low' },
  ],
  [
    'a model without levels gets none',
    { ...SONNET, reasoning: 'high' },
    'codestral-25-08',
    { provider: 'mistral', model: 'codestral-25-08' },
  ],
  [
    'the same model stays as it is',
    { ...SONNET, temperature: 0.4 },
    'claude-sonnet',
    { ...SONNET, temperature: 0.4 },
  ],
])('choosing: %s', (_, before, query, after) => {
  open(before)
  write(query)
  // Enter takes the active row: the model in use if the filter still finds it, else the first row
  // found. That is why "claude-sonnet" keeps the saved model.
  press('Enter')
  expect(store().settings.model).toEqual(after)
  expect(store().modelPickerOpen).toBe(false)
})

test('the model in use is marked, however it is written, and the arrows go round', () => {
  open(SONNET)
  // The settings write 5.5 and the list 5-5; modelKey makes them one model.
  expect(active()).toBe('claude-sonnet-5-5')
  expect(idOf(document.querySelector('.model-check svg')?.closest('[role=option]'))).toBe('claude-sonnet-5-5')
  write('grok')
  const grok = shown()
  expect(active()).toBe(grok[0])
  // From place 0 the step gives -1, and at(-1) is the last row. Down from there gives length %
  // length, which is 0 again.
  press('ArrowUp')
  expect(active()).toBe(grok.at(-1))
  press('ArrowDown')
  expect(active()).toBe(grok[0])
  write('nothing like it')
  // With no rows there is no active one, so the handler returns before it does anything.
  for (const key of ['End', 'ArrowDown', 'Enter']) press(key)
  expect(screen.getByText(/^No models match/).textContent).toBe('No models match "nothing like it"')
  expect(store().settings.model).toEqual(SONNET)
})

test('an own model is taken as it is typed, and never the marked row', () => {
  open(SONNET)
  const field = screen.getByLabelText('Custom model ID')
  fireEvent.change(field, { target: { value: ' my-org/m ' } })
  // A key event sent by hand does not submit the form, so this only shows that the list's own
  // Enter handling is not reached from here.
  fireEvent.keyDown(field, { key: 'Enter' })
  expect(store().settings.model).toEqual(SONNET)
  fireEvent.click(screen.getByText('Save'))
  expect(store().settings.model).toEqual({ provider: 'custom', model: 'my-org/m' })
})

test('one model has one row, whoever lists it', () => {
  const ids = (provider: 'anthropic' | 'openrouter', entry: ProviderEntry) =>
    knownGroups({ [provider]: entry }).flatMap(({ rows }) =>
      rows.filter((row) => row.provider === provider).map(({ model }) => model),
    )
  // The loaded claude-opus-5.5 is in the list already and adds no second row; claude-new is
  // unknown and goes to the end.
  expect(
    ids('anthropic', { lastModels: ['claude-opus-5.5', 'claude-new'], models: ['x'] }).slice(-3),
  ).toEqual(['claude-opus-5', 'claude-sonnet-5', 'claude-new'])
  expect(ids('openrouter', {}).filter((id) => id.includes('sonnet'))).toEqual(['anthropic/claude-sonnet-5.5'])
})

test('the router adds what it serves beside the known models; a wrong answer adds nothing', async () => {
  const row = (id: string) => ({ id, name: `The ${id}`, ctx: 0, free: false, price: {} })
  // Two of the four remain: the first is in the router's own group already, and b/new has the same
  // key as a/new, which came first.
  const rows = [row('anthropic/claude-sonnet-5.5'), row('a/new'), row('b/new'), row('c/other')]
  fakeBridge.answer({ openrouterLiveModels: () => rows })
  open(SONNET, { apiKey: '•••' })
  await screen.findByText('The a/new')
  expect(screen.getByRole('group', { name: 'OpenRouter — live catalog' }).textContent).toMatch(
    /^OpenRouter — live catalog2The a\/newa\/newThe c\/other/,
  )
  // An object around the list, a list with one entry that is no row, and null each count as empty.
  expect([{ rows }, [...rows, 'more'], null].map(routerRowsOf)).toEqual([[], [], []])
})

test('a row says what is known of its model, and nothing that is only assumed', async () => {
  const price = { input: 3, output: 15, unknown: false }
  const infos: Record<string, object> = {
    'claude-sonnet-5-5': { contextWindow: 1_048_576, ctxEstimated: false, price },
    'claude-opus-5-5': { contextWindow: 200_000, ctxEstimated: true, price: { ...price, unknown: true } },
    'qwen3-coder': { contextWindow: 256_000, ctxEstimated: false, price },
  }
  fakeBridge.answer({
    // A model without an entry is refused, which must not cost the others their figures.
    modelInfo: (id) => (infos[id] as ModelInfoReply) ?? Promise.reject(new Error('unknown')),
  })
  open(SONNET)
  await screen.findByText('1.05M')
  const figures = (id: string) =>
    screen.getByText(id).closest('[role=option]')?.querySelector('.model-figures')?.textContent
  // The second has an estimated window and an unknown price, so nothing is shown. The third has a
  // known price but a provider that needs no key, so only its window is.
  expect(Object.keys(infos).map(figures)).toEqual(['$3/$15/1M1.05M', '', '256K'])
  expect(screen.getByText('nvidia/nemotron-3.5-super-vl:free').closest('button')?.textContent).toContain(
    'FREE',
  )
})

test('a level is saved with the model, and Auto takes it away', () => {
  open({ ...SONNET, temperature: 0.4 })
  expect(screen.getByRole('radio', { name: 'Auto' }).getAttribute('aria-checked')).toBe('true')
  fireEvent.click(screen.getByRole('radio', { name: 'High' }))
  expect(store().settings.model).toEqual({ ...SONNET, temperature: 0.4, reasoning: 'high' })
  fireEvent.click(screen.getByRole('radio', { name: 'Auto' }))
  // The temperature has to outlast both clicks; only the level goes.
  expect(store().settings.model).toEqual({ ...SONNET, temperature: 0.4 })
})

test('windows and prices are written short', () => {
  expect([1_048_576, 200_000, 999].map(formatContextWindow)).toEqual(['1.05M', '200K', '999'])
  expect([3, 2.5, 1.234, 0.075].map(formatPricePerMillion)).toEqual(['3', '2.5', '1.23', '0.075'])
})
