import type { PermissionDecisionAction } from '../../../shared/run/vocabulary.ts'
import { isTyping } from '../../lib/typing.ts'
import type { PendingApproval } from '../../store/state/conversation.ts'

export interface ApprovalButton {
  action: PermissionDecisionAction
  /** The key of its text in the dictionary. */
  text: string
  /** What presses it from anywhere outside a field. */
  keyCap?: string
}

/** What a request lets the user say. */
export interface ApprovalForm {
  kind: 'loop' | 'question' | 'request'
  buttons: readonly ApprovalButton[]
  choices: readonly string[]
  takesText: boolean
  /** A rule that is remembered can be typed. */
  takesScope: boolean
  isDangerous: boolean
}

const ALLOW: ApprovalButton = { action: 'allow', text: 'chat.allowOnce', keyCap: '↵' }
const DENY: ApprovalButton = { action: 'deny', text: 'chat.deny', keyCap: '⌫' }
const LOOP: readonly ApprovalButton[] = [
  ALLOW,
  { action: 'deny', text: 'chat.doom.stop', keyCap: '⌫' },
  { action: 'always', text: 'chat.doom.always', keyCap: 'A' },
]
const REMEMBERED: readonly ApprovalButton[] = [
  { action: 'always', text: 'chat.approveAlways', keyCap: 'A' },
  { action: 'always_session', text: 'chat.approveSession' },
  { action: 'never', text: 'chat.rejectAlways', keyCap: 'N' },
]
/** Both hold until the server changes the tool again. */
const REVIEW: readonly ApprovalButton[] = [
  { ...ALLOW, text: 'chat.acceptDefinition' },
  { ...DENY, text: 'chat.refuseDefinition' },
]
const SIGN_IN: readonly ApprovalButton[] = [
  { ...ALLOW, text: 'chat.signIn' },
  { ...DENY, text: 'chat.signInCancel' },
]
const ALLOWS_LATER: ReadonlySet<PermissionDecisionAction> = new Set(['always', 'always_session'])

export function approvalForm(request: PendingApproval): ApprovalForm {
  const { kind, choices, allowText, onceOnly, isDangerous = false, isReview, isSignIn } = request
  const plain = { choices: [], takesText: false, takesScope: false, isDangerous }
  if (kind === 'doom_loop') return { ...plain, kind: 'loop', buttons: LOOP }
  if (isReview) return { ...plain, kind: 'request', buttons: REVIEW }
  if (isSignIn) return { ...plain, kind: 'question', buttons: SIGN_IN }
  // A server waits for a text or a yes. There is nothing to remember.
  if (kind === 'mcp_elicitation')
    return { ...plain, kind: 'question', buttons: [ALLOW, DENY], takesText: true }
  if (kind !== 'question') {
    const now = isDangerous ? [DENY, ALLOW] : [ALLOW, DENY]
    const buttons = offered([...now, ...REMEMBERED], onceOnly)
    return { ...plain, kind: 'request', buttons, takesScope: kind === 'command' }
  }

  // The engine's own questions, such as the one about a spent budget, want a yes or a no.
  if (choices === undefined && allowText === undefined)
    return { ...plain, kind: 'question', buttons: [ALLOW, DENY] }
  const texts = Array.isArray(choices) ? choices.filter((choice) => typeof choice === 'string') : []
  return {
    ...plain,
    kind: 'question',
    buttons: [],
    choices: texts,
    // Without a choice, an answer must still be possible.
    takesText: allowText !== false || texts.length === 0,
  }
}

const WRITE: readonly ApprovalButton[] = [
  { action: 'always', text: 'chat.approveAlways', keyCap: 'A' },
  { action: 'deny', text: 'diff.deny', keyCap: '⌫' },
  { action: 'allow', text: 'diff.approve', keyCap: '↵' },
]

/** What the dialog offers that shows the change of a file to be written. */
export const writeForm = (onceOnly = false): ApprovalForm => ({
  kind: 'request',
  buttons: offered(WRITE, onceOnly),
  choices: [],
  takesText: false,
  takesScope: false,
  isDangerous: false,
})

/** An "always" that would not hold the next time is not offered. */
const offered = (buttons: readonly ApprovalButton[], onceOnly = false): readonly ApprovalButton[] =>
  buttons.filter(({ action }) => !onceOnly || !ALLOWS_LATER.has(action))

export interface ApprovalAnswer {
  action: PermissionDecisionAction
  /** The choice that answers a question. */
  text?: string
}

const KEYS: Readonly<Record<string, PermissionDecisionAction>> = {
  Enter: 'allow',
  Backspace: 'deny',
  a: 'always',
  n: 'never',
}

/** What a key pressed anywhere on the page says to the request; null when it says nothing. */
export function approvalKeyAction(
  event: KeyboardEvent,
  { buttons, choices }: ApprovalForm,
): ApprovalAnswer | null {
  // A key that is held down must not answer the next request too.
  if (event.repeat || event.ctrlKey || event.metaKey || event.altKey || isTyping(event.target)) return null
  if (buttons.length === 0) {
    const choice = /^[1-4]$/.test(event.key) ? choices[Number(event.key) - 1] : undefined
    return choice === undefined ? null : { action: 'answer', text: choice }
  }
  // Enter on a focused button presses that one: on "Deny" it denies.
  if (event.key === 'Enter' && isPressable(event.target)) return null
  const name = event.key.length === 1 ? event.key.toLowerCase() : event.key
  const action = Object.hasOwn(KEYS, name) ? KEYS[name] : undefined
  return action && buttons.some((button) => button.action === action) ? { action } : null
}

const isPressable = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('button, a[href], summary, [role="button"]') !== null
