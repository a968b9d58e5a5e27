import { RotateCcw } from 'lucide-react'
import type { ReactNode } from 'react'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import type { Text } from '../../../i18n/dictionary.ts'
import { IconButton } from '../../ui/Button.tsx'
import { HEADS, type HeadedSection } from '../heads.ts'
import { SectionGlyph } from './glyphs.tsx'

interface SettingsSectionProps {
  id: HeadedSection
  /** Puts the section back to its defaults. Without it there is no button for that. */
  onReset?: () => void
  /** What else it takes away, which the page does not show. */
  resetHint?: Text
  children: ReactNode
}

/** The frame of every settings page. */
export function SettingsSection({ id, onReset, resetHint, children }: SettingsSectionProps) {
  const t = useT()
  const text = useText()
  const numerals = useNumerals()
  const { eyebrow, title, lede } = HEADS[id]
  return (
    <div className="set-page">
      <header className="set-head">
        <div className="set-head-text">
          <p className="eyebrow">
            {numerals(/^\d/.test(eyebrow) ? `${eyebrow} / ${text(title)}` : text(eyebrow))}
          </p>
          <h2>{text(title)}</h2>
          <p className="set-lede">{numerals(text(lede))}</p>
        </div>
        {onReset && (
          <IconButton
            aria-label={t('settings.reset')}
            title={[t('settings.reset'), resetHint && text(resetHint)].filter(Boolean).join('. ')}
            onClick={onReset}
          >
            <RotateCcw size={14} aria-hidden />
          </IconButton>
        )}
        <SectionGlyph kind={id} />
      </header>
      {children}
    </div>
  )
}
