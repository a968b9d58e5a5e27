/*
 * Shows the trigger address and whether the scheduler is listening, and offers the address and the
 * token for copying. While `webhook` is null, both buttons are disabled and a sample address
 * stands in for the real one.
 */
import type { ScheduleWebhook } from '../../../../shared/schedule.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { SectionTitle, Stamp } from '../../ui/marks.tsx'
import { triggerAddress } from './jobs.ts'

/** Before anybody knows where the scheduler really listens. */
const SOMEWHERE = 'http://127.0.0.1:7681/trigger/<jobId>'

/** How other programs on this machine start a job. The token is copied, never shown. */
export function WebhookCard({ webhook }: { webhook: ScheduleWebhook | null }) {
  const t = useT()
  // Decides about the note at the bottom, which is left out for Arabic and shown for any other
  // setting.
  const isEnglish = useAppStore((s) => s.settings.language) !== 'ar'
  const isListening = webhook?.listening === true
  // Three texts for three cases: no data, listening, and known but not listening.
  // `data-webhook-state` knows just two, so no data counts as `down` there.
  const state = webhook ? (isListening ? 'sch.webhook.live' : 'sch.webhook.down') : 'sch.webhook.off'
  // For display only, in the text and the tooltip, with `…` where the token belongs. The real
  // token is read when a copy button asks for its text.
  const address = triggerAddress({ url: webhook?.url ?? SOMEWHERE, token: '…' })
  return (
    <section className="panel">
      <SectionTitle title={t('sch.webhook.title')}>
        <span data-webhook-state={isListening ? 'ready' : 'down'}>
          <Stamp tone={isListening ? 'ok' : 'warn'}>{t(state)}</Stamp>
        </span>
      </SectionTitle>
      <p className="hint">
        {webhook?.error && !isListening ? (
          <>
            {t('sch.webhook.down')}: <bdi>{webhook.error}</bdi>
          </>
        ) : (
          t('sch.webhook.desc')
        )}
      </p>
      <code className="webhook-address" dir="ltr" title={address}>
        {address}
      </code>
      <div className="webhook-copy">
        <CopyButton
          isLabelled
          label={t('sch.webhook.copyUrl')}
          disabled={!webhook}
          text={() => (webhook ? triggerAddress(webhook) : '')}
        />
        <CopyButton
          isLabelled
          label={t('sch.webhook.copyToken')}
          disabled={!webhook}
          text={() => webhook?.token ?? ''}
        />
      </div>
      {isEnglish && <p className="hint">{t('sch.webhook.tokenNote')}</p>}
    </section>
  )
}
