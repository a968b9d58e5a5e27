/*
 * Shows the saved checkpoints in a dialog and has the chosen one restored. The list lies in the
 * store under rewindPicker, and closing the dialog sets it to null. The dialog is open for as long
 * as it is mounted, so whoever renders it decides when it appears. Each row calls the store's
 * restoreCheckpoint by itself, without a callback from the dialog.
 */
import { History, Undo2 } from 'lucide-react'
import type { CheckpointEntry } from '../../../shared/workspace/git.ts'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { formatTimeOfDay } from '../../lib/format/timeOfDay.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Button } from '../ui/Button.tsx'
import { Modal } from '../ui/Modal.tsx'
import { Stamp } from '../ui/marks.tsx'

/** The checkpoints that are offered, the newest first. To choose one closes the dialog and puts its files back. */
export function RewindPicker() {
  const t = useT()
  const digits = useNumerals()
  // The fallback stands outside the selector, which thus returns what the store holds and not a
  // new array at each read. Null and an empty list look the same here: a title with a count of 0
  // and the line for an empty list.
  const checkpoints = useAppStore((s) => s.rewindPicker) ?? []
  const { setRewindPicker } = useAppStore.getState()
  const close = () => setRewindPicker(null)
  return (
    <Modal
      open
      onClose={close}
      width={500}
      z={60}
      title={
        <span className="rewind-title">
          <History size={15} aria-hidden />
          {t('slash.rewind.list', null, { n: digits(checkpoints.length) })}
        </span>
      }
      footer={
        <Button variant="ghost" onClick={close}>
          {t('slash.rewind.close')}
        </Button>
      }
    >
      <p className="rewind-hint">{t('slash.rewind.pick')}</p>
      {checkpoints.length === 0 && <p role="status">{t('slash.rewind.empty')}</p>}
      <ul className="rewind-list">
        {checkpoints.map((checkpoint, at) => (
          <li key={checkpoint.id}>
            <CheckpointRow checkpoint={checkpoint} isLatest={at === 0} />
          </li>
        ))}
      </ul>
    </Modal>
  )
}

/**
 * One checkpoint as a single wide button. The mark for the latest goes by position alone: the list
 * is not sorted here, so the store must hold it with the newest first.
 */
function CheckpointRow({ checkpoint, isLatest }: { checkpoint: CheckpointEntry; isLatest: boolean }) {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  const running = useAppStore((s) => s.running)
  const { restoreCheckpoint } = useAppStore.getState()
  // The time has to be a valid one, since toISOString throws a RangeError for an invalid date and
  // the row could not be drawn.
  const { id, label, at, fileCount } = checkpoint
  const files = t('slash.rewind.files', null, { n: digits(fileCount) })
  return (
    <button
      type="button"
      className="rewind-row"
      // The agent is writing in the same files.
      disabled={running}
      aria-label={`${t('slash.rewind.restore')} — ${label}`}
      title={t('slash.rewind.restore')}
      onClick={() => void restoreCheckpoint(id)}
    >
      <span className="rewind-label" dir="auto" title={label}>
        {label}
      </span>
      {isLatest && <Stamp tone="acc">{t('slash.rewind.latest')}</Stamp>}
      <time className="rewind-time" dir="ltr" dateTime={new Date(at).toISOString()}>
        {digits(formatTimeOfDay(at, language))} · <bdi>{files}</bdi>
      </time>
      <span className="rewind-go">
        <Undo2 size={13} aria-hidden />
        {t('slash.rewind.restore')}
      </span>
    </button>
  )
}
