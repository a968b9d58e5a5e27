import { useEffect } from 'react'
import { type Surfaces, useSurfaces } from '../../hooks/surfaces.ts'
import { sendWindowEvent } from '../../lib/windowEvents.ts'
import { type AppStore, useAppStore } from '../../store/appStore.ts'

interface Shortcut {
  /** Pressed with Control or Command. */
  key: string
  /** Held, or not held. Without a word on it, both will do. */
  shift?: boolean
  /** Only the small letter: with Shift, the key means something else. */
  small?: true
  /** The surface that it opens. Where that is missing, the key does nothing. */
  opens?: keyof Surfaces['panels']
  run: (store: AppStore) => unknown
}

const SHORTCUTS: readonly Shortcut[] = [
  { key: 'k', opens: 'palette', run: (s) => s.setPalette(!s.paletteOpen) },
  { key: 'p', opens: 'palette', run: (s) => s.setPalette(true) },
  { key: 'n', shift: false, run: (s) => s.newSession() },
  { key: 'f', shift: true, run: () => sendWindowEvent('varova:open-search') },
  { key: 's', small: true, run: (s) => s.saveAll() },
  { key: '`', opens: 'terminal', run: (s) => s.toggleTerminal() },
  { key: 'b', small: true, run: (s) => s.toggleSidebar() },
  { key: 'm', opens: 'modelPicker', run: (s) => s.setModelPicker(true) },
]

/** The fixed shortcuts. They hear a key after dialogs, fields and the user's own shortcuts had their turn. */
export function useGlobalKeys(): void {
  const { panels } = useSurfaces()
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const shortcut = SHORTCUTS.find((one) => fits(one, event))
      const run = shortcut ? shortcut.run : leavesFocusMode(event) && ((s: AppStore) => s.setFocusMode(false))
      if (!run) return
      event.preventDefault()
      if (!shortcut?.opens || panels[shortcut.opens]) void run(useAppStore.getState())
    }
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [panels])
}

function fits({ key, shift, small }: Shortcut, event: KeyboardEvent): boolean {
  if (!event.ctrlKey && !event.metaKey) return false
  const pressed = small ? event.key : event.key.toLowerCase()
  return pressed === key && (shift === undefined || shift === event.shiftKey)
}

function leavesFocusMode({ key, target }: KeyboardEvent): boolean {
  const { focusMode, pendingApproval } = useAppStore.getState()
  if (key !== 'Escape' || !focusMode || pendingApproval) return false
  const typing = target instanceof HTMLElement && target.closest('input, textarea, [contenteditable="true"]')
  return !typing && !document.querySelector('[data-modal-open="true"]')
}
