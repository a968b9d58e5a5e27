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

  const askPath = async (text: string, suggested: string): Promise<string | null> =>
    pathIn(await call('prompt', text, suggested))

  /** The page has a dialog for this one, with the folders that the user knows. */
  async function askFolder(suggested: string, isMissing: boolean): Promise<string | null> {
    const asked = `window.askFolder?.(${JSON.stringify(suggested)}, ${isMissing})`
    return pathIn(await window()?.evaluate(asked))
  }

  return {
    async pickFolder() {
      let path = await askFolder(homedir(), false)
      while (path !== null && !isFolder(path)) path = await askFolder(path, true)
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

const pathIn = (answer: unknown): string | null =>
  typeof answer === 'string' && answer ? answer.trim().replace(/^~(?=\/|$)/, homedir()) : null

function isFolder(path: string): boolean {
  return isAbsolute(path) && (statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false)
}
