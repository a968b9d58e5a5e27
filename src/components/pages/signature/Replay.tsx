/*
 * Shows a recorded conversation as a numbered list of steps, with a choice of runs and the totals
 * above it. The parent owns the chosen id and the loaded replay; a choice in RunChoice goes up
 * through onChoose and comes back as new props. Steps that are there take precedence, even while
 * loading goes on or after an error; the spinner needs an empty list, and the empty notice also
 * needs that nothing is awaited and nothing has failed. Pairing, limits and durations are already
 * settled in the data.
 */
import { useId, useState } from 'react'
import { useNumerals, useText } from '../../../hooks/useT.ts'
import { twoDigits } from '../../../lib/format/twoDigits.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { classes } from '../../ui/classes.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { SelectInput } from '../../ui/inputs.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { LoadFailure } from '../kit/ItemList.tsx'
import { Note } from './Note.tsx'
import type { ReplayStep } from './replay.ts'
import { STEP_KINDS, TEXTS } from './texts.ts'
import type { ReplayOfRun } from './useReplay.ts'
import { type Clipped, relativeAge } from './words.ts'

interface ReplayProps {
  /** The conversation on show. */
  id: string
  /**
   * Has to belong to the same id as the one above, because the id is part of the key of each step.
   */
  run: ReplayOfRun
  onChoose: (id: string) => void
}

/** A recorded run, step by step. */
export function Replay({ id, run, onChoose }: ReplayProps) {
  const text = useText()
  const digits = useNumerals()
  const { replay, journals, error, reload, isWaiting } = run
  // The list may be cut off while stepsTotal counts everything: 160/200 with the remark beside it
  // means that 40 steps are not shown. The number of calls covers only the steps on show.
  const { steps, stepsTotal, toolCalls } = replay
  return (
    <section className="signature-part" aria-label={text(TEXTS.replay)}>
      <div className="signature-bar">
        <RunChoice id={id} onChoose={onChoose} />
        <span className="signature-figures">
          <span>
            {digits(toolCalls)} {text(TEXTS.calls)}
          </span>
          <span>
            <bdi dir="ltr">
              {digits(steps.length)}/{digits(stepsTotal)}
            </bdi>
            {steps.length < stepsTotal && ` ${text(TEXTS.capped)}`}
          </span>
          {journals > 0 && (
            <span>
              {text(TEXTS.journal)}: {digits(journals)}
            </span>
          )}
        </span>
      </div>
      {error !== null && <LoadFailure error={error} onRefresh={reload} />}
      {steps.length > 0 ? (
        <ol className="replay">
          {steps.map((step) => (
            <ReplayStepCard key={`${id} ${step.index}`} step={step} />
          ))}
        </ol>
      ) : isWaiting ? (
        <div className="list-waiting">
          <Spinner size={18} />
        </div>
      ) : (
        error === null && (
          <EmptyState sub={text(TEXTS.noSteps)}>
            <Stamp dir="ltr">NO_LEDGER_DATA</Stamp>
          </EmptyState>
        )
      )}
      <Note>{text(TEXTS.replayNote)}</Note>
    </section>
  )
}

/**
 * Offers the listed sessions, with the open one in front if the list lacks it. With nothing to
 * offer, the field is disabled and holds one option with an empty value, which matches the empty
 * id of a page without a run.
 */
function RunChoice({ id, onChoose }: Pick<ReplayProps, 'id' | 'onChoose'>) {
  const text = useText()
  const field = useId()
  const listed = useAppStore((s) => s.sessions)
  // Not the conversation itself, which changes with every piece of an answer: the list is long.
  const open = useAppStore((s) => s.session?.id)
  // Read as a string of its own, so that it causes a render only when the title itself changes.
  // While it is empty, the option shows the id instead.
  const title = useAppStore((s) => s.session?.title ?? '')
  // One that was not saved yet is in no list.
  const sessions = open && !listed.some((one) => one.id === open) ? [{ id: open, title }, ...listed] : listed
  return (
    <div className="signature-run">
      <label htmlFor={field} className="micro-label">
        {text(TEXTS.run)}
      </label>
      <SelectInput
        id={field}
        aria-label={text(TEXTS.chooseRun)}
        value={id}
        disabled={sessions.length === 0}
        onChange={({ target }) => onChoose(target.value)}
      >
        {sessions.length === 0 && <option value="">{text(TEXTS.noRuns)}</option>}
        {sessions.map((session) => (
          <option key={session.id} value={session.id}>
            {session.title || session.id}
          </option>
        ))}
      </SelectInput>
    </div>
  )
}

/**
 * One step of a run: a button as its head, with input and output below. Both texts stay in the
 * markup while the card is closed; opening changes only the is-open class and aria-expanded, so
 * hiding them is up to the styles. A step without either text cannot be opened. A missing ok is no
 * failure: only an explicit false gets the bad mark.
 */
function ReplayStepCard({ step }: { step: ReplayStep }) {
  const text = useText()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language ?? 'en')
  // Each card remembers this for itself. The key in Replay holds the id of the run, so another run
  // starts with closed cards even where the step numbers are the same.
  const [isOpen, setOpen] = useState(false)
  // Steps count from 1, so a plain truth test is enough for pairedWith. A duration can be 0 and is
  // therefore compared with undefined; otherwise a call that took 0 ms would lose its figure.
  const { index, kind, label, at, sources, input, output, durationMs, pairedWith } = step
  // Steps of the user and the assistant have their kind as their label, which the translated kind
  // already says, so the label is shown just for tools and milestones.
  const isTool = kind === 'tool_call' || kind === 'tool_result'
  return (
    <li className={classes('replay-step', `is-${kind}`, step.ok === false && 'is-bad', isOpen && 'is-open')}>
      <button
        type="button"
        className="replay-head"
        aria-expanded={isOpen}
        disabled={!input && !output}
        onClick={() => setOpen(!isOpen)}
      >
        <span className="replay-no">{digits(twoDigits(index))}</span>
        <span className="replay-kind">{text(STEP_KINDS[kind])}</span>
        {(isTool || kind === 'milestone') && (
          <code className="replay-label" title={label}>
            {label}
          </code>
        )}
        {step.ok === false && <Stamp tone="bad">{text(TEXTS.failed)}</Stamp>}
        {step.unpairedResult && (
          <Stamp tone="warn" title={text(TEXTS.unpairedWhy)}>
            {text(TEXTS.unpaired)}
          </Stamp>
        )}
        <span className="replay-end">
          {durationMs !== undefined && (
            <b dir="ltr" title={text(TEXTS.measured)}>
              {digits(durationMs)}ms
            </b>
          )}
          {pairedWith && (
            <span>
              {text(TEXTS.pairedWith)}
              {digits(twoDigits(pairedWith))}
            </span>
          )}
          {at !== undefined && <span>{digits(relativeAge(at, language))}</span>}
          <span className="replay-sources">{sources.join('+')}</span>
        </span>
      </button>
      {input && <StepText name={text(TEXTS.input)} of={input} />}
      {output && <StepText name={text(TEXTS.output)} of={output} />}
    </li>
  )
}

/**
 * A text that was cut is marked by an ellipsis after its name. The direction is left to the
 * browser, as a recorded text may be in either script whatever the language of the interface.
 */
const StepText = ({ name, of }: { name: string; of: Clipped }) => (
  <div className="replay-text">
    <span className="micro-label">
      {name}
      {of.clipped && '…'}
    </span>
    <code dir="auto">{of.text}</code>
  </div>
)
