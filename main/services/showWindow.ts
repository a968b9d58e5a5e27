import { platform } from '../platform/index.ts'

/** Brings the window to the front, wherever it was. Without one it is just about to open, or to close. */
export async function showWindow(): Promise<void> {
  const window = platform().window()
  if (!window) return
  if ((await window.status()).minimized) window.restore()
  window.show()
  window.focus()
}
