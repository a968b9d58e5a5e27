import { type RefObject, useEffect, useRef } from 'react'
import { useT, useText } from '../../hooks/useT.ts'
import { moveByArrow } from '../ui/arrowKeys.ts'
import { prefetchPage, SETTINGS_GROUPS, type SettingsGroup } from './sections.tsx'

export interface SectionPickerProps {
  active: SettingsGroup
  onSelect: (id: string) => void
}

/** The sections beside the page. Up and down go from one to the next, Tab from the one on show to its page. */
export function SectionList({ active, onSelect }: SectionPickerProps) {
  const t = useT()
  const text = useText()
  const current = useInView(active.id)
  return (
    <nav
      className="section-list"
      aria-label={t('settings.title')}
      onKeyDown={(event) => moveByArrow(event, { isRound: false })}
    >
      <p className="set-card-tt">
        {t('set.rail.sections')}
        <span>{String(SETTINGS_GROUPS.length).padStart(2, '0')}</span>
      </p>
      {SETTINGS_GROUPS.map((group) => {
        const { id, icon: Icon, description } = group
        return (
          <button
            key={id}
            ref={id === active.id ? current : undefined}
            type="button"
            tabIndex={id === active.id ? 0 : -1}
            aria-current={id === active.id ? 'page' : undefined}
            title={text(description)}
            onPointerEnter={() => prefetchPage(group)}
            onFocus={() => prefetchPage(group)}
            onClick={() => onSelect(id)}
          >
            <Icon size={15} strokeWidth={1.7} aria-hidden />
            <span>{t(`set.group.${id}`)}</span>
          </button>
        )
      })}
    </nav>
  )
}

/** For the button of the section on show, which it keeps in sight. */
export function useInView(section: string): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it scrolls to each new section, and not otherwise
  useEffect(() => {
    button.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [section])
  return button
}
