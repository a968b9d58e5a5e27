/*
 * Checks the flow page from its pure helpers outward: draft faults, drafts made from a request,
 * spacing points, then the rendered panel. The panel tests answer bridge calls through
 * `fakeBridge` and write to the app's store directly, so a run passes from a click through
 * `sendMessage` and the `running` flag to `flowsMarkRun`.
 */
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { FlowRecord } from '../../../../shared/learned/flows.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { FlowsPanel } from './FlowsPanel.tsx'
import { spacingPoints } from './spacing.ts'
import { draftOf, flowFault } from './validate.ts'

const flow: FlowRecord = {
  id: 'f1',
  name: 'Daily check',
  prompt: 'Run the tests',
  scope: 'global',
  createdAt: 1,
  runCount: 2,
}

test.each([
  ['  ', 'x', 'flows.val.name'],
  ['n'.repeat(81), 'x', 'flows.val.nameLen'],
  ['New', ' \n', 'flows.val.prompt'],
  ['New', ` ${'x'.repeat(20_001)}`, 'flows.val.promptLen'],
  [' daily CHECK ', 'x', 'flows.duplicate'],
  ['New', ` ${'x'.repeat(20_000)}\n`, null],
])('a flow named %j: %#', (name, prompt, fault) => {
  // Lengths are taken after trimming: 20,000 letters between a space and a line break pass, 20,001
  // do not. Names are compared trimmed and in lower case.
  expect(flowFault({ name, prompt, scope: 'workspace' }, [flow])).toBe(fault)
  // With its own id `f1` the flow is left out of the search for duplicates, so it can keep its
  // name.
  expect(flowFault({ ...flow, prompt: 'other' }, [flow])).toBeNull()
})

test('a request that comes again becomes a flow with a short name and the whole text', () => {
  // Runs of whitespace shrink to one space before the cut at 40: "fix the " takes 8, five times
  // "build " makes 38, and "bu" fills the rest.
  const text = `fix  the\n${'build '.repeat(20)}`
  const { name, prompt, scope } = draftOf(text, '/w')
  expect([name, prompt, scope]).toEqual(['fix the build build build build build bu', text, 'workspace'])
})

test.each([
  [[], []],
  [[1000], []],
  [[1000, 5000], [[21, 3]]],
  [
    [0, 0, 0],
    [
      [2, 15],
      [40, 15],
    ],
  ],
  [
    [0, 4000, 6000, 5000],
    [
      [2, 3],
      [21, 9],
      [40, 15],
    ],
  ],
])('runs that began at %j', (starts, points) => {
  // For 0, 4000, 6000, 5000 the pauses are 4, 2 and 0 seconds, as a step back in time counts as
  // none. The longest lies at y 3, half of it at 9, none at 15. A single pause stands in the
  // middle, at x 21.
  expect(spacingPoints(starts)).toEqual(points)
})

test('a flow is sent with one click, and counted when its turn has ended', async () => {
  // The list is answered from this count, so "3 runs" can only appear once the run was marked and
  // the list loaded again.
  let runCount = 2
  fakeBridge.answer({
    flowsList: () => [{ ...flow, runCount }],
    flowsInfo: () => ({ suggestionTexts: [] }),
    flowsMarkRun: () => {
      runCount += 1
      return true
    },
  })
  const sendMessage = vi.fn(async () => {
    // The turn must begin before the sending resolves; otherwise the run would end as `no-turn`.
    useAppStore.setState({ running: true })
    return true
  })
  useAppStore.setState({ session: { id: 's', messages: [] } as never, sendMessage })
  render(<FlowsPanel />)
  const run = await screen.findByRole('button', { name: 'Run' })
  fireEvent.click(run)
  fireEvent.click(run)
  await screen.findByText('LAST SEND · running in chat')
  expect(fakeBridge.calls('flowsMarkRun')).toEqual([])
  act(() => useAppStore.setState({ running: false }))
  await screen.findByText('3 runs')
  screen.getByText('LAST SEND · chat run finished')
  // One entry for two clicks: the second came while the first run was still busy.
  expect(sendMessage.mock.calls).toEqual([['Run the tests']])
  expect(useAppStore.getState().notice).toBe('Flow started')
})

test('what the main half refuses stays in the editor, with the reason', async () => {
  fakeBridge.answer({
    flowsList: () => [],
    flowsInfo: () => ({ suggestionTexts: ['fix the build'] }),
    flowsSave: () => Promise.reject(new Error('Global flow limit reached (50). Delete one first.')),
  })
  render(<FlowsPanel />)
  fireEvent.click(await screen.findByRole('button', { name: 'fix the build' }))
  const editor = screen.getByRole('form', { name: 'New flow' })
  expect(screen.queryByText('No flows yet')).toBeNull()
  fireEvent.submit(editor)
  await within(editor).findByText('Error: Global flow limit reached (50). Delete one first.')
  expect(within(editor).getByLabelText<HTMLInputElement>('Name').value).toBe('fix the build')
  await waitFor(() =>
    expect(fakeBridge.calls('flowsSave')[0]?.[0]).toEqual({
      name: 'fix the build',
      prompt: 'fix the build',
      scope: 'global',
    }),
  )
})

test('what the chat has just saved as a flow stands in the list at once', async () => {
  const saved: Partial<FlowRecord>[] = []
  fakeBridge.answer({ flowsList: () => saved })
  useAppStore.setState({ flowSuggest: { text: 'Run the tests' } })
  render(<FlowsPanel />)
  await screen.findByText('No flows yet')
  // Added to the same array after the first load, so it shows only if the panel asks again.
  saved.push({ id: 'a', name: 'Tests', prompt: 'Run the tests', scope: 'global', runCount: 0 })
  act(() => useAppStore.getState().dismissFlowSuggest())
  await screen.findByText('Tests')
})

test('flows that cannot be read are not called missing', async () => {
  fakeBridge.answer({ flowsList: () => Promise.reject(new Error('EACCES')) })
  render(<FlowsPanel />)
  await screen.findByText('EACCES')
  expect(screen.queryByText('No flows yet')).toBeNull()
})
