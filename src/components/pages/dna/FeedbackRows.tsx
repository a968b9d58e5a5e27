/*
 * Lists the newest remarks the user has made about answers, under a head that tells how many there
 * are in all. The total is passed in apart from the list, since the list may hold fewer than were
 * counted. A remark is known by its timestamp, which both decides whether it may be removed and
 * names it to the parent.
 */
import type { DnaFeedback } from '../../../../shared/learned/userModel.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { shortTimeAgo } from '../../../lib/format/relativeTime.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Stamp } from '../../ui/marks.tsx'
import { DnaSection } from './DnaSection.tsx'
import { ForgetButton } from './PatternRows.tsx'
import { FEEDBACK_TONES } from './tables.ts'

/**
 * Caps the rows drawn, not the count in the head.
 */
const MAX_ROWS = 10

interface FeedbackRowsProps {
  /** Newest first. */
  feedback: readonly DnaFeedback[]
  /** There may be more than the model tells. */
  total: number
  /**
   * False for a remark that cannot be taken back here; its row then gets the folder mark instead
   * of a button.
   */
  isOwn: (ts: number) => boolean
  onForget: (ts: number) => void
}

/** What the user has said about answers. */
export function FeedbackRows({ feedback, total, isOwn, onForget }: FeedbackRowsProps) {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  // Cuts from the front, so the newest stay only as long as the caller keeps the order.
  const shown = feedback.slice(0, MAX_ROWS)
  // With a total of 25 and 10 rows, the head shows 25 and adds a hint that 10 are shown; with 7 of
  // 7 the hint is left out. The row key joins timestamp and note, so two remarks from the same
  // millisecond stay apart if their words differ.
  return (
    <DnaSection
      no="03"
      title="dna.feedback"
      tip="dna.feedback.tip"
      end={
        shown.length > 0 && (
          <>
            <Stamp>{digits(t('dna.fbCount', null, { n: total }))}</Stamp>
            {total > shown.length && (
              <span className="hint">{digits(t('dna.fbShown', null, { n: shown.length }))}</span>
            )}
          </>
        )
      }
    >
      {shown.length === 0 && <p className="hint">{t('dna.fbEmpty')}</p>}
      <ul>
        {shown.map(({ ts, kind, note, context }) => (
          <li key={`${ts} ${note}`} className="item-row dna-row">
            <div className="item-texts">
              <span dir="auto">{note}</span>
              <div className="dna-facts">
                <Stamp tone={FEEDBACK_TONES[kind]} title={t(`dna.fb.${kind}`)}>
                  {kind.toUpperCase()}
                </Stamp>
                {context && (
                  <bdi className="dna-context" title={`${t('dna.fb.contextTip')}: ${context}`}>
                    {context}
                  </bdi>
                )}
                <span>{digits(shortTimeAgo(ts, language))}</span>
              </div>
            </div>
            <ForgetButton label={t('dna.fb.forget')} onClick={isOwn(ts) ? () => onForget(ts) : undefined} />
          </li>
        ))}
      </ul>
    </DnaSection>
  )
}
