/*
 * Tests the docks by rendering them against the app's store and a fake bridge, which gives
 * prepared answers and records the calls made to it. Most tests put a state into the store, render
 * one dock, act as a user would, and then check the text drawn, the store's notice or the recorded
 * calls. The relative time is tested as a plain function.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { openConversation } from '../../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import type { PlanProposal, ProofGate } from '../../../store/state/conversation.ts'
import { GoalBanner } from './GoalBanner.tsx'
import { PlanCard } from './PlanCard.tsx'
import { ProofRibbon } from './ProofRibbon.tsx'
import { ReviewDock } from './ReviewDock.tsx'
import { relativeStep } from './relativeStep.ts'
import { SessionTimeline } from './SessionTimeline.tsx'

const plan: PlanProposal = { title: 'Ship', steps: ['One', 'Two', 'Three'], risks: ['Late'], raw: 'x' }
/**
 * Drops the first argument of each call, so that what is left is the decision and, where there is
 * one, its note: ['revise', '1 step less'].
 */
const answers = () => fakeBridge.calls('agentPlanApprove').map(([, ...answer]) => answer)
/**
 * The async act also waits for promises that the key's handler has started, so the next check sees
 * their outcome.
 */
const press = (element: Element, key: string) => act(async () => void fireEvent.keyDown(element, { key }))
const todos = (...done: boolean[]) =>
  done.map((isDone, at) => ({
    id: `${at}`,
    content: 'x',
    status: isDone ? ('completed' as const) : ('pending' as const),
  }))

beforeEach(() => {
  openConversation()
  fakeBridge.answer({ agentPlanApprove: () => undefined })
})

test('a plan is answered by the keys of its card, and by no others', async () => {
  useAppStore.setState({ planProposal: plan, running: true })
  render(
    <>
      <PlanCard />
      <input aria-label="composer" />
    </>,
  )
  const card = screen.getByRole('region', { name: 'Plan ready' })
  // A card that took the focus on arrival would catch keys meant for the composer.
  expect(card.contains(document.activeElement)).toBe(false)
  expect(card.textContent).toContain('3 steps')
  await press(screen.getByLabelText('composer'), '1')
  expect(answers()).toEqual([])

  // This key opens the field for changes. From there on a 1 is text and must not approve the plan,
  // although the field lies within the card.
  await press(card, '3')
  const field = screen.getByPlaceholderText('What should change in this plan?')
  await press(field, '1')
  // Blanks alone are no request: nothing is sent. Real text is sent trimmed.
  fireEvent.change(field, { target: { value: '  ' } })
  await act(async () => void fireEvent.submit(field))
  expect(answers()).toEqual([])
  fireEvent.change(field, { target: { value: ' 1 step less ' } })
  await act(async () => void fireEvent.submit(field))
  expect(answers()).toEqual([['revise', '1 step less']])

  // A different raw text makes it another plan, so the field opened for the former one must be
  // gone.
  act(() => useAppStore.setState({ planProposal: { ...plan, raw: 'y' } }))
  expect(screen.queryByRole('textbox', { name: /change/ })).toBe(null)
  await press(screen.getByRole('region'), '2')
  expect(answers().at(-1)?.[0]).toBe('manual')
  expect(screen.queryByRole('region')).toBe(null)
})

// A given percentage wins over the tasks: at 10 with three of four done the meter fills to 10%,
// and without it to 75%. 130 is held at 100%. With neither percentage nor tasks, a sliver of 6%
// still shows.
test.each([
  [130, [], '100%DONE', '100%'],
  [undefined, [], '—ACTIVE', '6%'],
  [10, [true, true, true, false], '3/4ACTIVE', '10%'],
  [undefined, [true, true, true, false], '3/4ACTIVE', '75%'],
])('a goal at %s with tasks done %s shows %s', (pct, done, text, width) => {
  useAppStore.setState({ activeGoal: { goal: 'Ship', ...(pct && { pct }) }, todos: todos(...done) })
  render(<GoalBanner />)
  const banner = screen.getByRole('status')
  expect(banner.textContent).toBe(`GoalShip${text}`)
  expect(banner.querySelector<HTMLElement>('.meter > span')?.style.inlineSize).toBe(width)
})

test('the proof is copied as a sentence', async () => {
  // The ribbon reads only the id and tone of a gate, so the rest is filler and the cast lets it
  // pass.
  const gates = ['ok', 'ok', 'bad'].map((tone, at) => ({ id: `${at}`, tone, detail: '', at })) as unknown[]
  const writeText = vi.fn(async () => {})
  vi.stubGlobal('navigator', { ...navigator, clipboard: { writeText } })
  useAppStore.setState({
    proofVisible: true,
    proof: { status: 'failed', gates: gates as ProofGate[], updatedAt: 1, mutation: null },
  })
  render(<ProofRibbon />)
  await act(async () =>
    screen.getByRole('button', { name: 'proof evidence: 2 passed / 1 failed / 0 warnings' }).click(),
  )
  expect(writeText).toHaveBeenCalledWith(
    'VAVEDI proof: 3 gates recorded — 2 passed, 1 failed, 0 inconclusive. Status: failed.',
  )
  expect(useAppStore.getState().notice).toBe('Evidence summary copied')
  // The stubbed navigator is global and would otherwise stay in place for the tests that follow.
  vi.unstubAllGlobals()
})

test('a checkpoint is restored by a second click, and never while the agent writes', async () => {
  // The bridge lists the newest first. Of these 20 the timeline takes the first 12 and turns them
  // round, so step 11 comes first and step 0 stands last.
  const steps = Array.from({ length: 20 }, (_, at) => ({
    id: `${at}`,
    label: `step ${at}`,
    at: 1,
    fileCount: 1,
  }))
  fakeBridge.answer({
    cpList: () => steps,
    cpCreate: () => ({}),
    cpRestore: () => ({ restored: -1, skipped: 0 }),
  })
  await act(async () => void render(<SessionTimeline />))
  const chips = screen.getAllByRole<HTMLButtonElement>('button')
  expect(chips.map((chip) => chip.querySelector('span')?.textContent)).toEqual(
    steps
      .slice(0, 12)
      .reverse()
      .map(({ label }) => label),
  )
  const newest = chips.at(-1)
  act(() => newest?.click())
  expect(screen.getByRole('alertdialog').textContent).toContain('Restore “step 0”?')
  // A run that begins takes the open question away and disables the steps.
  act(() => useAppStore.setState({ running: true }))
  expect(screen.queryByRole('alertdialog')).toBe(null)
  expect(newest?.disabled).toBe(true)
  act(() => useAppStore.setState({ running: false }))
  // The choice made before the run was only hidden, not forgotten, so this click counts as the
  // second one and restores.
  await act(async () => newest?.click())
  expect(fakeBridge.calls('cpRestore')).toEqual([['/w', '0']])
  expect(useAppStore.getState().notice).toBe('Checkpoint restored')

  // The fake bridge returns this same array, so the new entry shows up at the next reading, which
  // the change of running sets off.
  steps.unshift({ id: 'new', label: 'Before rewind', at: 2, fileCount: 1 })
  await act(async () => useAppStore.setState({ running: true }))
  expect(screen.getAllByRole('button').at(-1)?.textContent).toContain('Before rewind')

  act(() => useAppStore.getState().updateSettings({ checkpointsEnabled: false }))
  expect(screen.queryByRole('region')).toBe(null)
})

// Units are rounded down: 90 minutes are 1 h, 50 hours are 2 d. A full minute is the least that
// counts.
test.each([
  [59_000, null],
  [60_000, { count: 1, unit: 'm' }],
  [90 * 60_000, { count: 1, unit: 'h' }],
  [50 * 3_600_000, { count: 2, unit: 'd' }],
])('%s ms ago', (ms, expected) => {
  expect(relativeStep(ms)).toEqual(expected)
})

test('a review names each finding, until it is put away', () => {
  const findings = [
    { severity: 'critical', file: 'a.ts', line: 0, note: 'Boom' },
    { severity: 'info', file: 'b.ts', note: 'Hm' },
  ]
  useAppStore.setState({ lastReview: { findings: findings as never, summary: 'Two' } })
  render(<ReviewDock />)
  expect(screen.getByRole('region').textContent).toBe('REVIEWTwo2 FINDINGSCRITa.ts:0BoomNITb.tsHm')
  act(() => screen.getByRole('button', { name: 'Dismiss review' }).click())
  expect(screen.queryByRole('region')).toBe(null)
})
