/*
 * Draws the window's minimize, maximize and close buttons from one table and sends the pressed
 * action over the bridge.
 */
import { Minus, Square, X } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridgeCall } from '../../../store/bridge.ts'

/**
 * `action` is at once the React key, part of the class name and the word sent to the bridge. `as
 * const` keeps the three literals, from which `press` takes its parameter type.
 */
const CONTROLS = [
  { action: 'min', label: 'win.minimize', Icon: Minus },
  { action: 'max', label: 'win.maximize', Icon: Square },
  { action: 'close', label: 'win.close', Icon: X },
] as const

export function WindowControls() {
  const t = useT()
  return (
    <div className="win-controls">
      {CONTROLS.map(({ action, label, Icon }) => (
        <button
          key={action}
          type="button"
          className={`win-${action}`}
          aria-label={t(label)}
          title={t(label)}
          onClick={() => void press(action)}
        >
          <Icon size={action === 'max' ? 12 : 15} aria-hidden />
        </button>
      ))}
    </div>
  )
}

/**
 * The save is awaited before the call, or the window could be gone before the session is written.
 */
async function press(action: (typeof CONTROLS)[number]['action']): Promise<void> {
  // The program closes its window without asking the page.
  if (action === 'close') await useAppStore.getState().saveSessionNow()
  await bridgeCall('win', action)
}
