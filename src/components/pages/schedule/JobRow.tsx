/*
 * One scheduled job in the list: its state, timing and last message, with the controls beside
 * them. JobRow only displays, and hands the remaining props to JobActions, which calls the store
 * or the bridge. Neither keeps state of its own, so a change becomes visible when the job comes
 * back through the props.
 */
import { Folder, MessageSquareText, Pencil, Play, Square, Trash2 } from 'lucide-react'
import type { ScheduleJob, ScheduleWebhook } from '../../../../shared/schedule.ts'
import { useT } from '../../../hooks/useT.ts'
import { confirmed } from '../../../lib/confirm.ts'
import { cronCadenceLabel, timeAgoLabel } from '../../../lib/format/cadence.ts'
import { formatRunTime, jobStatusStamp } from '../../../lib/format/schedule.ts'
import { leafName } from '../../../lib/paths.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridge, bridgeCall } from '../../../store/bridge.ts'
import { showSession } from '../../../store/conversation/showSession.ts'
import { IconButton } from '../../ui/Button.tsx'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { classes } from '../../ui/classes.ts'
import { Stamp } from '../../ui/marks.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { triggerAddress } from './jobs.ts'

interface JobRowProps {
  job: ScheduleJob
  /**
   * Where the address that triggers the job comes from. Null disables the button that copies it.
   */
  webhook: ScheduleWebhook | null
  /**
   * When false, the job can be neither started nor switched on or off here; editing and deleting
   * stay possible.
   */
  isAvailable: boolean
  /** It has just run. */
  isFresh: boolean
  onEdit: () => void
}

/**
 * The rest props are webhook, isAvailable and onEdit. A prop added to JobRowProps goes on to
 * JobActions unless it is taken out here, as isFresh is.
 */
export function JobRow({ job, isFresh, ...actions }: JobRowProps) {
  const t = useT()
  const stamp = jobStatusStamp(job, t)
  const { name, cron, trigger, workspace, lastStatus, lastRun, lastEvent } = job
  // The error has precedence. An empty error counts as none and lets the ordinary message through,
  // which ?? would not do.
  const message = job.lastError || job.lastMessage
  // The kind of trigger gets a stamp only if it is not cron, as the expression is shown anyway.
  // The message line appears for a message, an event or both, with the dot only between the two:
  // "Done" with event 12 reads "Done · #12" and then its age. Without an event, data-event-seq is
  // 0.
  return (
    <li className={classes('item-row job-row', !job.enabled && 'is-off')} title={job.prompt}>
      <span className={classes('dot', lampOf(job))} title={stamp.label} />
      <div className="item-texts">
        <div className="job-name">
          <bdi title={name}>{name}</bdi>
          <Stamp tone={stamp.tone}>{stamp.label}</Stamp>
          {trigger && trigger.kind !== 'cron' && <Stamp dir="ltr">{trigger.kind}</Stamp>}
        </div>
        <div>
          <bdi dir="ltr">
            <code title={t('sched.cron')}>{cron}</code> · <bdi>{cronCadenceLabel(cron, t)}</bdi>
          </bdi>
        </div>
        <div className="job-facts">
          <span title={workspace}>
            <Folder size={12} aria-hidden />
            <bdi>{workspace ? leafName(workspace) : '—'}</bdi>
          </span>
          <span>
            {t('sched.lastRun')}: <bdi>{timeAgoLabel(lastRun, t)}</bdi>
          </span>
          <span>
            {t('sched.next')}: <bdi>{formatRunTime(job.nextRun)}</bdi>
          </span>
        </div>
        {(message || lastEvent) && (
          <div
            className={classes('job-message', lastStatus === 'error' && 'is-bad', isFresh && 'is-fresh')}
            data-event-seq={lastEvent?.seq ?? 0}
            title={message}
            dir="auto"
          >
            {message}
            {message && lastEvent && ' · '}
            {lastEvent && (
              <bdi>
                #{lastEvent.seq} {timeAgoLabel(lastEvent.at, t)}
              </bdi>
            )}
          </div>
        )}
      </div>
      <JobActions job={job} {...actions} />
    </li>
  )
}

/**
 * The colour of the dot; the first match wins. A job that is switched off still shows red if its
 * last run failed, and is live while it runs. Switched off without either, it gives false, which
 * adds no class and leaves the plain dot.
 */
const lampOf = ({ enabled, lastStatus }: ScheduleJob): string | false => {
  if (lastStatus === 'running') return 'dot-live'
  if (lastStatus === 'error') return 'dot-bad'
  return enabled && 'dot-ok'
}

/**
 * The buttons and the switch at the end of the row. Starting, switching and deleting go through
 * store actions; cancelling asks the bridge directly and then loads the jobs again.
 */
function JobActions({ job, webhook, isAvailable, onEdit }: Omit<JobRowProps, 'isFresh'>) {
  const t = useT()
  const { id, workspace, sessionId, enabled } = job
  const { loadJobs, scheduleRemoveJob, scheduleRunJobNow, scheduleToggleJob } = useAppStore.getState()
  const isRunning = job.lastStatus === 'running'
  // The tooltip of the run button, which also explains why it is disabled. An unavailable
  // scheduler is named before a missing workspace: with both, the tooltip speaks of the clock. The
  // aria-label stays the same throughout, so the button keeps its name.
  const why = isAvailable ? (workspace ? 'sched.runNow' : 'sched.noWorkspaceRun') : 'sch.clock.off'

  async function cancel() {
    // The row still says "running" until fresh jobs arrive, so a confirmed cancel loads them.
    // Without a confirmation nothing is loaded.
    if (await bridgeCall('scheduleCancel', id)) await loadJobs()
  }

  // Cancel shows only while the job runs and the bridge has scheduleCancel. Run is disabled for as
  // long, so a running job cannot be started a second time from its row; it also needs a
  // workspace. The copy button takes its text as a function, which builds the address only when
  // called.
  return (
    <div className="item-end">
      {/* What comes and goes stands first, so that nothing moves under the pointer. */}
      {sessionId && (
        <IconButton
          aria-label={t('sched.openChat')}
          title={t('sched.openChat')}
          onClick={() => void showSession(sessionId)}
        >
          <MessageSquareText size={14} aria-hidden />
        </IconButton>
      )}
      {isRunning && bridge.scheduleCancel && (
        <IconButton
          className="is-danger"
          aria-label={t('sched.cancel')}
          title={t('sched.cancel')}
          onClick={() => void cancel()}
        >
          <Square size={13} aria-hidden />
        </IconButton>
      )}
      <IconButton
        aria-label={t('sched.runNow')}
        title={t(why)}
        disabled={!isAvailable || !workspace || isRunning}
        onClick={() => void scheduleRunJobNow(id)}
      >
        <Play size={14} aria-hidden />
      </IconButton>
      <Switch
        label={t('sched.toggle')}
        checked={enabled}
        disabled={!isAvailable}
        onChange={(next) => void scheduleToggleJob(id, next)}
      />
      <IconButton aria-label={t('sched.edit')} title={t('sched.edit')} onClick={onEdit}>
        <Pencil size={14} aria-hidden />
      </IconButton>
      <CopyButton
        label={t('sch.webhook.copyJob')}
        disabled={!webhook}
        text={() => (webhook ? triggerAddress(webhook, id) : '')}
      />
      <IconButton
        className="is-danger"
        aria-label={t('ws.delete')}
        title={t('ws.delete')}
        onClick={() => {
          // The question is answered before the removal is sent; a no leaves the job untouched.
          if (confirmed(t('sched.confirmRemove'))) void scheduleRemoveJob(id)
        }}
      >
        <Trash2 size={14} aria-hidden />
      </IconButton>
    </div>
  )
}
