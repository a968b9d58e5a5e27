/*
 * Checks the pure helpers for jobs first, then the whole page against a fake bridge. The bridge
 * works on the `jobs` list of this file, so a test fills that list, renders the page, acts as a
 * user would and looks at what the list holds afterwards. The store outlives a single test, which
 * is why its workspace and jobs are set again before each one.
 */
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ScheduleJob, ScheduleJobInput } from '../../../../shared/schedule.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { faultOf, inputOf, jobsByNextRun, newForm, nextJobOf, triggerAddress } from './jobs.ts'
import { SchedulePage } from './SchedulePage.tsx'

/**
 * Jobs made here share their prompt and cron unless `more` says otherwise; the test with the twin
 * depends on that.
 */
const job = (id: string, more: Partial<ScheduleJob> = {}): ScheduleJob => ({
  id,
  name: 'Digest',
  prompt: 'Sum up',
  workspace: '/w',
  cron: '0 9 * * *',
  mode: 'read',
  enabled: true,
  createdAt: 1,
  ...more,
})

test('the countdown is for the first job that is on and has a time', () => {
  const jobs = [
    job('never'),
    job('late', { nextRun: 9 }),
    job('off', { nextRun: 2, enabled: false }),
    job('webhook'),
  ]
  // `never` and `webhook` have no time and count as `Infinity`. Subtracting the two gives NaN,
  // which the sort turns into 0, so they keep the order they came in.
  const sorted = jobsByNextRun(jobs)
  expect(sorted.map(({ id }) => id)).toEqual(['off', 'late', 'never', 'webhook'])
  // `off` is sorted first with 2, but it is not enabled, so the search goes on to 9.
  expect(nextJobOf(sorted)?.id).toBe('late')
})

// Each row holds the changes to a valid form, the open folder and the key of the expected text,
// where null means no fault. The 31st of February passes: the check is about the form of the
// expression, not whether that day ever comes.
test.each([
  [{ name: ' ' }, '/w', 'sched.required'],
  [{}, '', 'misc.notify.noWorkspace'],
  // Blanks are a folder that was typed, not an empty field.
  [{ workspace: ' ' }, '/w', 'misc.notify.noWorkspace'],
  [{ cron: '0 25 * * *' }, '/w', 'sch.badCron'],
  [{ cron: '0 0 31 2 *' }, '/w', null],
  [{ cron: '@Midnight' }, '/w', null],
])('a job with %o in "%s": %s', (some, folder, fault) => {
  const input = inputOf({ ...newForm(''), name: 'a', prompt: 'b', ...some }, folder)
  expect(faultOf(input)).toBe(fault)
  expect(input.cron).not.toMatch(/midnight/i)
})

const webhook = {
  url: 'http://127.0.0.1:7681/trigger/<jobId>',
  token: 'top-secret',
  listening: true,
  port: 7681,
  error: null,
}

// The slash in `a/b` has to be encoded, or the id would become two parts of the path.
test('the address of a job holds its id and the token', () => {
  expect(triggerAddress(webhook, 'a/b')).toBe('http://127.0.0.1:7681/trigger/a%2Fb?token=top-secret')
})

/**
 * The answers below read this variable when they are called, so a test can assign its own list
 * before it renders.
 */
let jobs: ScheduleJob[] = []
beforeEach(() => {
  jobs = []
  fakeBridge.answer({
    scheduleList: () => jobs,
    scheduleAdd: (input: ScheduleJobInput) => {
      // Plays a scheduler that refuses a job; the list stays as it was.
      if (input.workspace === '/gone') throw new Error('WORKSPACE_NOT_FOUND')
      // The id comes from the length of the list: with two jobs there, the next is `new2`.
      jobs = [...jobs, job(`new${jobs.length}`, input as Partial<ScheduleJob>)]
    },
    scheduleRemove: (id) => {
      jobs = jobs.filter((one) => one.id !== id)
      return true
    },
    scheduleRunNow: () => ({ ok: true }),
    scheduleWebhook: () => webhook,
  })
  useAppStore.setState({ workspace: '/w', scheduledJobs: [] })
})
afterEach(() => vi.restoreAllMocks())

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const told = vi.fn()

test('a refused change keeps the old job, even beside its twin; an accepted one takes its place', async () => {
  useAppStore.setState({ notify: told })
  // The twin has the same prompt and cron as the edited job. `saveJob` must not take it for the
  // new one, or it would remove `a` after a refusal.
  jobs = [job('a'), job('twin')]
  render(<SchedulePage />)
  await screen.findAllByText('Digest')
  fireEvent.click(screen.getAllByRole('button', { name: 'Edit job' })[0] as HTMLElement)
  const folder = screen.getByLabelText('Workspace')
  fireEvent.change(folder, { target: { value: '/gone' } })
  press('Save changes')
  await waitFor(() => expect(told).toHaveBeenLastCalledWith('Update failed — the original job was kept'))
  expect(jobs.map(({ id }) => id)).toEqual(['a', 'twin'])

  fireEvent.change(folder, { target: { value: '/w2' } })
  // The editor stays open after the refusal. A click on a disabled button does nothing, so the
  // second save waits until the button is enabled.
  await waitFor(() =>
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Save changes' }).disabled).toBe(false),
  )
  press('Save changes')
  await waitFor(() => expect(screen.queryByRole('form')).toBeNull())
  // `new2` was added while `a` was still there, hence the number; `a` was removed after that.
  expect(jobs.map(({ id, workspace }) => [id, workspace])).toEqual([
    ['twin', '/w'],
    ['new2', '/w2'],
  ])
})

test('a template fills the editor, in the language of the window, and leaves the folder that was chosen', async () => {
  render(<SchedulePage />)
  await screen.findByText('No scheduled jobs yet')
  fireEvent.click(screen.getAllByRole('button', { name: 'Add job' })[0] as HTMLElement)
  fireEvent.change(screen.getByLabelText('Workspace'), { target: { value: '/mine' } })
  // The language changes while the editor is open, so the template's name must follow the window
  // and not the moment of opening.
  act(() => useAppStore.setState((s) => ({ settings: { ...s.settings, language: 'ar' } })))
  fireEvent.click(screen.getByRole('button', { name: /قوالب/ }))
  fireEvent.click(screen.getByRole('button', { name: /فحص المخاطر اليومي/ }))
  const fields = within(screen.getByRole('form')).getAllByRole<HTMLInputElement>('textbox')
  // In the order of the fields: name, folder, prompt and cron. The folder typed before is kept,
  // and the prompt stays English.
  expect(fields.map(({ value }) => value)).toEqual([
    'فحص المخاطر اليومي',
    '/mine',
    expect.stringMatching(/^READ-ONLY analysis — .*evidence is thin\.$/),
    '0 10 * * *',
  ])
})

// Giving up an edit drops the id from the form. If it stayed, saving the template would replace
// `a` and leave one job, not two.
test('a template that is picked after an edit was given up makes a job of its own', async () => {
  jobs = [job('a')]
  render(<SchedulePage />)
  await screen.findAllByText('Digest')
  press('Edit job')
  fireEvent.click(
    within(screen.getByRole('form')).getAllByRole('button', { name: 'Cancel' })[0] as HTMLElement,
  )
  fireEvent.click(screen.getByRole('button', { name: /^Templates/ }))
  fireEvent.click(screen.getByRole('button', { name: /Daily risk scan/ }))
  fireEvent.submit(screen.getByRole('form'))
  await waitFor(() => expect(screen.queryByRole('form')).toBeNull())
  expect(jobs.map(({ name }) => name)).toEqual(['Digest', 'Daily risk scan'])
})

test('a list that cannot be read is not called empty, and the token is never shown', async () => {
  // Replaces the answer for the list alone; the webhook still answers, as the listener text below
  // shows.
  fakeBridge.answer({
    scheduleList: () => {
      throw new Error('EACCES')
    },
  })
  const { container } = render(<SchedulePage />)
  expect((await screen.findByRole('alert')).textContent).toContain('EACCES')
  expect(screen.queryByText('No scheduled jobs yet')).toBeNull()
  await screen.findByText('LISTENER READY')
  // The whole markup is searched, so a token in a tooltip or another attribute would be found too.
  expect(container.innerHTML).toContain('?token=…')
  expect(container.innerHTML).not.toContain('top-secret')
})
