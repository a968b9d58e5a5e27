import type { ReactNode } from 'react'
import { moveByArrow } from '../../ui/arrowKeys.ts'
import { classes } from '../../ui/classes.ts'

interface TabListProps<T> {
  /** The same as that of the `TabPanel` below. */
  id: string
  value: T
  tabs: readonly { value: T; label: ReactNode }[]
  onChange: (value: T) => void
  label: string
}

/** The parts of a page, one shown at a time. Tab reaches the list once, the arrow keys choose. */
export function TabList<T extends string>({ id, value, tabs, onChange, label }: TabListProps<T>) {
  return (
    <div
      role="tablist"
      aria-label={label}
      className="tabs"
      onKeyDown={(event) => moveByArrow(event)?.click()}
    >
      {tabs.map((tab) => {
        const isShown = tab.value === value
        return (
          <button
            key={tab.value}
            type="button"
            role="tab"
            id={`${id}-${tab.value}`}
            aria-selected={isShown}
            aria-controls={isShown ? `${id}-panel` : undefined}
            tabIndex={isShown ? 0 : -1}
            className={classes('tab', isShown && 'is-active')}
            onClick={() => onChange(tab.value)}
          >
            {tab.label}
          </button>
        )
      })}
    </div>
  )
}

/** What the chosen tab shows. */
export const TabPanel = ({ id, value, children }: { id: string; value: string; children: ReactNode }) => (
  <div role="tabpanel" id={`${id}-panel`} aria-labelledby={`${id}-${value}`}>
    {children}
  </div>
)
