import { statSync } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute } from 'node:path'
import type { MainWindow, Platform } from './types.ts'

type Dialogs = Pick<Platform, 'pickFolder' | 'saveFile' | 'ask' | 'errorBox'>

/** The plain questions of the window's own browser, for a desktop that has no dialog program. */
export function pageDialogs(window: () => MainWindow | null): Dialogs {
  /** Null without a window, and when the user cancels. */
  async function call(dialog: 'alert' | 'confirm' | 'prompt', ...texts: string[]): Promise<unknown> {
    return (await window()?.evaluate(`${dialog}(...${JSON.stringify(texts)})`)) ?? null
  }

  async function askPath(text: string, suggested: string): Promise<string | null> {
    const path = await call('prompt', text, suggested)
    return typeof path === 'string' && path ? path.trim().replace(/^~(?=\/|$)/, homedir()) : null
  }

  return {
    async pickFolder() {
      let path = await askPath('Which folder?', homedir())
      while (path !== null && !isFolder(path))
        path = await askPath('There is no such folder. Which one?', path)
      return path
    },
    saveFile: (title, suggestedPath) => askPath(title, suggestedPath),
    async ask({ message, detail, buttons, cancelId }) {
      const agree = buttons.findIndex((_, index) => index !== cancelId)
      const legend = `OK: ${buttons[agree]}`
      const agreed = await call('confirm', [message, detail, legend].filter(Boolean).join('\n\n'))
      return agreed === true ? agree : cancelId
    },
    async errorBox(title, text) {
      await call('alert', `${title}\n\n${text}`)
    },
  }
}

function isFolder(path: string): boolean {
  return isAbsolute(path) && (statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false)
}
