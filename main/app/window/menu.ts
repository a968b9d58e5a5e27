import { type MenuAction, PUSHES } from '../../../shared/bridge/pushes.ts'
import { platform } from '../../platform/index.ts'

/** The window has no menu bar; its entries are keys. Reload, zoom and the developer tools are the browser's own. */
export const MENU_KEYS: Record<string, MenuAction> = {
  'CmdOrCtrl+O': 'open-folder',
  'CmdOrCtrl+N': 'new-session',
  'CmdOrCtrl+`': 'toggle-terminal',
  'CmdOrCtrl+Shift+V': 'toggle-preview',
  'CmdOrCtrl+K': 'palette',
  'CmdOrCtrl+,': 'settings',
}

/** The page knows what to do: `MENU` in `src/commands/find.ts`. */
export function sendMenuAction(action: string): void {
  platform().send(PUSHES.onMenu, action)
}
