import { basename, dirname } from 'node:path'
import { done, run } from './run.ts'
import type { System } from './types.ts'

const SECRET = ['-s', 'VAVEDI', '-a', 'master-key']
/** "The specified item could not be found in the keychain." */
const NOT_FOUND = 44

export const mac: System = {
  pickFolder: () => choose('POSIX path of (choose folder)', []),

  saveFile: (title, suggestedPath) =>
    choose(
      'POSIX path of (choose file name with prompt (item 1 of argv) default name (item 2 of argv) default location (POSIX file (item 3 of argv)))',
      [title, basename(suggestedPath), dirname(suggestedPath)],
    ),

  async ask({ title, message, detail, buttons, defaultId, cancelId }) {
    // The last button stands on the right, where this system has the one that agrees.
    const labels = buttons.map((_, index) => `item ${index + 4} of argv`).reverse()
    const button = await choose(
      `button returned of (display dialog (item 2 of argv) with title (item 1 of argv) buttons {${labels.join(', ')}} default button (item 3 of argv))`,
      [title, [message, detail].filter(Boolean).join('\n\n'), buttons[defaultId] ?? '', ...buttons],
    )
    return button === null ? cancelId : buttons.indexOf(button)
  },

  async errorBox(title, text) {
    await choose('display alert (item 1 of argv) message (item 2 of argv) as critical', [title, text])
  },

  open: (pathOrUrl) => done('open', [pathOrUrl]),
  reveal: (path) => done('open', ['-R', path]),
  trash: (path) =>
    done('osascript', [
      '-e',
      'on run argv',
      '-e',
      'tell application "Finder" to delete (POSIX file (item 1 of argv) as alias)',
      '-e',
      'end run',
      path,
    ]),

  surroundings: async () => (await import('../mac/index.ts')).surroundings,

  secrets: {
    name: 'keychain',
    async read() {
      const { code, out, err } = await run('security', ['find-generic-password', ...SECRET, '-w'])
      if (code !== 0 && code !== NOT_FOUND) throw new Error(err)
      return out || null
    },
    async write(secret) {
      // As a line of input: arguments can be read by every program of the user.
      const line = `add-generic-password -U ${SECRET.join(' ')} -w ${secret}\n`
      const { code, err } = await run('security', ['-i'], { input: line })
      if (code !== 0) throw new Error(err)
    },
  },
}

/** The value of an AppleScript expression; null when the user cancels. Texts go in as arguments, never as script. */
async function choose(expression: string, texts: string[]): Promise<string | null> {
  const script = ['on run argv', 'activate', expression, 'end run'].flatMap((line) => ['-e', line])
  const { code, out } = await run('osascript', [...script, ...texts])
  return code === 0 && out ? out : null
}
