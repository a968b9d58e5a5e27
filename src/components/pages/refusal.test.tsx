/*
 * Makes the loading call of each listed page fail and checks that the page shows the error in an
 * alert with a way to refresh, and nowhere claims to be empty.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { Bridge } from '../../../shared/bridge/index.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import type { Surface } from '../../store/state/view.ts'
import { SURFACES } from '../shell/views.ts'

/**
 * Matches phrases such as "No sessions", "Nothing yet", "is empty" and a count of "(0)", in
 * capitals or not.
 */
const EMPTY = /\b(?:no|nothing) (?:sessions|jobs|servers|flows|skills|subagents|yet|to)\b|is empty|\(0\)/i

test.each<[Surface, keyof Bridge]>([
  ['sessions', 'listSessions'],
  ['mcp', 'mcpServersGet'],
  ['usage', 'appMetrics'],
  ['dna', 'dnaGet'],
  ['flows', 'flowsList'],
  ['skills', 'skillsManagerList'],
  ['library', 'libraryList'],
  ['prompts', 'promptsList'],
  ['subagents', 'subagentsList'],
  ['signature', 'journalList'],
])('%s says that it could not read, and never that it is empty', async (view, member) => {
  fakeBridge.answer({ [member]: () => Promise.reject(new Error('EIO')) })
  // A view that is not registered renders nothing, so the search for the error below fails the
  // test.
  const Page = SURFACES.views.find((one) => one.view === view)?.page ?? (() => null)
  await act(async () => void render(<Page />))
  expect((await screen.findByText(/EIO/)).closest('[role="alert"]')?.textContent).toContain('Refresh')
  expect(document.body.textContent).not.toMatch(EMPTY)
})
