/*
 * Draws the line below the writing field: what the keys do, shortcuts for starting, and the
 * progress of the run. The draft decides between two forms, with the shortcuts while it is blank
 * and the hint for "@" once it holds something. A shortcut puts words into the draft and sends
 * nothing, so they can still be changed before Enter.
 */
import { isThere } from '../../commands/run.ts'
import { COMMANDS, type CommandId } from '../../commands/table.ts'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { appendToDraft, fillDraft, useDraft } from '../../store/conversation/draft.ts'
import { focusEnd } from './field.ts'
import { RunProgress } from './RunProgress.tsx'

/** Asks for specialists, in the words that the model follows best. */
const DELEGATIONS = {
  2: 'Use 2 specialist subagents via the task tool — delegate one to the explore (Codebase Explorer) agent and one to the review (Code Reviewer) agent, then combine their findings.',
  3: 'Use 3 specialist subagents via the task tool — one explore (Codebase Explorer) to map the code, one implement (Implementer) to make the change, and one test (Test Engineer) to verify it — then combine their results.',
}

/**
 * Shown in this order. Each id needs a slash word in COMMANDS, because that word is both the label
 * of the button and what it writes.
 */
const QUICK: readonly CommandId[] = ['plan', 'review', 'init', 'compact', 'switchModel', 'openSettings']

/** One line: what the keys do, and ways to begin while nothing is written. What finds no room is left out whole. */
export function KeyHints() {
  const t = useT()
  const running = useAppStore((s) => s.running)
  // Spaces and line breaks alone still count as blank, but a single image does not. The selector
  // gives a boolean, so typing on does not draw the line anew until the answer flips.
  const isBlank = useDraft(({ text, images }) => !text.trim() && images.length === 0)
  return (
    <div className="key-hints">
      <div>
        <span aria-hidden>
          <kbd>↵</kbd> {t(running ? 'chat.queue' : 'chat.send')}
        </span>
        <span aria-hidden>
          <kbd>
            <bdi dir="ltr">⇧↵</bdi>
          </kbd>{' '}
          {t(running ? 'chat.steer' : 'sc.newline')}
        </span>
        {isBlank ? (
          <>
            <Delegation agents={2} />
            <Delegation agents={3} />
            {QUICK.map((id) => (
              <QuickCommand key={id} id={id} />
            ))}
          </>
        ) : (
          <span aria-hidden>
            <kbd>@</kbd> {t('chat.hintMention')}
          </span>
        )}
      </div>
      <RunProgress />
    </div>
  )
}

function Delegation({ agents }: { agents: keyof typeof DELEGATIONS }) {
  const t = useT()
  // The added words end the blank state, and this button goes away with it. Without focusEnd the
  // focus would be lost along with the button.
  const insert = () => {
    appendToDraft(DELEGATIONS[agents], ' ')
    focusEnd()
  }
  return (
    <button type="button" title={t(`comp.agents${agents}.tip`)} onClick={insert}>
      <b>{agents}</b> {t('comp.agents')}
    </button>
  )
}

/** Writes the command's word. Whoever uses the keyboard alone has the same in the menu behind "/". */
function QuickCommand({ id }: { id: CommandId }) {
  // Asked inside the selector, so the button comes and goes as the state of the app changes. When
  // the answer is false, nothing is drawn.
  const shown = useAppStore((s) => isThere(id, s))
  const word = `/${COMMANDS[id].slash}`
  // As with the delegations, filling the draft takes the button off the line, so the focus has to
  // move on.
  const fill = () => {
    fillDraft(word)
    focusEnd()
  }
  return (
    shown && (
      <button type="button" tabIndex={-1} dir="ltr" className="quick-command" onClick={fill}>
        {word}
      </button>
    )
  )
}
