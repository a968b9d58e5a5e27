/*
 * Shows what has been recorded about the agent's claims: four figures, the latest proofs, and a
 * ledger of runs that claimed success. One request feeds all three cards, so they load, fail and
 * refresh together. Loading puts spinners in the figures, a failure is told in the proofs card,
 * and the notes for empty lists wait for a good answer. Opening the artifacts folder is a separate
 * call that leaves the loaded data alone.
 */
import { FolderOpen, RefreshCw, ShieldCheck } from 'lucide-react'
import type { EvidenceList, EvidenceProofRow } from '../../../../shared/bridge/settings.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { formatDateTime } from '../../../lib/format/dateTime.ts'
import { leafName } from '../../../lib/paths.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask, bridgeCall } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { SettingNote } from '../../ui/settings.tsx'
import { Figures } from '../kit/Figures.tsx'
import { SettingCard } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'

/**
 * Sent with the request as the number of proofs wanted; the page does not cut the list itself.
 */
const PROOFS = 10
const NOT_OPENED = { en: 'Could not open the artifacts folder', ar: 'تعذّر فتح مجلد الأدلة' }

/** How many of the runs that claimed success were overruled. */
export const falseDonePercent = ({ claimed, rate }: Pick<EvidenceList['falseDone'], 'claimed' | 'rate'>) =>
  claimed > 0 ? Math.round(rate * 100) : 0

/** What keeps the agent honest: signed proofs, and the runs that claimed too much. */
export function EvidenceSettings() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const { data, error, loading, reload } = useLoad(() => ask('evidenceList', PROOFS), [])
  // Before the first answer both parts are undefined, which is why the reads below use optional
  // chaining and fallbacks.
  const { proofs, falseDone } = data ?? {}
  // Keeps the notes for empty lists back while loading and after a failure, when a missing list
  // does not mean that there are no records.
  const isRead = !loading && error === null

  // The fallback is for a missing value only, so a count of 0 is shown as 0 and not as a dash. The
  // rate arrives as a fraction: 0.125 becomes 12.5 and is rounded to 13%, while no claimed runs
  // give 0%. Without data the percentage is not computed and the dash stands in.
  const figure = (label: string, value: string | number | undefined) => ({
    label,
    value: loading ? <Spinner /> : digits(value ?? '—'),
  })
  async function openFolder(): Promise<void> {
    const answer = await bridgeCall('evidenceOpenFolder')
    // The call may come back without an answer. Its own error text is preferred, and the general
    // sentence covers an empty or missing one.
    if (!answer?.ok) useAppStore.getState().notify(answer?.error || text(NOT_OPENED))
  }

  return (
    <SettingsSection id="evidence">
      <SettingCard title="settings.evidence.counts">
        <Figures
          of={[
            figure('settings.evidence.proofs', proofs?.count),
            figure('settings.evidence.claimed', falseDone?.claimed),
            figure('settings.evidence.falseDone', falseDone?.falseDone),
            figure('settings.evidence.rate', falseDone && `${falseDonePercent(falseDone)}%`),
          ]}
        />
        <div className="set-actions">
          <Button onClick={() => void openFolder()}>
            <FolderOpen size={14} aria-hidden />
            {t('settings.evidence.openFolder')}
          </Button>
          <Button variant="ghost" disabled={loading} onClick={reload}>
            <RefreshCw size={14} className={loading ? 'turning' : ''} aria-hidden />
            {t('chat.retry')}
          </Button>
        </div>
        {proofs?.dir && (
          <SettingNote>
            <code className="set-path" dir="ltr" title={proofs.dir}>
              {proofs.dir}
            </code>
          </SettingNote>
        )}
      </SettingCard>
      <SettingCard title="settings.evidence.latestProofs">
        {error !== null && (
          <p className="set-note is-bad" role="alert">
            {t('settings.evidence.readFailed')}
          </p>
        )}
        {isRead && !proofs?.recent.length && <SettingNote>{t('settings.evidence.empty')}</SettingNote>}
        <ul className="set-records">
          {proofs?.recent.map((proof) => (
            <ProofLine key={proof.file} proof={proof} />
          ))}
        </ul>
      </SettingCard>
      <SettingCard title="settings.evidence.falseDoneLedger">
        {isRead && !falseDone?.recent.length && (
          <SettingNote>{t('settings.evidence.falseDoneEmpty')}</SettingNote>
        )}
        <Ledger entries={falseDone?.recent ?? []} />
        <SettingNote>{t('settings.evidence.falseDoneNote')}</SettingNote>
      </SettingCard>
    </SettingsSection>
  )
}

/**
 * Verdicts not listed here get the default tone. A missing verdict is looked up as an empty
 * string, finds nothing, and is drawn as a neutral dash.
 */
const VERDICT_TONES: Partial<Record<string, 'acc' | 'warn'>> = { proven: 'acc', partial: 'warn' }

function ProofLine({ proof }: { proof: EvidenceProofRow }) {
  const { file, verdict, workspaceName, createdAt } = proof
  return (
    <li title={file}>
      <ShieldCheck size={14} aria-hidden />
      <code dir="ltr">{leafName(file)}</code>
      <Stamp tone={VERDICT_TONES[verdict ?? ''] ?? 'default'}>{verdict || '—'}</Stamp>
      {workspaceName && <bdi className="proof-folder">{workspaceName}</bdi>}
      <When time={createdAt} />
    </li>
  )
}

/** They come oldest first. */
function Ledger({ entries }: { entries: EvidenceList['falseDone']['recent'] }) {
  // The order is turned round on a copy, since `toReversed` leaves the loaded array as it was;
  // reversing in place would flip the list again on the next drawing. The time is part of the key
  // because a run id can be empty.
  const t = useT()
  return (
    <ul className="set-records">
      {entries.toReversed().map(({ runId, at, gateVerdict, falseDone }) => (
        <li key={`${runId} ${at}`}>
          <code dir="ltr">{runId || '—'}</code>
          <Stamp tone={falseDone ? 'bad' : 'acc'}>
            {t(`settings.evidence.${falseDone ? 'falseDoneYes' : 'falseDoneNo'}`)}
          </Stamp>
          <span>{gateVerdict}</span>
          <When time={at} />
        </li>
      ))}
    </ul>
  )
}

/**
 * Subscribes to the language by itself, so times are formatted anew when the language changes.
 */
function When({ time }: { time: string | number | undefined }) {
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  return <time>{digits(formatDateTime(time, language))}</time>
}
