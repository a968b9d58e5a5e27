/*
 * Checks the two pure functions behind the approval card: which form a request gets, and what a
 * key says to that form. Both tables build their request from one plain command and change only
 * what the case is about. The key cases send real DOM events, because the answer also depends on
 * the element that was pressed in.
 */
import { expect, test } from 'vitest'
import type { PendingApproval } from '../../store/state/conversation.ts'
import { approvalForm, approvalKeyAction } from './approval.ts'

/**
 * Choices and allowText are left out on purpose: a question without either is one of the engine's
 * own and gets yes and no.
 */
const request = (more: Partial<PendingApproval>): PendingApproval => ({
  requestId: 'r',
  kind: 'command',
  title: '',
  detail: '',
  ...more,
})
/**
 * The order counts, since arrays are compared place by place. A dangerous command differs from a
 * harmless one by having "deny" first.
 */
const all = ['allow', 'deny', 'always', 'always_session', 'never']

test.each<[string, Partial<PendingApproval>, object]>([
  ['a command', {}, { actions: all, takesScope: true }],
  ['what no rule can stand for', { onceOnly: true }, { actions: ['allow', 'deny', 'never'] }],
  [
    'a dangerous command',
    { onceOnly: true, isDangerous: true },
    { actions: ['deny', 'allow', 'never'], isDangerous: true },
  ],
  ['a file without a path', { kind: 'write' }, { actions: all, takesScope: false }],
  ['a repeated call', { kind: 'doom_loop' }, { actions: ['allow', 'deny', 'always'] }],
  ['a spent budget', { kind: 'question' }, { actions: ['allow', 'deny'], takesText: false }],
  ['a question', { kind: 'question', choices: [], allowText: true }, { actions: [], takesText: true }],
  [
    'a question with choices alone',
    { kind: 'question', choices: ['x', 'y'], allowText: false },
    { actions: [], choices: ['x', 'y'], takesText: false },
  ],
  [
    'a question with no way to answer',
    { kind: 'question', choices: [], allowText: false },
    { takesText: true },
  ],
  ['a server', { kind: 'mcp_elicitation', allowText: true }, { actions: ['allow', 'deny'], takesText: true }],
  [
    'a sign-in',
    { kind: 'mcp_elicitation', allowText: true, isSignIn: true },
    { kind: 'question', buttons: [{ text: 'chat.signIn' }, { text: 'chat.signInCancel' }], takesText: false },
  ],
  [
    'the new definition of a tool',
    { kind: 'mcp_elicitation', allowText: true, isReview: true },
    {
      kind: 'request',
      buttons: [{ text: 'chat.acceptDefinition' }, { text: 'chat.refuseDefinition' }],
      takesText: false,
    },
  ],
])('%s gets its form', (_, more, expected) => {
  const form = approvalForm(request(more))
  // The actions are added as a plain list to keep the table short. Fields that a case does not
  // name are not checked.
  expect({ ...form, actions: form.buttons.map(({ action }) => action) }).toMatchObject(expected)
})

/**
 * Two choices and no buttons: "2" picks y, "3" finds no choice, and Enter has nothing to allow.
 */
const two: Partial<PendingApproval> = { kind: 'question', choices: ['x', 'y'], allowText: true }
// On a focused button Enter is left to that button, while Backspace still denies. Shift is no
// obstacle, as "A" is read as "a", but Ctrl is.
test.each<[string, KeyboardEventInit, Partial<PendingApproval>, string, object | null]>([
  ['Enter', {}, {}, '<p>', { action: 'allow' }],
  ['Enter', {}, {}, '<button>', null],
  ['Backspace', {}, {}, '<button>', { action: 'deny' }],
  ['A', { shiftKey: true }, {}, '<p>', { action: 'always' }],
  ['n', {}, {}, '<p>', { action: 'never' }],
  ['a', { ctrlKey: true }, {}, '<p>', null],
  ['Enter', { repeat: true }, {}, '<p>', null],
  ['a', {}, {}, '<input>', null],
  ['a', {}, {}, '<div contenteditable="true"><p></p></div>', null],
  ['2', {}, two, '<p>', { action: 'answer', text: 'y' }],
  ['3', {}, two, '<p>', null],
  ['Enter', {}, two, '<p>', null],
  ['a', {}, { kind: 'question' }, '<p>', null],
])('%s with %j on %j, pressed in %s', (key, init, more, markup, expected) => {
  document.body.innerHTML = markup
  // Stays undefined if the event is never heard, which differs from null, so the cases without an
  // answer also prove that the key was looked at.
  let said: unknown
  const hear = (event: KeyboardEvent) => {
    said = approvalKeyAction(event, approvalForm(request(more)))
  }
  // Removed after one event, so that no listener of an earlier case is left to hear the next.
  document.addEventListener('keydown', hear, { once: true })
  const target = document.querySelector('body > * > *, body > *')
  // The listener sits on the document, and only a bubbling event gets there from the element.
  target?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, ...init }))
  expect(said).toEqual(expected)
})
