/*
 * Tests the saving rules on saveDraft directly and the rest through the rendered page, both
 * against a fake bridge. The helper library() logs saves and deletions in the order they arrive,
 * because that order decides what is lost when a step fails. The page tests click and type by role
 * and label, then check the log, the stores or the screen.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { SavedPrompt } from '../../../../shared/learned/prompts.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useToasts } from '../../../lib/toasts.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { saveDraft } from './library.ts'
import { PromptsPanel } from './PromptsPanel.tsx'

/**
 * The id is the name in small letters, which is why the logs below say "delete review" for the
 * prompt "Review".
 */
const prompt = (name: string, text = 'Look closely'): SavedPrompt => ({
  id: name.toLowerCase(),
  name,
  text,
  createdAt: 1,
  updatedAt: 1,
})
/**
 * P0 to P199, exactly as many as LIBRARY_SIZE in library.ts. If that limit changes, this number
 * has to follow, or the cases for a full library test an ordinary one.
 */
const full = Array.from({ length: 200 }, (_, at) => prompt(`P${at}`))

/** A library that keeps what it is told, and tells in which order. */
function library({ refuses }: { refuses?: string } = {}) {
  // The caller gets this very array, which goes on filling while the test runs.
  const done: string[] = []
  fakeBridge.answer({
    promptsSave: (name, text) => {
      done.push(`save ${name}`)
      // A refused save is logged too, and comes back as an answer, not as a thrown error.
      return name === refuses
        ? { ok: false, error: 'storage_failed' }
        : { ok: true, item: prompt(name, text) }
    },
    promptsDelete: (id) => {
      done.push(`delete ${id}`)
      return { ok: true }
    },
  })
  return done
}

// Each case gives the typed name, the edited prompt, the library and the expected calls. "REVIEW"
// for "Review" is no renaming, so nothing is deleted. In the full library "Audit" would be number
// 201, so P0 goes first; "P7" is already there and takes no further place, so the save comes first
// and P0 is deleted only afterwards.
test.each([
  ['a new one', 'New', undefined, [], ['save New']],
  ['the same name in other letters', 'REVIEW', prompt('Review'), [], ['save REVIEW']],
  ['another name', 'Audit', prompt('Review'), [], ['save Audit', 'delete review']],
  ['another name in a full library', 'Audit', full[0], full, ['delete p0', 'save Audit']],
  ['the name of another in a full library', 'P7', full[0], full, ['save P7', 'delete p0']],
])('saving %s', async (_, name, edited, prompts, steps) => {
  const done = library()
  await saveDraft({ name, text: 'x' }, edited, prompts)
  expect(done).toEqual(steps)
})

test('a renamed prompt of a full library comes back when it cannot be saved', async () => {
  const done = library({ refuses: 'Audit' })
  // The refusal is still reported, even though the old prompt has been put back.
  expect(await saveDraft({ name: 'Audit', text: 'x' }, full[0], full)).toEqual({ error: 'storage_failed' })
  expect(done).toEqual(['delete p0', 'save Audit', 'save P0'])
})

test('a prompt goes to the composer as an order, and a deleted one can be had back', async () => {
  const done = library()
  // Adds the list to the answers already given by library(), whose log is still read at the end.
  // The blanks around the text show that the wrapped form is trimmed.
  fakeBridge.answer({ promptsList: () => [prompt('Review', ' Look closely ')] })
  render(<PromptsPanel />)
  // Focus makes the row active; before that its action buttons are not rendered.
  fireEvent.focus(await screen.findByRole('button', { name: 'Review' }))

  fireEvent.click(screen.getByRole('button', { name: 'Use with AI (followed instruction)' }))
  expect(useAppStore.getState().composerInsert?.text).toMatch(/^\[SAVED PROMPT.*\]\nLook closely\n\[\/SAVED/)
  expect(screen.getByRole('status').textContent).toBe('inserted')

  fireEvent.click(screen.getByRole('button', { name: 'Delete' }))
  await waitFor(() => expect(useToasts.getState().at(-1)?.title).toBe('Prompt deleted'))
  // Only the page is rendered here, not the toasts, so the undo is called straight from their
  // store. The awaited act lets the save and the reload finish before the log is compared.
  await act(async () => useToasts.getState().at(-1)?.onAction?.())
  expect(done).toEqual(['delete review', 'save Review'])
})

test('a prompt is written and saved, and the page goes on', async () => {
  const done = library()
  render(<PromptsPanel />)
  // An empty library shows this button twice, in the header and in the empty state, so a query for
  // a single one would throw.
  fireEvent.click((await screen.findAllByRole('button', { name: 'New prompt' }))[0] as Element)
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Audit' } })
  fireEvent.change(screen.getByLabelText('Prompt text'), { target: { value: 'Look twice' } })
  fireEvent.click(screen.getByRole('button', { name: 'Save to library' }))
  // The editor closes only after a successful save, so its absence shows that the save went
  // through.
  await waitFor(() => expect(screen.queryByLabelText('Prompt text')).toBeNull())
  expect(screen.getByText('Prompt Library')).toBeTruthy()
  expect(done).toEqual(['save Audit'])
})

test('a library that cannot be read is not called empty', async () => {
  fakeBridge.answer({ promptsList: () => Promise.reject(new Error('EACCES')) })
  render(<PromptsPanel />)
  // The text is the error followed directly by the label of the refresh button.
  expect((await screen.findByRole('alert')).textContent).toBe('EACCESRefresh')
  expect(screen.queryByText('The library is empty')).toBeNull()
})

test('what is typed waits for whoever opens another prompt or page, until it is given up', async () => {
  fakeBridge.answer({ promptsList: () => [prompt('Review')] })
  const { unmount } = render(<PromptsPanel />)
  const text = () => screen.getByLabelText<HTMLTextAreaElement>('Prompt text')
  const begin = async () =>
    fireEvent.click((await screen.findAllByRole('button', { name: 'New prompt' }))[0] as HTMLElement)
  // The list has to be there first, since its row is clicked further down.
  await screen.findByRole('button', { name: 'Review' })
  await begin()
  fireEvent.change(text(), { target: { value: 'A long text' } })
  fireEvent.click(screen.getByRole('button', { name: 'Review' }))
  // The other prompt opens with its own text; the unfinished new one is kept apart from it.
  expect(text().value).toBe('Look closely')
  unmount()

  render(<PromptsPanel />)
  await begin()
  // The typing has outlived the unmounting of the whole page.
  expect(text().value).toBe('A long text')
  // Header and form both offer Cancel while the editor is open, and both end in the same close,
  // which drops the typing.
  fireEvent.click(screen.getAllByRole('button', { name: 'Cancel' })[0] as HTMLElement)
  await begin()
  expect(text().value).toBe('')
})
