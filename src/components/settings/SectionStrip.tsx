/*
 * Shows the sections as a row of tabs and reports the chosen one to its parent, which owns the
 * selection. An arrow key both moves the focus and clicks the tab it lands on, so the page changes
 * at once; in SectionList the arrows move the focus alone.
 */
import { useT } from '../../hooks/useT.ts'
import { moveByArrow } from '../ui/arrowKeys.ts'
import { type SectionPickerProps, useInView } from './SectionList.tsx'
import { SETTINGS_GROUPS } from './sections.tsx'

/** The sections above the page, where the window is too narrow for the list. */
export function SectionStrip({ active, onSelect }: SectionPickerProps) {
  const t = useT()
  // The ref goes to the active tab only, so a change of section scrolls the new tab into sight.
  const current = useInView(active.id)
  return (
    <div
      className="section-strip"
      role="tablist"
      aria-label={t('settings.title')}
      onKeyDown={(event) => moveByArrow(event)?.click()}
    >
      {SETTINGS_GROUPS.map(({ id, icon: Icon }) => (
        <button
          key={id}
          ref={id === active.id ? current : undefined}
          type="button"
          role="tab"
          aria-selected={id === active.id}
          tabIndex={id === active.id ? 0 : -1}
          onClick={() => onSelect(id)}
        >
          <Icon size={14} aria-hidden />
          {t(`set.group.${id}`)}
        </button>
      ))}
    </div>
  )
}
