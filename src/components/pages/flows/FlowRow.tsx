/*
 * Draws one saved flow as a list row: its texts, its past runs, its buttons and, once it has been
 * started from this page, the progress of that run. The row holds no state of its own. The record
 * gives the stored count and last run, FlowRuns gives the starts and the status seen on this page,
 * and Past combines them. Running and editing are handed up to the panel, whereas copying and
 * deleting are done here.
 */
import { Check, Copy, Pencil, Play, RotateCcw, Trash2, X } from 'lucide-react'
import type { FlowRecord } from '../../../../shared/learned/flows.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { copyText } from '../../../lib/clipboard.ts'
import { confirmed } from '../../../lib/confirm.ts'
import { shortTimeAgo } from '../../../lib/format/relativeTime.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridgeProbe } from '../../../store/bridge.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import { Stamp } from '../../ui/marks.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { SCOPES } from './FlowEditor.tsx'
import { flowRunSteps } from './run.ts'
import { SPACING, spacingPoints } from './spacing.ts'
import { STEPS_LABEL } from './texts.ts'
import type { FlowRuns } from './useFlowRuns.ts'

interface FlowRowProps {
  no: string
  /**
   * Undefined until the flow has been started here; then there is no progress block, and the start
   * times count as an empty list.
   */
  flow: FlowRecord
  /** Those that began on this page. */
  runs: FlowRuns | undefined
  isRunning: boolean
  /**
   * False comes from the run button, true from the replay button.
   */
  onRun: (replayed: boolean) => void
  onEdit: () => void
  onDeleted: () => void
}

export function FlowRow({ no, flow, runs, isRunning, onRun, onEdit, onDeleted }: FlowRowProps) {
  const t = useT()
  const { name, prompt, scope } = flow
  // The scope has to be one of the keys of SCOPES, since the entry is taken apart right away.
  const { Icon, label } = SCOPES[scope]
  return (
    <li className={classes('item-row flow-row', isRunning && 'is-active')}>
      <span className="sec-no">{no}</span>
      <div className="item-texts">
        <span className="flow-name" title={name}>
          <bdi>{name}</bdi>
          <Stamp title={t('flows.scope')}>
            <Icon size={11} aria-hidden />
            {t(label)}
          </Stamp>
        </span>
        <span dir="auto" title={prompt}>
          {prompt}
        </span>
        <Past flow={flow} starts={runs?.starts ?? []} />
      </div>
      <Actions {...{ flow, isRunning, onRun, onEdit, onDeleted }} />
      {runs && <Progress runs={runs} />}
    </li>
  )
}

/** How often it has run, how far apart, and when last. */
function Past({ flow, starts }: { flow: FlowRecord; starts: readonly number[] }) {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  // The record may lag behind a run just begun here, so the later of the two times wins: a stored
  // 1000 with starts of 500 and 2000 gives 2000. Taking the last start relies on the list being in
  // order of time. A result of 0 means that neither is known, and is shown as never.
  const last = Math.max(flow.lastRun ?? 0, starts.at(-1) ?? 0)
  // Taken from the record alone; starts on this page are not added, or a run that the record
  // already holds would be counted twice.
  const count = flow.runCount || 0
  return (
    <span className="flow-past">
      <span title={count > 0 ? t('flows.active') : undefined}>
        {digits(count)} {t('flows.runs')}
      </span>
      <Spacing starts={starts} />
      <span>
        {t('flows.lastRun')}: {last ? digits(shortTimeAgo(last, language)) : t('flows.never')}
      </span>
    </span>
  )
}

function Spacing({ starts }: { starts: readonly number[] }) {
  const note = useT()('flows.spark.note')
  const { width, height, left, right, top, base } = SPACING
  // Turns the start times into x and y pairs for the small chart. The frame and the line are drawn
  // only if there is at least one pair.
  const points = spacingPoints(starts)
  // The dot marks the newest point. Without any points it sits in the middle of the view box, so
  // the chart is never blank.
  const [x, y] = points.at(-1) ?? [width / 2, height / 2]
  return (
    <svg
      className="flow-spacing"
      viewBox={`0 0 ${width} ${height}`}
      preserveAspectRatio="none"
      role="img"
      aria-label={note}
    >
      <title>{note}</title>
      {points.length > 0 && (
        <>
          <path className="fig-grid" d={`M${left} ${top}H${right}`} />
          <path className="fig-axis" d={`M${left} ${base}H${right}M${left} ${top}v3M${left} ${base}v-3`} />
          <polyline
            className="fig-line"
            points={points.map((point) => point.map((part) => part.toFixed(2)).join()).join(' ')}
          />
        </>
      )}
      <circle cx={x} cy={y} r={1.5} />
    </svg>
  )
}

type ActionsProps = Pick<FlowRowProps, 'flow' | 'isRunning' | 'onRun' | 'onEdit' | 'onDeleted'>

function Actions({ flow, isRunning, onRun, onEdit, onDeleted }: ActionsProps) {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  const notify = useAppStore((s) => s.notify)

  // The outcome of the copy picks the message, so the notice has to wait for it.
  const copy = async () => notify(t((await copyText(flow.prompt)) ? 'flows.copy.ok' : 'misc.error'))

  async function remove() {
    // Declining ends it here, before anything is sent.
    if (!confirmed(t('flows.confirmDelete'))) return
    const { called } = await bridgeProbe('flowsDelete', flow.id, workspace)
    notify(t(called ? 'flows.deleted' : 'misc.error'))
    // The panel drops the row's runs and reloads only after a delete that went through. Otherwise
    // the error notice is shown and the row stays.
    if (called) onDeleted()
  }

  // Only the replay entry sets isOff, so copying, editing and deleting stay available during a
  // run. The label serves as text key, tooltip and React key at once, and therefore has to be
  // unique.
  const others = [
    { label: 'flows.replay.again', Icon: RotateCcw, act: () => onRun(true), isOff: isRunning },
    { label: 'flows.copy', Icon: Copy, act: copy },
    { label: 'flows.edit', Icon: Pencil, act: onEdit },
    { label: 'flows.delete', Icon: Trash2, act: remove },
  ]
  return (
    <div className="item-end">
      <Button title={t('flows.run')} disabled={isRunning} onClick={() => onRun(false)}>
        {isRunning ? <Spinner /> : <Play size={13} aria-hidden />}
        {t('flows.run')}
      </Button>
      {others.map(({ label, Icon, act, isOff }) => (
        <IconButton
          key={label}
          aria-label={t(label)}
          title={t(label)}
          disabled={isOff}
          onClick={() => void act()}
        >
          <Icon size={14} aria-hidden />
        </IconButton>
      ))}
    </div>
  )
}

/**
 * Elements made once and shared by all rows, which works because React elements are not changed
 * after creation. The running mark is used only for the status line; a step that is neither done
 * nor failed gets a dot.
 */
const MARKS = { running: <Spinner size={12} />, done: <Check size={13} />, error: <X size={13} /> }

function Progress({ runs: { status, info } }: { runs: FlowRuns }) {
  const t = useT()
  const text = useText()
  // The step labels come ready-made from flowRunSteps, not through a text key, so it has to be
  // told the language.
  const isArabic = useAppStore((s) => s.settings.language === 'ar')
  return (
    <div className="flow-progress">
      <p role="status" data-state={status}>
        {MARKS[status]}
        {t('flows.status.label')} · {t(`flows.status.${status}`)}
      </p>
      <ol aria-label={text(STEPS_LABEL)}>
        {flowRunSteps(status, info, isArabic).map(({ id, label, state }) => (
          <li key={id} data-step={id} data-state={state} title={label}>
            {state === 'done' || state === 'error' ? MARKS[state] : <span className="dot" />}
            {label}
          </li>
        ))}
      </ol>
    </div>
  )
}
