/*
 * Puts the schedule page together and holds the state its panels share. The jobs come from the
 * store, which a poll refreshes; sorted by next run, they feed the countdown, the figures, the
 * list and the recent runs. One form serves adding, editing and templates: `edit` fills and opens
 * it, `close` hides it and drops the job's id. The webhook is read on its own, so a failure there
 * leaves the list alone.
 */
import './texts.ts'
import { CircleAlert, CircleCheck, CirclePause, History, Plus, Radio, RefreshCw, X } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import type { ScheduleEvent, ScheduleJob } from '../../../../shared/schedule.ts'
import { useFlash } from '../../../hooks/useFlash.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { usePoll } from '../../../hooks/usePoll.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { timeAgoLabel } from '../../../lib/format/cadence.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask, bridge } from '../../../store/bridge.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import { MetricTile } from '../../ui/MetricTile.tsx'
import { SectionTitle, Stamp } from '../../ui/marks.tsx'
import { ItemList } from '../kit/ItemList.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { JobEditor } from './JobEditor.tsx'
import { JobRow } from './JobRow.tsx'
import { formOf, type JobForm, jobsByNextRun, newestEventOf, newForm, nextJobOf } from './jobs.ts'
import { NextRun } from './NextRun.tsx'
import { RecentRuns } from './RecentRuns.tsx'
import { Templates } from './Templates.tsx'
import { WebhookCard } from './WebhookCard.tsx'

const POLL_MS = 5000
/**
 * Half of the poll interval, so one flash is over before the next poll can start another.
 */
const FLASH_MS = 2500

/** What the agent does by itself: what runs next, how the last runs went, and every job with what can be done about it. */
export function SchedulePage({ embedded = false }: { embedded?: boolean }) {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  const stored = useAppStore((s) => s.scheduledJobs)
  // Sorted once for each new list in the store; `nextJobOf` relies on this order.
  const jobs = useMemo(() => jobsByNextRun(stored), [stored])
  // The action is taken from the store without subscribing to it. The jobs are drawn from
  // `scheduledJobs`, while `load` serves for the state of the reading and for reloading.
  const load = usePoll(useAppStore.getState().readJobs, POLL_MS)
  // They may be known from elsewhere before this page has asked.
  const isKnown = load.data !== null || jobs.length > 0
  // Shows a dash until the jobs are known, so that a list still on its way does not read as 0.
  const count = useCount(isKnown)
  const webhook = useLoad(readWebhook, [])
  // After a failed read even data from an earlier one is held back, and the rows and the card get
  // null.
  const trigger = webhook.error === null ? webhook.data : null
  // All three calls must exist on the bridge; if one is missing, the buttons for adding a job are
  // disabled.
  const isAvailable = Boolean(bridge.scheduleList && bridge.scheduleAdd && bridge.scheduleRunNow)
  const event = newestEventOf(jobs)
  // One flag for the whole page. A row flashes only when its own `lastEvent` has the `seq` of the
  // newest event.
  const isFresh = useIsFresh(event)

  // Starts without a folder, so a template picked before any edit takes the folder that is open at
  // that moment.
  const [form, setForm] = useState<JobForm>(() => newForm(''))
  const [isEditing, setIsEditing] = useState(false)
  // Replaces the whole form, so whatever should survive must be in `next`. The template handler
  // below spreads the current form first for this reason.
  function edit(next: JobForm) {
    setForm(next)
    setIsEditing(true)
  }
  // Reads `workspace` at the click, so a new job starts in the folder that is open then.
  const add = () => edit(newForm(workspace))
  function close() {
    setIsEditing(false)
    // What was typed stays for a template, but what that makes must not take the place of the job.
    setForm(({ id: _, ...kept }) => kept)
  }
  // The two reads are independent, and the button has to start both.
  function refresh() {
    load.reload()
    webhook.reload()
  }

  // The editor is keyed by the job's id: going from one job to another mounts a new editor, while
  // a template poured into an open form keeps the one that is there. In that case the id stays in
  // the form too. Only the name, cron and prompt are overwritten, and a folder already chosen wins
  // over the open one.
  return (
    <div className={classes('page', embedded && 'is-embedded')}>
      <PanelHeader
        eyebrow={t('sch.eyebrow')}
        title={t('sched.title')}
        description={t('sch.sub')}
        toolbar={
          <>
            <Stamp>
              {count(jobs.length)} {t(jobs.length === 1 ? 'sch.job1' : 'sch.jobs')}
            </Stamp>
            <IconButton aria-label={t('sch.refresh')} title={t('sch.refresh')} onClick={refresh}>
              <RefreshCw size={14} aria-hidden />
            </IconButton>
          </>
        }
        actions={
          isEditing ? (
            <Button onClick={close}>
              <X size={14} aria-hidden />
              {t('ws.cancel')}
            </Button>
          ) : (
            <Button variant="primary" disabled={!isAvailable} onClick={add}>
              <Plus size={14} aria-hidden />
              {t('sched.add')}
            </Button>
          )
        }
      />
      <NextRun job={nextJobOf(jobs)} isKnown={isKnown} />
      <div>
        <Figures jobs={jobs} isKnown={isKnown} />
        <ClockState jobs={jobs} event={event} isAvailable={isAvailable} isFresh={isFresh} />
      </div>
      {isEditing && (
        <JobEditor
          key={form.id ?? ''}
          form={form}
          onChange={setForm}
          onClose={close}
          isAvailable={isAvailable}
        />
      )}
      <section className="panel">
        <SectionTitle title={t('sch.list')}>
          <Stamp>{count(jobs.length)}</Stamp>
        </SectionTitle>
        <ItemList
          of={{ ...load, data: isKnown ? jobs : null }}
          empty={
            <span className="no-jobs">
              <strong>{t('sched.empty.title')}</strong>
              {t('sched.empty.sub')}
              {!isEditing && (
                <Button disabled={!isAvailable} onClick={add}>
                  {t('sched.add')}
                </Button>
              )}
            </span>
          }
        >
          {(job) => (
            <JobRow
              key={job.id}
              job={job}
              webhook={trigger}
              isAvailable={isAvailable}
              isFresh={isFresh && job.lastEvent?.seq === event?.seq}
              onEdit={() => edit(formOf(job))}
            />
          )}
        </ItemList>
      </section>
      <Templates
        onPick={(template) => edit({ ...form, workspace: form.workspace || workspace, ...template })}
      />
      <div className="panels">
        <RecentRuns jobs={jobs} isKnown={isKnown} />
        <WebhookCard webhook={trigger} />
      </div>
    </div>
  )
}

/**
 * Stands outside the component, so it is the same function on every render.
 */
async function readWebhook() {
  const webhook = await ask('scheduleWebhook')
  // `triggerAddress` builds its result from these two strings, so an answer without them is thrown
  // out here instead of showing up as "undefined" in an address.
  if (typeof webhook?.url !== 'string' || typeof webhook.token !== 'string') throw new Error('No address.')
  return webhook
}

/** For a moment after something has run, and when the page opens on what ran before. */
function useIsFresh(event: ScheduleEvent | undefined): boolean {
  // The highest `seq` that has flashed so far. It starts at 0, which also stands for no event, so
  // the first real event is higher and flashes.
  const highest = useRef(0)
  const [flashed, flash] = useFlash<true>(FLASH_MS)
  const seq = event?.seq ?? 0
  // Runs after every render, as it has no dependency list; the comparison is what stops repeats.
  // After 7 has flashed, a fall back to 5 stays quiet and 8 flashes again.
  useEffect(() => {
    // A deleted job takes its event along, and an older one is the newest again.
    if (seq <= highest.current) return
    // Stored before the flash sets state, because the render that follows runs this effect again
    // and must find the same number here.
    highest.current = seq
    flash(true)
  })
  return flashed === true
}

/** A number, or that there is none as long as nobody knows the jobs. */
function useCount(isKnown: boolean): (count: number) => string {
  const digits = useNumerals()
  return (count) => (isKnown ? digits(count) : '—')
}

/**
 * Counts the jobs for four tiles. While the jobs are unknown the list is empty, so the tiles show
 * dashes and take no tone.
 */
function Figures({ jobs, isKnown }: { jobs: readonly ScheduleJob[]; isKnown: boolean }) {
  const t = useT()
  const count = useCount(isKnown)
  // Goes by truthiness, which lets `lastRun` itself serve as the test: a job that has never run
  // has none and is left out.
  const numberOf = (counts: (job: ScheduleJob) => unknown) => jobs.filter(counts).length
  const active = numberOf(({ enabled }) => enabled)
  // Looks at the latest status alone, so a job leaves this count once a later run ends well.
  // Paused jobs are counted too.
  const errors = numberOf(({ lastStatus }) => lastStatus === 'error')
  return (
    <div className="aurora-panel tiles schedule-figures">
      <MetricTile
        icon={<CircleCheck size={14} aria-hidden />}
        label={t('sch.kpi.active')}
        value={count(active)}
        tone={active > 0 ? 'ok' : undefined}
      />
      <MetricTile
        icon={<CirclePause size={14} aria-hidden />}
        label={t('sch.kpi.paused')}
        value={count(jobs.length - active)}
      />
      <MetricTile
        icon={<CircleAlert size={14} aria-hidden />}
        label={t('sch.kpi.errors')}
        value={count(errors)}
        tone={errors > 0 ? 'bad' : undefined}
      />
      <MetricTile
        icon={<History size={14} aria-hidden />}
        label={t('sch.kpi.ran')}
        value={count(numberOf(({ lastRun }) => lastRun))}
      />
    </div>
  )
}

/**
 * The page works out `event` and `isFresh` once and passes them in, so this line and the job rows
 * flash for the same event.
 */
interface ClockStateProps {
  jobs: readonly ScheduleJob[]
  event: ScheduleEvent | undefined
  isAvailable: boolean
  isFresh: boolean
}

/** Whether the scheduler has been seen at work at all. */
function ClockState({ jobs, event, isAvailable, isFresh }: ClockStateProps) {
  const t = useT()
  // A `lastRun` is enough without an event. The text then says only that the clock works, as there
  // is no time or status to name.
  const isObserved = event || jobs.some(({ lastRun }) => lastRun)
  // A missing bridge outweighs past runs: even with an event at hand the state is `unavailable`.
  // The value also ends up in the class name and in `data-clock-state`, so renaming one reaches
  // further than this function.
  const state = isAvailable ? (isObserved ? 'observed' : 'unverified') : 'unavailable'
  // Functions, so that only the text for the current state is built.
  const texts = {
    unavailable: () => t('sch.clock.off'),
    observed: () =>
      event
        ? t('sch.clock.liveEvt', null, { 0: timeAgoLabel(event.at, t), 1: event.status })
        : t('sch.clock.live'),
    unverified: () => t('sch.clock.unverified'),
  }
  const text = texts[state]()
  return (
    <p
      role="status"
      className={classes('clock-state', `is-${state}`, isFresh && 'is-fresh')}
      title={text}
      data-clock-state={state}
      data-flash={isFresh ? '1' : '0'}
      data-last-event={event?.status ?? ''}
    >
      <Radio size={13} aria-hidden />
      <bdi>{text}</bdi>
    </p>
  )
}
