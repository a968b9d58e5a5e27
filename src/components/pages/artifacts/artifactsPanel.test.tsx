/*
 * Drives the save button of the rendered panel through three outcomes in one test: a refused
 * write, a successful one, and no workspace. The refusal comes first because the saved name stays
 * on screen once a write has succeeded, which would spoil the check that none is shown.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { openConversation } from '../../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ArtifactsPanel } from './ArtifactsPanel.tsx'

/**
 * Reads the state afresh at each call, since a kept snapshot would miss later notices.
 */
const store = () => useAppStore.getState()

test('the proof is saved into the workspace, and a refusal is told', async () => {
  openConversation({
    title: 'Lamp',
    messages: [
      {
        id: 'r',
        role: 'tool',
        kind: 'tool_call',
        toolName: 'edit_file',
        content: '{"path":"a.ts"}',
        timestamp: 1,
      },
    ],
  })
  // Saving calls filesChanged after a write, so a stub stands in for it.
  useAppStore.setState({ filesChanged: vi.fn(async () => undefined) })
  render(<ArtifactsPanel />)
  screen.getByText('a.ts')
  const save = screen.getByRole('button', { name: 'Export shareable proof page (HTML)' })

  fakeBridge.answer({ writeFile: () => Promise.reject(new Error('DISK_FULL')) })
  // The async act lets the rejected promise settle and the notice land before the checks.
  await act(async () => void fireEvent.click(save))
  expect(store().notice).toContain('Could not export the proof page: ')
  expect(screen.queryByText(/^varova-proof-/)).toBeNull()

  fakeBridge.answer({ writeFile: () => true })
  await act(async () => void fireEvent.click(save))
  // The name is read from the screen and then reused, as it differs from run to run.
  const { textContent: name } = screen.getByText(/^varova-proof-[\d-]{16}\.html$/)
  expect(store().notice).toBe(`Proof page saved: ${name}`)
  expect(fakeBridge.calls('writeFile').at(-1)).toEqual([
    `/w/${name}`,
    expect.stringContaining('<li dir="ltr">a.ts'),
  ])

  // An empty path is falsy, which is what save tests for.
  act(() => useAppStore.setState({ workspace: '' }))
  await act(async () => void fireEvent.click(save))
  expect(store().notice).toBe('Open a workspace first — the proof page is saved into it.')
})
