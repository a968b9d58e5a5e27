/*
 * Shows the installed version and lets the user check for, download and install a newer one, each
 * by its own button. A click sends a request over the bridge and keeps only whether it went
 * through; what there is to download or install is drawn from the status held by useUpdateStatus.
 * A rejected request becomes a local failure text, which outranks the status until the next
 * attempt clears it. The feed address is edited in FeedField, but whether it is wrong is held
 * here, because that also blocks the check button.
 */
import { Download, RefreshCw, TriangleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import { APP_VERSION } from '../../../../../shared/base/version.ts'
import type { UpdateStatus } from '../../../../../shared/bridge/updates.ts'
import { fields as f } from '../../../../../shared/settings/fields.ts'
import { useT, useText } from '../../../../hooks/useT.ts'
import { errorTextOf } from '../../../../lib/errors.ts'
import { ask, bridgeCall, bridgeSubscribe } from '../../../../store/bridge.ts'
import { Button } from '../../../ui/Button.tsx'
import { ProgressBar, Stamp } from '../../../ui/marks.tsx'
import { SettingNote } from '../../../ui/settings.tsx'
import { Row, SettingCard, SwitchRow } from '../../kit/rows.tsx'
import { SettingsSection } from '../../kit/SettingsSection.tsx'
import { FeedField } from './FeedField.tsx'
import { formatMegabytes, percentOf, updateStamp } from './status.ts'

/**
 * Used while no status is known, and for a push that carries no value.
 */
const IDLE: UpdateStatus = { state: 'idle', since: 0 }

/** Newer versions of the program: nothing is downloaded or installed without a click. */
export function UpdatesSettings() {
  const t = useT()
  const text = useText()
  const status = useUpdateStatus()
  const [failure, setFailure] = useState<string | null>(null)
  const [isChecking, setChecking] = useState(false)
  // The outcome of the last check request. Saving a feed address sets it back to false.
  const [isChecked, setChecked] = useState(false)
  const [isFeedWrong, setFeedWrong] = useState(false)

  /** What comes of it is told by the status. */
  async function attempt(work: () => Promise<unknown>): Promise<boolean> {
    // Cleared first, so that an older failure does not cover the status of this attempt.
    setFailure(null)
    try {
      await work()
      return true
    } catch (error) {
      // The stamp tests failure against null, but the message below is drawn only for a text that
      // is not empty. String(error) steps in when errorTextOf yields an empty one, so that the
      // stamp does not say "Error" without a reason beside it.
      setFailure(errorTextOf(error) || String(error))
      return false
    }
  }
  async function check(): Promise<void> {
    setChecking(true)
    // A rejected request comes back from attempt as false, not as an exception, so the next line
    // still runs and the button does not stay disabled.
    setChecked(await attempt(() => ask('updateCheck')))
    setChecking(false)
  }

  const { state, info } = status
  // The local failure goes first. If a download request is rejected while the state is
  // "available", the stamp reads "Error" and the text appears, but the download button stays for
  // another try, since it looks at the state alone.
  const error = failure ?? (state === 'error' ? status.error : undefined)
  return (
    <SettingsSection id="updates">
      <SettingCard>
        <Row k="set.updates.current">{() => <Stamp dir="ltr">v{APP_VERSION}</Stamp>}</Row>
        <FeedField
          isWrong={isFeedWrong}
          onWrong={setFeedWrong}
          onSave={async (url) => {
            // The "Checked just now" note spoke of the address before this one. A rejected save is
            // shown here through attempt and does not reach FeedField, which goes on to read back
            // the address in force.
            setChecked(false)
            await attempt(() => ask('updateSetFeedUrl', url))
          }}
        />
        <SwitchRow of={f.autoCheck} k="set.updates.autoCheck" />
        <div className="set-actions updates-actions">
          <Button variant="primary" disabled={isChecking || isFeedWrong} onClick={() => void check()}>
            <RefreshCw size={14} className={isChecking ? 'turning' : ''} aria-hidden />
            {t('set.updates.check')}
          </Button>
          {state === 'available' && (
            <Button onClick={() => void attempt(() => ask('updateDownload'))}>
              <Download size={14} aria-hidden />
              {t('set.updates.download')}
            </Button>
          )}
          {state === 'downloaded' && (
            <Button variant="primary" onClick={() => void attempt(() => ask('updateInstall'))}>
              {t('set.updates.install')}
            </Button>
          )}
          <StatusStamp status={failure === null ? status : { ...status, state: 'error' }} />
        </div>
        {state === 'downloading' && <Progress status={status} />}
        {info?.releaseNotes && state !== 'error' && (
          <p className="set-note release-notes" dir="auto">
            {info.releaseNotes}
          </p>
        )}
        {error && (
          <p className="set-note is-bad" role="alert">
            <code dir="auto">{error}</code>
          </p>
        )}
        {isChecked && !error && <SettingNote>{text(JUST_CHECKED)}</SettingNote>}
      </SettingCard>
      <SettingNote>
        <TriangleAlert size={13} aria-hidden /> {text(UNSIGNED)}
      </SettingNote>
    </SettingsSection>
  )
}

const JUST_CHECKED = { en: 'Checked just now.', ar: 'فُحص الآن.' }

const UNSIGNED = {
  en: 'Today’s builds are unsigned: the updater can still install NSIS builds, but the Windows SmartScreen warning stays until a signing certificate ships. Integrity rests on the HTTPS feed alone. Nothing ever downloads by itself.',
  ar: 'إصدارات اليوم غير موقّعة: يستطيع المُحدِّث تثبيت إصدارات NSIS، لكن تحذير Windows SmartScreen يبقى حتى تتوفر شهادة توقيع. تعتمد السلامة على خلاصة HTTPS وحدها. لا شيء يُنزَّل من تلقاء نفسه.',
}

/** As it is pushed. What a call answers is older than that. */
function useUpdateStatus(): UpdateStatus {
  // null means that nothing has been heard yet, which must be told apart from a pushed idle
  // status.
  const [status, setStatus] = useState<UpdateStatus | null>(null)
  useEffect(() => {
    // Subscribed before the question below is asked, so a push that comes while the answer is
    // under way is not missed.
    const end = bridgeSubscribe('onUpdateStatus', (pushed) => setStatus(pushed ?? IDLE))
    // The answer counts only if no push came first. If "available" was pushed and the call then
    // answers "checking", pushed is not null and "available" stays.
    void bridgeCall('updateStatus').then((known) => setStatus((pushed) => pushed ?? known))
    return end
  }, [])
  return status ?? IDLE
}

function StatusStamp({ status }: { status: UpdateStatus }) {
  const text = useText()
  const [label, tone] = updateStamp(status)
  return <Stamp tone={tone}>{text(label)}</Stamp>
}

function Progress({ status }: { status: UpdateStatus }) {
  const text = useText()
  // A missing or zero size becomes an empty string, and then both sizes are left out. At 50
  // percent, 5,242,880 of 10,485,760 bytes reads "50% · 5.0 MB / 10.0 MB"; with nothing
  // transferred yet, just "0%".
  const sizes = [status.progress?.transferred, status.progress?.total].map(formatMegabytes)
  return (
    <div className="update-progress" dir="ltr">
      <ProgressBar
        label={text({ en: 'Download progress', ar: 'تقدّم التنزيل' })}
        percent={percentOf(status)}
      />
      <span>
        {percentOf(status)}%{sizes.every(Boolean) && ` · ${sizes.join(' / ')}`}
      </span>
    </div>
  )
}
