import { platform } from '../platform/index.ts'
import { showWindow } from '../services/showWindow.ts'

/** Keys that call the window from anywhere, and send it away again. A desktop without such keys does without. */
export async function initShortcut(): Promise<void> {
  await platform().globalShortcut('Control+Alt+K', () => void toggleWindow())
}

async function toggleWindow(): Promise<void> {
  const window = platform().window()
  if (!window) return
  const { visible, minimized, focused } = await window.status()
  if (visible && focused && !minimized) window.hide()
  else await showWindow()
}
