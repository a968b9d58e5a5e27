/*
 * A form for adding or changing a scheduled job. The field values belong to the parent: each input
 * sends a complete new JobForm up through onChange and shows what comes back as a prop. On submit
 * the form is turned into an input, checked, saved through saveJob and closed only if that
 * succeeded. Its own state is limited to what useActions keeps about the running save.
 */
import { X } from 'lucide-react'
import type { FormEvent } from 'react'
import { useActions } from '../../../hooks/useActions.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { FolderField } from '../../ui/FolderField.tsx'
import { Field, TextInput } from '../../ui/inputs.tsx'
import { SegmentedControl } from '../../ui/SegmentedControl.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { faultOf, inputOf, type JobForm } from './jobs.ts'
import { saveJob } from './saveJob.ts'
import { SAVE_CHANGES } from './texts.ts'

const PRESETS = [
  { value: '* * * * *', label: 'sch.preset.min' },
  { value: '@hourly', label: 'sch.preset.hour' },
  { value: '0 9 * * *', label: 'sch.preset.day' },
  { value: '0 9 * * 1-5', label: 'sch.preset.weekday' },
]

/**
 * Kept literal by "as const", so that the chosen mode is typed as one of these three and not as
 * any string.
 */
const MODES = [
  { value: 'read', label: 'sch.mode.read' },
  { value: 'autoEdit', label: 'sch.mode.auto' },
  { value: 'fullAccess', label: 'sch.mode.full' },
] as const

interface JobEditorProps {
  /**
   * An id in it means that an existing job is being changed; without one, a job is added.
   */
  form: JobForm
  onChange: (form: JobForm) => void
  onClose: () => void
  /**
   * When false, saving ends in a notice, while the fields can still be filled in.
   */
  isAvailable: boolean
}

export function JobEditor({ form, onChange, onClose, isAvailable }: JobEditorProps) {
  const t = useT()
  const text = useText()
  // Passed to inputOf along with the form, and shown as the placeholder while the folder field is
  // empty.
  const workspace = useAppStore((s) => s.workspace)
  const notify = useAppStore((s) => s.notify)
  const { busy, run } = useActions()
  // Builds on the form of the current render. Fields that change together belong in one call,
  // because a second call in the same render would start from the old form and undo the first.
  const change = (some: Partial<JobForm>) => onChange({ ...form, ...some })
  const title = t(form.id ? 'sched.edit' : 'sched.add')

  async function save() {
    const input = inputOf(form, workspace)
    // Availability comes first: while it is missing, the fields are not checked and the notice
    // speaks of the clock alone. A fault is a text key, which t turns into the notice.
    const fault = isAvailable ? faultOf(input) : 'sch.clock.off'
    if (fault) return notify(t(fault))
    // With an id the existing job is meant; for a new one it is not set.
    const saved = await saveJob(input, form.id)
    // Notice and success are told apart: a text is shown whether or not the job was saved.
    if (saved.text) notify(t(saved.text))
    // After a failure the form stays open, and nothing typed is lost.
    if (saved.ok) onClose()
  }

  function submit(event: FormEvent) {
    // Keeps the browser from submitting the form and loading the page anew.
    event.preventDefault()
    // While an action is running, a further submit is dropped, so a double click does not save the
    // job twice.
    if (!busy) void run('save', save)
  }

  return (
    <form className="panel panel-form job-editor" aria-label={title} onSubmit={submit}>
      <header>
        <div>
          <h3>{title}</h3>
          <p className="hint">{t('sch.editor.sub')}</p>
        </div>
        <IconButton aria-label={t('ws.cancel')} title={t('ws.cancel')} onClick={onClose}>
          <X size={15} aria-hidden />
        </IconButton>
      </header>
      <div className="job-editor-pair">
        <Field label={t('sched.name')}>
          <TextInput
            autoFocus
            dir="auto"
            placeholder={t('sched.namePh')}
            value={form.name}
            onChange={(event) => change({ name: event.target.value })}
          />
        </Field>
        <FolderField
          label={t('sched.workspace')}
          placeholder={workspace || t('misc.notify.noWorkspace')}
          value={form.workspace}
          onChange={(path) => change({ workspace: path })}
        />
      </div>
      <Field label={t('sched.prompt')}>
        <textarea
          className="input"
          dir="auto"
          rows={3}
          placeholder={t('sched.promptPh')}
          value={form.prompt}
          onChange={(event) => change({ prompt: event.target.value })}
        />
      </Field>
      <div className="job-editor-pair">
        <div className="field">
          <span className="micro-label">{t('sched.cron')}</span>
          <SegmentedControl
            ariaLabel={t('sch.presets')}
            value={form.cron.trim()}
            options={PRESETS.map(({ value, label }) => ({ value, label: t(label) }))}
            onChange={(cron) => change({ cron })}
          />
          <TextInput
            dir="ltr"
            className="mono"
            spellCheck={false}
            autoComplete="off"
            aria-label={t('sched.cron')}
            placeholder={t('sched.cronPh')}
            value={form.cron}
            onChange={(event) => change({ cron: event.target.value })}
          />
          <span className="field-hint">
            <bdi>{t('sched.cronHint')}</bdi>
          </span>
        </div>
        <div className="field">
          <span className="micro-label">{t('sch.mode')}</span>
          <SegmentedControl
            ariaLabel={t('sch.mode')}
            value={form.mode}
            options={MODES.map(({ value, label }) => ({ value, label: t(label) }))}
            onChange={(mode) => change({ mode })}
          />
        </div>
      </div>
      <p className="hint">{t(form.id ? 'sch.editNote' : 'sch.addNote')}</p>
      <footer>
        <span className="job-editor-enabled">
          <Switch
            label={t('sched.toggle')}
            checked={form.enabled}
            onChange={(enabled) => change({ enabled })}
          />
          {t('sch.enabled')}
        </span>
        <Button onClick={onClose}>{t('ws.cancel')}</Button>
        <Button type="submit" variant="primary" disabled={busy !== null}>
          {form.id ? text(SAVE_CHANGES) : t('sched.add')}
        </Button>
      </footer>
    </form>
  )
}
