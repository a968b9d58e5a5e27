/*
 * Draws a strip for the run in progress, and nothing when no run is on. The outer component reads
 * only whether the agent is running; the small parts inside each select their own slice of the
 * store, so a streamed word need not redraw the whole strip. Message rows and the start time of
 * the run are the shared input: mood, steps and tool count are worked out from them. Because the
 * parts are mounted only while a run is on, what the mood remembers begins anew with the next one.
 */
import { useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useNow } from '../../../hooks/useNow.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { formatElapsed } from '../../../lib/format/durations.ts'
import { formatTokens } from '../../../lib/format/tokens.ts'
import { currentPhase, MOODS, PHASE_NAMES, RUN_PHASES, rowsSince, runSteps } from '../../../lib/run/phases.ts'
import { usageTotalTokens } from '../../../lib/usage.ts'
import { type AppStore, useAppStore } from '../../../store/appStore.ts'
import { Orbit } from '../parts/Orbit.tsx'

/** What the agent is doing, how long it has been at it, and how far it has come. */
export function PhaseStrip() {
  const t = useT()
  const running = useAppStore((s) => s.running)
  if (!running) return null
  return (
    <section className="phase-strip" aria-label={t('chat.run.running')}>
      <div className="phase-now">
        <Orbit size={16} live />
        <Mood />
        <Elapsed />
        <span className="phase-figures">
          <ToolCount />
          <TokenCount />
        </span>
      </div>
      <div className="phase-now">
        <Steps />
        <span className="hint">{t('chat.run.interrupt')}</span>
      </div>
    </section>
  )
}

// Every part below hears each word that is streamed, and is drawn anew only when its own value differs.

const rowsOf = ({ session }: AppStore) => session?.messages ?? []
/**
 * Without a start time the bound is 0, the same fallback that the steps use.
 */
const rowsOfRun = (store: AppStore) => rowsSince(rowsOf(store), store.runStartedAt ?? 0)

function Mood() {
  const t = useT()
  // The length stands for the growth of the reply that streams last; -1 means that none does,
  // which differs from an empty reply of length 0.
  const length = useAppStore((s) => rowsOf(s).findLast(({ streaming }) => streaming)?.content.length ?? -1)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the reply has grown when its length is another one
  const grownAt = useMemo(Date.now, [length])
  // The ticking clock makes this grow by itself, so the phase can change although no new word came
  // in. A pending approval outranks whatever the rows say.
  const quietMs = useNow(1000) - grownAt
  const phase = useAppStore((s) => (s.pendingApproval ? 'approval' : currentPhase(rowsOf(s), quietMs)))
  return (
    <span role="status" className="phase-mood">
      {t(`chat.gerund.${MOODS[phase]}`)}
    </span>
  )
}

function Elapsed() {
  const t = useT()
  const now = useNow(1000)
  // Before a start time is known, the clock is measured against itself and shows zero.
  const since = useAppStore((s) => s.runStartedAt ?? now)
  return (
    <time className="phase-clock" dir="ltr" title={t('chat.run.elapsed')}>
      ({formatElapsed(now - since)})
    </time>
  )
}

function Steps() {
  const text = useText()
  // Compared entry by entry, so an equal set of states in a new object causes no redraw.
  const steps = useAppStore(useShallow((s) => runSteps(rowsOf(s), s.runStartedAt ?? 0)))
  return (
    <ol className="phase-steps">
      {RUN_PHASES.map((phase) => (
        <li key={phase} data-phase={phase} data-state={steps[phase]}>
          {text(PHASE_NAMES[phase])}
        </li>
      ))}
    </ol>
  )
}

function ToolCount() {
  const t = useT()
  const digits = useNumerals()
  const count = useAppStore((s) => rowsOfRun(s).filter(({ kind }) => kind === 'tool_call').length)
  return <span title={t('chat.run.toolsTitle')}>{t('chat.run.toolsShort', null, { n: digits(count) })}</span>
}

function TokenCount() {
  const t = useT()
  const digits = useNumerals()
  const usage = useAppStore((s) => s.sessionUsage)
  const total = usageTotalTokens(usage)
  // A session that has used no tokens yet shows no figure.
  if (total === 0) return null
  const title = t('chat.tokens', null, {
    in: digits(usage.inputTokens ?? 0),
    out: digits(usage.outputTokens ?? 0),
  })
  return (
    <span dir="ltr" title={title}>
      {digits(formatTokens(total))} tok
    </span>
  )
}
