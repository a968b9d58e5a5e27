/*
 * Shows a proposed plan with its steps and risks, and hands the user's answer to approvePlan.
 * Buttons and keys meet in choose: 'auto' and 'manual' answer at once, while 'revise' only opens a
 * form, which answers with the typed text. The card does not close itself after an answer; it
 * stays as long as the store holds the proposal.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { twoDigits } from '../../../lib/format/twoDigits.ts'
import { useKeyLayer } from '../../../lib/keyLayers.ts'
import { useAppStore } from '../../../store/appStore.ts'
import type { PlanProposal } from '../../../store/state/conversation.ts'
import { Button } from '../../ui/Button.tsx'
import { Kbd } from '../../ui/marks.tsx'

/** In this order they have the keys 1, 2 and 3. */
const CHOICES = ['auto', 'manual', 'revise'] as const

/** The agent's plan, waiting for an answer. */
export function PlanCard() {
  const plan = useAppStore((s) => s.planProposal)
  // Another plan is another card: what was typed about the last one has gone with it.
  return plan && <Plan key={`${plan.title}\n${plan.raw}`} plan={plan} />
}

function Plan({ plan: { title, steps, risks } }: { plan: PlanProposal }) {
  const t = useT()
  const digits = useNumerals()
  const approvePlan = useAppStore((s) => s.approvePlan)
  const [isRevising, setRevising] = useState(false)

  // A second 'revise' closes the form again, and the draft is lost with it.
  function choose(choice: (typeof CHOICES)[number]): void {
    if (choice === 'revise') setRevising(!isRevising)
    else void approvePlan(choice)
  }

  function chooseByKey(event: KeyboardEvent): void {
    const { key, repeat, ctrlKey, metaKey, altKey } = event
    // The key 2 gives index 1, which is 'manual'. A letter gives NaN, and 0 or 4 an index outside
    // the list, so all of these find nothing.
    const choice = CHOICES[Number(key) - 1]
    // Figures typed into the form's field bubble up to the card and must stay text. A key that is
    // held down answers once, and combinations with Ctrl, Meta or Alt are left alone.
    if (!choice || isRevising || repeat || ctrlKey || metaKey || altKey) return
    // The key 3 opens a field that takes the focus at once, and without this the figure could end
    // up in it.
    event.preventDefault()
    choose(choice)
  }

  return (
    // It hears its keys once it was clicked. It never takes the focus: a "1" may be meant for the composer.
    <section className="plan-card" aria-label={t('chat.plan.title')} tabIndex={-1} onKeyDown={chooseByKey}>
      <header className="dock-line">
        <span className="tag">{t('chat.plan.stamp')}</span>
        <h3 className="dock-text" dir="auto" title={title}>
          {title}
        </h3>
        <span className="dock-figure">{t('chat.plan.steps', null, { n: digits(steps.length) })}</span>
      </header>
      {steps.length > 0 && (
        <ol className="plan-steps">
          {steps.map((step, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a plan never changes
            <li key={at}>
              <span dir="ltr">{digits(twoDigits(at + 1))}</span>
              <p dir="auto">{step}</p>
            </li>
          ))}
          {risks.map((risk, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a plan never changes
            <li key={`risk ${at}`} className="is-risk">
              <span>!</span>
              <p dir="auto">{risk}</p>
            </li>
          ))}
        </ol>
      )}
      <div className="plan-choices">
        {CHOICES.map((choice, at) => (
          <button
            key={choice}
            type="button"
            className="plan-choice press"
            data-choice={choice}
            aria-expanded={choice === 'revise' ? isRevising : undefined}
            onClick={() => choose(choice)}
          >
            <span dir="ltr">{digits(twoDigits(at + 1))}</span>
            <b>{t(`chat.plan.${choice}`)}</b>
            <Kbd>{at + 1}</Kbd>
            <small>{t(`chat.plan.${choice}Hint`)}</small>
          </button>
        ))}
      </div>
      {isRevising && <Feedback onClose={() => setRevising(false)} />}
    </section>
  )
}

/**
 * Mounted only while the user is revising, so each opening starts with an empty draft.
 */
function Feedback({ onClose }: { onClose: () => void }) {
  const t = useT()
  const approvePlan = useAppStore((s) => s.approvePlan)
  const form = useRef<HTMLFormElement>(null)
  const [draft, setDraft] = useState('')
  // Blanks alone count as nothing: the button is disabled and a submit does nothing. Other text is
  // sent without the blanks around it.
  const feedback = draft.trim()
  useKeyLayer(true, ({ key, target }) => {
    // Only an Escape from within the form closes it. The target is checked first because contains
    // throws for one that is no Node, such as the window.
    if (key !== 'Escape' || !(target instanceof Node && form.current?.contains(target))) return undefined
    onClose()
    return 'take'
  })
  return (
    <form
      ref={form}
      className="plan-feedback"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        if (feedback) void approvePlan('revise', feedback)
      }}
    >
      <input
        // biome-ignore lint/a11y/noAutofocus: the user has just asked for it
        autoFocus
        className="input"
        dir="auto"
        aria-label={t('chat.plan.revisePh')}
        placeholder={t('chat.plan.revisePh')}
        value={draft}
        onChange={({ target }) => setDraft(target.value)}
      />
      <Button type="submit" variant="primary" disabled={!feedback}>
        {t('chat.plan.send')}
      </Button>
    </form>
  )
}
