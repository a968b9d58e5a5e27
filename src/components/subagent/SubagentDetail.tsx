/*
 * Shows one subagent in a modal for as long as the store holds a detail id. The record comes from
 * the store's list when it is there and from the bridge otherwise, and the sections below receive
 * it as a prop, so they don't care which source it had. Steps and tool calls are read from the
 * store separately, by record id, because they are kept apart from the record. The back button,
 * the modal, the link to the conversation and the retry button all leave through the same close
 * function, which clears the id and so unmounts everything.
 */
import './texts.ts'
import { ArrowLeft, ArrowRight, Check, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import type { SubagentRecord, SubagentToolCall } from '../../../shared/run/subagents.ts'
import { useLoad } from '../../hooks/useLoad.ts'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { formatDurationMs } from '../../lib/format/durations.ts'
import { formatClockTime } from '../../lib/format/timeOfDay.ts'
import { twoDigits } from '../../lib/format/twoDigits.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ask } from '../../store/bridge.ts'
import { showSession } from '../../store/conversation/showSession.ts'
import type { SubagentStep } from '../../store/state/workspace.ts'
import { subagentPercent, subagentPersona, subagentTone } from '../chat/team/team.ts'
import { Button } from '../ui/Button.tsx'
import { CopyButton } from '../ui/CopyButton.tsx'
import { Modal } from '../ui/Modal.tsx'
import { ProgressBar, SectionTitle, Stamp } from '../ui/marks.tsx'
import { RetryButton } from './RetryButton.tsx'
import { hasFailed, timelineOf } from './timeline.ts'

/** One specialist whole: what it was asked, what it has done, and what came back. */
export function SubagentDetail() {
  // With no id the component renders nothing. The key remounts the whole detail when the id
  // changes, so loaded data of one subagent can't show under another.
  const id = useAppStore((s) => s.subagentDetailId)
  return id && <Detail key={id} id={id} />
}

/**
 * Takes the store state at the moment of the call, so it can live outside the components and be
 * passed around without a subscription.
 */
const close = () => useAppStore.getState().closeSubagentDetail()

function Detail({ id }: { id: string }) {
  const t = useT()
  // The subscription follows the record in the list, so a running subagent updates in place while
  // the modal is open.
  const known = useAppStore((s) => s.subagents.find((one) => one.id === id))
  // One that started in another folder, or long ago, is in the ledger alone.
  const { data, loading } = useLoad(async () => (known ? null : ask('subagentsGet', id)), [id])
  // The store's record wins over the loaded one, since it is the one that goes on changing. Until
  // either is there this is empty: the head shows its loading text, and the not-found line waits
  // for loading to end, so that a slow answer isn't reported as a missing record.
  const record = known ?? data
  return (
    <Modal
      open
      onClose={close}
      width={720}
      ariaLabel={t('sad.title')}
      title={
        <Button variant="ghost" className="subagent-back" onClick={close}>
          <ArrowLeft size={14} className="points" aria-hidden />
          {t('sa.team')}
        </Button>
      }
      footer={<Foot id={id} canRetry={Boolean(record)} />}
    >
      <div className="subagent">
        <Head record={record} />
        <Parent sessionId={record?.sessionId} />
        {record && <Body record={record} />}
        {!record && !loading && <p role="status">{t('sad.notFound')}</p>}
      </div>
    </Modal>
  )
}

/**
 * Keyed by what subagentTone returns. A null icon still leaves the coloured badge in place, just
 * without a mark in it.
 */
const TONE_ICONS = { breathing: null, done: Check, warn: TriangleAlert } as const

function Head({ record }: { record: SubagentRecord | null }) {
  const t = useT()
  const digits = useNumerals()
  const persona = record && subagentPersona(record.role)
  // Persona, tone and mark stay null without a record, so the header keeps its layout while
  // loading and fills in later.
  const tone = record && subagentTone(record.status)
  const Mark = tone && TONE_ICONS[tone]
  return (
    <header className="subagent-head">
      <span className="subagent-face" data-tone={persona?.tone} aria-hidden>
        {persona?.initials}
        {tone && <i className={`team-${tone}`}>{Mark && <Mark size={10} />}</i>}
      </span>
      <div>
        <span className="eyebrow">{t('sad.eyebrow')}</span>
        <h2 dir="auto">{persona?.name ?? t('sad.loading')}</h2>
        <p>
          <code dir="ltr">{record?.role || '—'}</code>
          {record?.background && <Stamp>BG</Stamp>}
          {record && record.attempt > 0 && <Stamp dir="ltr">↻{digits(record.attempt)}</Stamp>}
        </p>
      </div>
    </header>
  )
}

/** The conversation that it was started in. */
function Parent({ sessionId }: { sessionId: string | undefined }) {
  const t = useT()
  // The modal closes even when there is no session to show; only the switch of conversation
  // depends on the id.
  const open = () => {
    if (sessionId) void showSession(sessionId)
    close()
  }
  return (
    <div className="subagent-way">
      <button type="button" title={sessionId} onClick={open}>
        {t('sad.parentSession')}
        <ArrowRight size={12} className="points" aria-hidden />
        <code dir="ltr">{sessionId?.slice(0, 12) || '—'}</code>
      </button>
      <span>{t('sad.childSession')}</span>
    </div>
  )
}

function Body({ record }: { record: SubagentRecord }) {
  // The fallback stands outside the selector, which returns undefined for a subagent without
  // steps. An array made inside it would be new on each call and look like a change to the store.
  const steps = useAppStore((s) => s.subagentSteps[record.id]) ?? NONE
  // Calls collected in the store come before those saved in the record. A record from the ledger
  // usually depends on the second source, and one with neither gets an empty list.
  const calls = useAppStore((s) => s.subagentToolCalls[record.id]) ?? record.toolCalls ?? []
  return (
    <>
      <Progress record={record} steps={steps} />
      <Prompt record={record} />
      <ToolCalls calls={calls} isRunning={record.status === 'running'} />
      <Timeline record={record} steps={steps} />
      <Output record={record} />
    </>
  )
}

/**
 * One shared array, so that a subagent without steps hands the same reference to its children at
 * each render.
 */
const NONE: readonly SubagentStep[] = []

/**
 * Has a key for each status, so the lookup in Progress needs no fallback; a new status needs an
 * entry here.
 */
const STATUS_KEYS = {
  running: 'sa.running',
  error: 'sa.error.st',
  aborted: 'sa.aborted.st',
  done: 'sa.done',
} as const

/**
 * The rail has a mark for each reported step and, only while running, a bold one at the latest
 * step, or at the record's own figures before the first step arrives.
 */
function Progress({ record, steps }: { record: SubagentRecord; steps: readonly SubagentStep[] }) {
  const t = useT()
  const digits = useNumerals()
  const { status, startedAt, endedAt, done, total } = record
  // A stored duration wins, even when it is 0. Otherwise the two times are subtracted: 62000 -
  // 1000 gives 61000 ms, shown as 1m 1s. Without an end there is no length yet, and NaN goes to
  // the formatter instead of a misleading number.
  const duration = record.durationMs ?? (endedAt ? endedAt - startedAt : Number.NaN)
  const percent = subagentPercent(record)
  const figures = [
    [t('sad.duration'), digits(formatDurationMs(duration))],
    [t('sad.steps'), `${digits(done)}/${digits(total)}`],
    [t('sad.progress'), `${digits(percent)}%`],
  ]
  return (
    <section className="aurora-panel subagent-progress">
      <div className="subagent-rail" aria-hidden>
        {steps.map((step) => (
          <i key={`${step.at} ${step.done}`} style={placeOf(step)} />
        ))}
        {status === 'running' && <b style={placeOf(steps.at(-1) ?? record)} />}
      </div>
      <dl>
        <div data-state={subagentTone(status)}>
          <dt className="sr-only">{t('sad.progress')}</dt>
          <dd>{t(STATUS_KEYS[status])}</dd>
        </div>
        {figures.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd dir="ltr">{value}</dd>
          </div>
        ))}
      </dl>
      <ProgressBar label={t('sad.progress')} percent={percent} />
    </section>
  )
}

/**
 * The status is fixed to running so that the place follows from done and total alone: 1 of 4 lands
 * at 25%. A record's own status can override that share, as a finished one counts as 100% even at
 * 2 of 4. The inline inset makes the rail run from the right in right-to-left languages.
 */
const placeOf = ({ done, total }: Pick<SubagentStep, 'done' | 'total'>) => ({
  insetInlineStart: `${subagentPercent({ done, total, status: 'running' })}%`,
})

/**
 * The title serves twice, as the visible heading and as the accessible name of the section.
 */
const Part = ({ title, beside, children }: { title: string; beside?: ReactNode; children: ReactNode }) => (
  <section aria-label={title}>
    <SectionTitle title={title}>{beside}</SectionTitle>
    {children}
  </section>
)

/** How many there are, beside the title. */
function Count({ of }: { of: number }) {
  const t = useT()
  const digits = useNumerals()
  return (
    <span className="hint">
      {digits(of)} {t('sad.events')}
    </span>
  )
}

function Prompt({ record: { label, description, prompt } }: { record: SubagentRecord }) {
  const t = useT()
  // The copy button takes the prompt, or the description when there is no prompt, and is left out
  // when both are empty. The block below shows only the prompt or the text that says there is
  // none.
  const given = prompt || description
  return (
    <Part
      title={t('sad.prompt')}
      beside={given && <CopyButton text={given} label={t('chat.copy')} isLabelled ms={1400} />}
    >
      {description && description !== label && <p className="subagent-about">{description}</p>}
      <pre dir="auto">{prompt || t('sad.noPrompt')}</pre>
    </Part>
  )
}

const CALL_KEYS = { running: 'tool.status.running', error: 'tool.status.error', done: 'tool.status.ok' }
/**
 * Shares its keys with CALL_KEYS, so a call status must be in both tables.
 */
const CALL_TONES = { running: 'default', error: 'bad', done: 'ok' } as const

/**
 * An empty list has two meanings: while the subagent runs, calls may still come, and afterwards
 * there were none. Calls without an id are keyed by name and time instead.
 */
function ToolCalls({ calls, isRunning }: { calls: readonly SubagentToolCall[]; isRunning: boolean }) {
  const t = useT()
  return (
    <Part title={t('sad.toolCalls')} beside={<Count of={calls.length} />}>
      {calls.length === 0 && (
        <p className="subagent-about">{t(isRunning ? 'sad.waiting' : 'sad.noToolCalls')}</p>
      )}
      <ol className="subagent-calls">
        {calls.map((call, at) => (
          <ToolCall key={call.toolCallId ?? `${call.name} ${call.at}`} call={call} no={at + 1} />
        ))}
      </ol>
    </Part>
  )
}

function ToolCall({ call, no }: { call: SubagentToolCall; no: number }) {
  const t = useT()
  const digits = useNumerals()
  const { name, status, at, input, output } = call
  // Pairs of title and text, so that arguments and result share one layout. An absent or empty
  // text drops its title as well, as with a call that has no output yet.
  const texts = [
    [t('tool.args'), input],
    [t('tool.result'), output],
  ]
  return (
    <li>
      <header>
        <span className="sec-no">{digits(twoDigits(no))}</span>
        <code dir="ltr">{name}</code>
        <Stamp tone={CALL_TONES[status]}>{t(CALL_KEYS[status])}</Stamp>
        <time dir="ltr">{digits(formatClockTime(at))}</time>
      </header>
      {texts.map(
        ([title, text]) =>
          text && (
            <div key={title}>
              <span className="micro-label">{title}</span>
              <pre dir="ltr">{text}</pre>
            </div>
          ),
      )}
    </li>
  )
}

function Timeline({ record, steps }: { record: SubagentRecord; steps: readonly SubagentStep[] }) {
  const t = useT()
  const digits = useNumerals()
  // The count beside the title is taken from these events, so the live row added below for a
  // running subagent isn't included in it.
  const events = timelineOf(record, steps, t, digits)
  return (
    <Part title={t('sad.timeline')} beside={<Count of={events.length} />}>
      <ol className="subagent-timeline">
        {events.map(({ at, text, kind }) => (
          <li key={`${at} ${text}`} data-kind={kind}>
            <time dir="ltr">{digits(formatClockTime(at))}</time>
            <span dir="auto">{text}</span>
          </li>
        ))}
        {record.status === 'running' && (
          <li data-kind="live">
            <time>—</time>
            <span>{t('sad.waiting')}</span>
          </li>
        )}
      </ol>
    </Part>
  )
}

function Output({ record: { status, summary, error } }: { record: SubagentRecord }) {
  const t = useT()
  const isBad = hasFailed(status)
  // Chooses the text for an empty output: a subagent that has ended will deliver nothing more,
  // while a running one is still pending. A failed one shows its error and never its summary, even
  // if it has one.
  const missing = isBad || status === 'done' ? 'sad.noOutput' : 'sad.pending'
  return (
    <Part title={t('sad.output')}>
      <pre dir="auto" className={isBad ? 'is-bad' : undefined}>
        {(isBad ? error : summary) || t(missing)}
      </pre>
    </Part>
  )
}

/**
 * Only the first eight characters are shown, so abcdefgh-1 reads #abcdefgh, with the whole id in
 * the tooltip. Retry stays disabled until a record is there, which covers both loading and a
 * record that is gone.
 */
function Foot({ id, canRetry }: { id: string; canRetry: boolean }) {
  return (
    <>
      <code className="subagent-id" dir="ltr" title={id}>
        #{id.slice(0, 8)}
      </code>
      <RetryButton id={id} disabled={!canRetry} onDone={close} />
    </>
  )
}
