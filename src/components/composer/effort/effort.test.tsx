/*
 * Drives the effort popover from its button and checks what reaches the settings. openFor puts a
 * model into the store, renders the control and opens it; the tests then press words or move a
 * slider.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import { openConversation } from '../../../../test/support/page/conversation.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { EffortControl } from './EffortControl.tsx'

const store = useAppStore.getState
const saved = () => store().settings.model.reasoning
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

const openFor = async (provider: 'zai', model: string, reasoning?: string) => {
  // The reasoning key is left out altogether when none is given, as it is for a model on "Auto".
  const settings = { ...store().settings, model: { provider, model, ...(reasoning && { reasoning }) } }
  act(() => useAppStore.setState({ settings }))
  render(<EffortControl />)
  press('Effort: standard')
  await screen.findByRole('dialog')
}

beforeEach(() => openConversation())

test('the run and its model have an effort each, and "Auto" saves none', async () => {
  await openFor('zai', 'glm-5.3')
  // In the order of the popover: the run's rail stands above the model's.
  const [run, depth] = screen.getAllByRole<HTMLInputElement>('slider')
  expect(depth?.parentElement?.textContent).toBe('AutoLowHighMax')
  press('High')
  expect(saved()).toBe('high')
  press('Auto')
  expect(store().settings.model).not.toHaveProperty('reasoning')
  // A slider's value is the index of a stop, so 1 is the second one, "deep".
  fireEvent.change(run as HTMLInputElement, { target: { value: '1' } })
  expect(store().settings.agent.effort).toBe('deep')
})

test('a level that the model lacks is shown as the nearest, and stays as it is until another is chosen', async () => {
  await openFor('zai', 'glm-5.3', 'medium')
  expect(screen.getByRole('button', { name: 'Low' }).getAttribute('aria-pressed')).toBe('true')
  press('Low')
  expect(saved()).toBe('medium')
})
