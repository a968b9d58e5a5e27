/*
 * Renders the whole signature page against a fake bridge and checks what a user would see. Each
 * test first sets the bridge's answers, then renders, since the page asks for its data once it is
 * mounted. The findBy queries wait for those answers; the queryBy ones check at once that a text
 * is absent, so they come after a wait.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { SignaturePage } from './SignaturePage.tsx'

const meta = (id: string) => ({
  id,
  title: `Title ${id}`,
  createdAt: 1,
  updatedAt: 1,
  messageCount: 1,
  totalTokens: 0,
  totalCostUsd: 0,
})
const journal = (sessionId: string) => ({ file: `/j/${sessionId}`, sessionId, task: '', at: 1, events: 1 })

test('a conversation is replayed with its own journals and no others', async () => {
  fakeBridge.answer({
    loadSession: (id) => ({
      ...meta(id),
      todos: [],
      messages: [{ id: 'r', role: 'user', content: `Asked in ${id}`, timestamp: 1 }],
    }),
    // The one journal belongs to b, though journalRead would answer for any file. The outcome may
    // therefore show only once b is chosen.
    journalList: () => [journal('b')],
    journalRead: () => [{ type: 'finish', at: 2, outcome: 'completed' }],
  })
  useAppStore.setState({ sessions: [meta('a'), meta('b')] })
  render(<SignaturePage />)
  await screen.findByText('Asked in a')
  expect(screen.queryByText('outcome=completed')).toBeNull()
  fireEvent.change(screen.getByLabelText('Choose a recorded run'), { target: { value: 'b' } })
  await screen.findByText('Asked in b')
  await screen.findByText('outcome=completed')
  expect(screen.queryByText('Asked in a')).toBeNull()
})

test('what cannot be read is not called empty', async () => {
  const refuse = () => Promise.reject(new Error('EACCES'))
  fakeBridge.answer({ journalList: refuse, dnaGet: refuse })
  render(<SignaturePage />)
  await screen.findByText(/EACCES/)
  // This wording and that of the DNA check below are the openings of noSteps and noDna in TEXTS.
  // Change them together, or the absence proves nothing.
  expect(screen.queryByText(/Nothing to replay/)).toBeNull()
  fireEvent.click(screen.getByRole('tab', { name: 'DNA AUTOPSY' }))
  await screen.findByText(/EACCES/)
  expect(screen.queryByText(/No learned facts/)).toBeNull()
})
