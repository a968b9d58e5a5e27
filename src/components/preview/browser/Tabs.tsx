/*
 * Draws an entry for each open tab, with buttons to select and close it, and a last button for a
 * new tab. It holds no state: a click goes to act, and the marked tab changes when the parent
 * passes new tabs.
 */
import { Globe, Plus, X } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { IconButton } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import type { BrowserTab } from './browserState.ts'

/** The pages that the agent has open. */
export function Tabs({
  tabs,
  act,
}: {
  /**
   * The ids serve as React keys, so no two tabs may share one. A tab without a title shows its id.
   */
  tabs: readonly BrowserTab[]
  /**
   * Gets 'select' or 'close' with the id of a tab, or 'new' without one.
   */
  act: (action: string, tabId?: string) => Promise<void>
}) {
  const t = useT()
  return (
    <div className="dock-tabs">
      {tabs.map(({ id, url, title, isActive }) => (
        <span key={id} className={classes('dock-tab', isActive && 'is-active')} title={`${url}\n${title}`}>
          <button type="button" aria-pressed={isActive} onClick={() => void act('select', id)}>
            <Globe size={12} aria-hidden />
            <span dir="auto">{title || id}</span>
          </button>
          <IconButton
            aria-label={t('bdock.tab.close')}
            title={t('bdock.tab.close')}
            onClick={() => void act('close', id)}
          >
            <X size={11} aria-hidden />
          </IconButton>
        </span>
      ))}
      <IconButton aria-label={t('bdock.tab.new')} title={t('bdock.tab.new')} onClick={() => void act('new')}>
        <Plus size={14} aria-hidden />
      </IconButton>
    </div>
  )
}
