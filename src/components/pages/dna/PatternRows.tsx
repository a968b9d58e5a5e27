/*
 * Lists the user's recurring patterns, each with its kind, a bar for confidence, a count and when
 * it was last seen. Rows keep the order they are given in. The removal button defined at the end
 * serves the feedback rows as well: without a callback it turns into the folder mark, so the
 * caller decides by ownership alone.
 */
import { X } from 'lucide-react'
import type { DnaPattern } from '../../../../shared/learned/userModel.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { shortTimeAgo } from '../../../lib/format/relativeTime.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { IconButton } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import { ProgressBar, Stamp } from '../../ui/marks.tsx'
import { FolderMark } from './DnaChipList.tsx'
import { DnaSection } from './DnaSection.tsx'
import { PATTERN_TONES } from './tables.ts'

/**
 * The head still counts all patterns: with 75 of them it says 75 above 60 rows.
 */
const MAX_ROWS = 60
/** Below this, a pattern was not seen often enough to be sure. */
const UNSURE = 0.6
/**
 * Keeps a sliver of the bar visible at very low confidence. At 0.01 the bar is drawn at 4 percent
 * while its label says 1%.
 */
const LEAST_PERCENT = 4

interface PatternRowsProps {
  patterns: readonly DnaPattern[]
  /**
   * Asked once per row; a pattern that is not the user's own gets no removal callback.
   */
  isOwn: (id: string) => boolean
  onForget: (id: string) => void
}

/** What the user does again and again. */
export function PatternRows({ patterns, isOwn, onForget }: PatternRowsProps) {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  return (
    <DnaSection
      no="02"
      title="dna.patterns"
      tip="dna.patterns.tip"
      end={
        patterns.length > 0 && <Stamp>{digits(t('dna.patternCount', null, { n: patterns.length }))}</Stamp>
      }
    >
      {patterns.length === 0 && <p className="hint">{t('dna.patternEmpty')}</p>}
      <ul>
        {patterns.slice(0, MAX_ROWS).map(({ id, kind, text, count, confidence, lastSeen }) => {
          // Confidence is a share between 0 and 1. The low mark compares the raw share, not this
          // rounded figure, so 0.598 reads as 60% and is still marked as unsure.
          const percent = Math.round(confidence * 100)
          // Serves as tooltip and as the bar's label, so the true figure can be read even where
          // the bar is padded.
          const sureness = digits(`${t('dna.confidence')}: ${percent}%`)
          return (
            <li key={id} className="item-row dna-row">
              <div className="item-texts">
                <span dir="auto" title={text}>
                  {text}
                </span>
                <div className="dna-facts">
                  <Stamp tone={PATTERN_TONES[kind]}>{kind.toUpperCase()}</Stamp>
                  <span title={sureness} className={classes('dna-sureness', confidence < UNSURE && 'is-low')}>
                    <ProgressBar label={sureness} percent={Math.max(LEAST_PERCENT, percent)} />
                  </span>
                  <bdi dir="ltr" title={digits(t('dna.countTip', null, { n: count }))}>
                    {digits(`×${count}`)}
                  </bdi>
                  <span title={t('dna.lastSeen')}>
                    {lastSeen ? digits(shortTimeAgo(lastSeen, language)) : ''}
                  </span>
                </div>
              </div>
              <ForgetButton
                label={t('dna.removePattern')}
                onClick={isOwn(id) ? () => onForget(id) : undefined}
              />
            </li>
          )
        })}
      </ul>
    </DnaSection>
  )
}

/** What a folder has brought along goes with the folder alone. */
export const ForgetButton = ({ label, onClick }: { label: string; onClick: (() => void) | undefined }) => (
  <span className="item-end">
    {onClick ? (
      <IconButton aria-label={label} title={label} onClick={onClick}>
        <X size={14} aria-hidden />
      </IconButton>
    ) : (
      <FolderMark />
    )}
  </span>
)
