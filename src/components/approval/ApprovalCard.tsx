/*
 * Shows the request that the agent is waiting on and sends the user's answer to the store. The
 * pending request is turned into a form, which decides the icon, the buttons, the choices and the
 * fields. Buttons, keys and the text field all end in the same answer function, which calls
 * decideApproval. The card only reads the request, and what is typed lives in the components until
 * it is sent.
 */
import { CircleHelp, Repeat, ShieldAlert } from 'lucide-react'
import { useState } from 'react'
import { useT } from '../../hooks/useT.ts'
import { isWriting } from '../../lib/typing.ts'
import { useAppStore } from '../../store/appStore.ts'
import type { PendingApproval } from '../../store/state/conversation.ts'
import { Button } from '../ui/Button.tsx'
import { classes } from '../ui/classes.ts'
import { TextInput } from '../ui/inputs.tsx'
import { type ApprovalAnswer, type ApprovalForm, approvalForm } from './approval.ts'
import { ReasonLine } from './ReasonLine.tsx'
import { Review } from './Review.tsx'
import { useAnswerKeys } from './useAnswerKeys.ts'

/**
 * Keyed by the kinds of a form, so a new kind without an icon does not compile.
 */
const ICONS: Record<ApprovalForm['kind'], typeof Repeat> = {
  loop: Repeat,
  question: CircleHelp,
  request: ShieldAlert,
}

/** Answers that a typed scope belongs to. */
const REMEMBERS = new Set(['always', 'always_session', 'never'])

/** What the agent waits for. A request whose change is on show is answered beside it. */
export function ApprovalCard() {
  const request = useAppStore((s) => s.pendingApproval)
  // A dialog without a request id leaves the card in place, since undefined equals no id. With no
  // request at all both sides can be undefined and equal, which is harmless because the request is
  // tested as well.
  const isInDialog = useAppStore((s) => s.diffView?.approvalRequestId === s.pendingApproval?.requestId)
  // With the request, what was typed for it goes too.
  return request && !isInDialog ? <Request key={request.requestId} request={request} /> : null
}

/**
 * The key given by the card mounts this anew for each request id. The state below can therefore
 * start from the request without ever being reset.
 */
function Request({ request }: { request: PendingApproval }) {
  const t = useT()
  const { requestId, scope = '' } = request
  const [typedScope, setTypedScope] = useState(scope)
  // The same form draws the buttons and is handed to the keys, so a key cannot give an answer that
  // is not on show.
  const form = approvalForm(request)
  const { kind, buttons, choices, takesText, takesScope, isDangerous } = form

  // A text wins over a scope. With the scope "git *" edited to "git status", "always" sends "git
  // status", while "allow" sends no text because nothing is remembered. Where the scope field is
  // not shown, the typed scope still equals the request's and nothing is sent for it.
  function answer({ action, text }: ApprovalAnswer): void {
    // What stands in the field unchanged is what the engine keeps by itself.
    const ownScope = typedScope !== scope && REMEMBERS.has(action) ? typedScope : undefined
    void useAppStore.getState().decideApproval(action, text ?? ownScope)
  }
  // A dialog covers the card: its keys are its own.
  useAnswerKeys(requestId, () => (document.querySelector('[data-modal-open]') ? null : form), answer)

  const Icon = ICONS[kind]
  // An empty title falls back as well, so the section and its heading always have a name.
  const title = kind === 'loop' ? t('chat.doom.title') : request.title || t('chat.ask.title')
  return (
    <section
      className={classes('approval', `approval-${kind}`, isDangerous && 'is-dangerous')}
      aria-label={title}
    >
      <div className="approval-head" role="alert">
        <Icon size={14} aria-hidden />
        <h3 dir="auto">{title}</h3>
      </div>
      <ReasonLine reason={request.reason} />
      {kind === 'loop' && (
        <p className="approval-loop">
          <code dir="ltr">{request.toolName ?? t('tool.mcp')}</code> <b dir="ltr">×3</b> {t('chat.doom.body')}
        </p>
      )}
      {kind === 'question' && (
        <p className="approval-text" dir="auto">
          {request.detail}
        </p>
      )}
      {request.isReview && <Review detail={request.detail} />}
      {kind === 'request' && !request.isReview && request.detail && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keyboard can scroll it
        <pre className="approval-detail" dir="ltr" tabIndex={0}>
          {request.detail}
        </pre>
      )}
      {takesScope && (
        <div className="approval-scope">
          <span aria-hidden>{t('chat.approvalScopeHint')}</span>
          <TextInput
            aria-label={t('chat.approvalScopeHint')}
            dir="ltr"
            spellCheck={false}
            value={typedScope}
            // An emptied field keeps what it held, and says so.
            placeholder={scope || t('chat.approvalScope')}
            onChange={(event) => setTypedScope(event.target.value)}
          />
        </div>
      )}
      {(choices.length > 0 || buttons.length > 0) && (
        <div className="approval-buttons">
          {choices.map((choice, at) => (
            <AnswerButton
              // biome-ignore lint/suspicious/noArrayIndexKey: the choices of a request never change
              key={at}
              action={at === 0 ? 'allow' : 'answer'}
              keyCap={at < 4 ? String(at + 1) : undefined}
              onPress={() => answer({ action: 'answer', text: choice })}
            >
              {choice}
            </AnswerButton>
          ))}
          {buttons.map(({ action, text, keyCap }) => (
            <AnswerButton key={action} action={action} keyCap={keyCap} onPress={() => answer({ action })}>
              {t(text)}
            </AnswerButton>
          ))}
        </div>
      )}
      {takesText && <AnswerField onAnswer={(text) => answer({ action: 'answer', text })} />}
    </section>
  )
}

interface AnswerButtonProps {
  /**
   * Goes only into data-action; what is sent depends on onPress. The first choice of a question
   * carries "allow" here and still sends "answer".
   */
  action: string
  keyCap: string | undefined
  onPress: () => void
  children: string
}

/**
 * The click count in event.detail is 1 for a first click and 2 for the second of a double click. A
 * press from the keyboard counts 0, so it passes too.
 */
function AnswerButton({ action, keyCap, onPress, children }: AnswerButtonProps) {
  return (
    <button
      type="button"
      className="approval-button"
      data-action={action}
      // The next request takes the place of this one: the second half of a double click must not answer it.
      onClick={(event) => event.detail < 2 && onPress()}
    >
      <span dir="auto">{children}</span>
      {keyCap && <kbd aria-hidden>{keyCap}</kbd>}
    </button>
  )
}

/**
 * Keeps its own text, and hands it over only on submit, by Enter or by the button.
 */
function AnswerField({ onAnswer }: { onAnswer: (text: string) => void }) {
  const t = useT()
  const [text, setText] = useState('')
  // Trimmed only for this test: the answer goes out with its spaces as typed.
  const isBlank = text.trim() === ''
  return (
    <form
      className="approval-answer"
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and load the page again.
        event.preventDefault()
        if (!isBlank) onAnswer(text)
      }}
    >
      <TextInput
        ref={focusUnlessWriting}
        dir="auto"
        value={text}
        aria-label={t('chat.ask.placeholder')}
        placeholder={t('chat.ask.placeholder')}
        onChange={(event) => setText(event.target.value)}
      />
      <Button type="submit" variant="primary" disabled={isBlank}>
        {t('chat.ask.send')}
      </Button>
    </form>
  )
}

/**
 * Takes the focus when the field appears, unless the user is writing elsewhere, whose next letters
 * would land here. It stands outside the component so that it stays the same function: React would
 * call a new one at every render. When the field goes away it is called with null.
 */
function focusUnlessWriting(field: HTMLInputElement | null): void {
  if (!isWriting(document.activeElement)) field?.focus()
}
