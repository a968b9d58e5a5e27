import { useEffect } from 'react'
import { pressedCommand } from '../../commands/find.ts'
import { runCommand } from '../../commands/run.ts'
import { useAppStore } from '../../store/appStore.ts'

/** The keys of the commands. They are heard after dialogs, fields and the user's own shortcuts had their turn. */
export function useGlobalKeys(): void {
  useEffect(() => {
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [])
}

function press(event: KeyboardEvent): void {
  const command = pressedCommand(event)
  if (!command && !leavesFocusMode(event)) return
  // Also for a command that is not offered: the browser would print, or search the page.
  event.preventDefault()
  // Held down, it comes again and again.
  if (event.repeat) return
  const store = useAppStore.getState()
  if (command) void runCommand(command, store)
  else store.setFocusMode(false)
}

function leavesFocusMode({ key, target }: KeyboardEvent): boolean {
  const { focusMode, pendingApproval } = useAppStore.getState()
  if (key !== 'Escape' || !focusMode || pendingApproval) return false
  const typing = target instanceof HTMLElement && target.closest('input, textarea, [contenteditable="true"]')
  return !typing && !document.querySelector('[data-modal-open="true"]')
}
