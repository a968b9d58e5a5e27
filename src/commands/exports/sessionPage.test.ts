/*
 * Runs the `exportPage` command against a fake bridge and checks which notice each answer leads
 * to.
 */
import { expect, test } from 'vitest'
import { openConversation } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { runCommand } from '../run.ts'

// The `null` row has neither a path nor an error text, so the general error stands in.
test.each([
  [{ ok: true, path: '/x/talk.html' }, 'Session exported — /x/talk.html'],
  [{ ok: false, canceled: true }, 'Export canceled'],
  [{ ok: false, error: 'The disk is full.' }, 'The disk is full.'],
  [null, 'Error'],
])('the page of a conversation is made of what was just said: %j', async (answer, notice) => {
  openConversation({ messages: [{ id: 'u', role: 'user', content: 'Hi', timestamp: 1 }] })
  fakeBridge.answer({ sessionExportHtml: () => answer })
  await runCommand('exportPage', useAppStore.getState())
  // Saving has to come first, or the page would lack the newest messages.
  expect(fakeBridge.called()).toEqual(['saveSession', 'sessionExportHtml'])
  expect(useAppStore.getState().notice).toBe(notice)
})
