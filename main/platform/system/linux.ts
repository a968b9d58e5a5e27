/*
 * Offers dialogs, opening, trash and secret storage by running the desktop's command line tools.
 * Dialog calls carry arguments for both zenity and kdialog; dialog() runs the first that starts
 * and says which one it was, because the two report a choice differently. The secrets go through
 * secret-tool, where reading takes a second query to tell an empty ring from a closed one.
 */
import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Question } from '../types.ts'
import { done, launch, type Ran, run } from './run.ts'
import type { System } from './types.ts'

/**
 * Lookup, search and store all use this pair. With another one, an entry stored before is no
 * longer found.
 */
const SECRET = ['application', 'vavedi']

export const linux: System = {
  async pickFolder() {
    return chosen(
      await dialog({
        zenity: ['--file-selection', '--directory'],
        kdialog: ['--getexistingdirectory', '.'],
      }),
    )
  },

  async saveFile(title, suggestedPath, filters) {
    // The extensions png and jpg become "*.png *.jpg"; a lone * stays as it is. Zenity takes one
    // option per filter, KDialog all of them in one argument, a line each.
    const patterns = filters.map(({ name, extensions }) => ({
      name,
      pattern: extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`)).join(' '),
    }))
    return chosen(
      await dialog({
        zenity: [
          '--file-selection',
          '--save',
          '--confirm-overwrite',
          `--title=${title}`,
          `--filename=${suggestedPath}`,
          ...patterns.map(({ name, pattern }) => `--file-filter=${name} | ${pattern}`),
        ],
        kdialog: [
          '--title',
          title,
          '--getsavefilename',
          suggestedPath,
          patterns.map(({ name, pattern }) => `${name} (${pattern})`).join('\n'),
        ],
      }),
    )
  },

  async ask(question) {
    const { title, message, detail, buttons, cancelId, defaultId } = question
    const text = [message, detail].filter(Boolean).join('\n\n')
    // Maps a position in the dialog back to an index in buttons. Three buttons with cancelId 0
    // give [1, 2, 0]: button 1 agrees, button 2 is the extra one, and 0 cancels.
    const order = buttonOrder(question)
    const [first = '', ...others] = order.slice(0, -1).map((index) => buttons[index] ?? '')
    const cancel = buttons[cancelId] ?? ''
    const { program, code, out } = await dialog({
      zenity: [
        '--question',
        '--no-markup',
        `--title=${title}`,
        `--text=${text}`,
        `--ok-label=${first}`,
        `--cancel-label=${cancel}`,
        ...others.map((label) => `--extra-button=${label}`),
        ...(defaultId === cancelId ? ['--default-cancel'] : []),
      ],
      kdialog: [
        '--title',
        title,
        others.length > 0 ? '--yesnocancel' : '--yesno',
        asMarkup(text),
        '--yes-label',
        first,
        '--no-label',
        others[0] ?? cancel,
        ...(others.length > 0 ? ['--cancel-label', cancel] : []),
      ],
    })
    // KDialog counts its buttons. Zenity prints the label of an extra one, and ends as if cancelled.
    if (program === 'kdialog') return order[code] ?? cancelId
    // For that order, exit code 0 gives button 1, and the printed label "Run always" is looked up
    // and gives 2. No output means cancelId. Labels must differ, since the lookup finds the first
    // match.
    return code === 0 ? (order[0] ?? cancelId) : out ? buttons.indexOf(out) : cancelId
  },

  async errorBox(title, text) {
    await dialog({
      zenity: ['--error', '--no-markup', `--title=${title}`, `--text=${text}`],
      kdialog: ['--title', title, '--error', asMarkup(text)],
    })
  },

  // The opener may run as long as the program it starts, so its end is not waited for.
  open: (pathOrUrl) => launch('xdg-open', [pathOrUrl]),

  async reveal(path) {
    // The method takes a list of file URLs and a startup id. The JSON array is also valid as
    // gdbus's text form of a string list, and the URL form escapes spaces and quotes in the path.
    const shown = await done('gdbus', [
      'call',
      '--session',
      '--dest=org.freedesktop.FileManager1',
      '--object-path=/org/freedesktop/FileManager1',
      '--method=org.freedesktop.FileManager1.ShowItems',
      JSON.stringify([pathToFileURL(path).href]),
      '',
    ])
    // Without a file manager that answers on the bus, the folder around the item is opened
    // instead.
    return shown.ok ? shown : launch('xdg-open', [dirname(path)])
  },

  trash: (path) => done('gio', ['trash', '--', path]),
  surroundings: async () => (await import('../linux/index.ts')).surroundings,

  secrets: {
    name: 'secret-service',
    async read() {
      const { code, out, err } = await run('secret-tool', ['lookup', ...SECRET])
      // A failure with a message is a real one. Without a message it may just mean that no entry
      // was found, so the search below decides.
      if (code !== 0 && err) throw new Error(err)
      if (out) return out
      // A closed key ring answers as if it were empty. Its entry must not be replaced by a new one.
      const found = await run('secret-tool', ['search', ...SECRET])
      if (found.out || found.err) throw new Error('The key ring is closed.')
      return null
    },
    async write(secret) {
      // The secret goes in as input, which keeps it out of the process list.
      const { code, err } = await run('secret-tool', ['store', '--label=VAVEDI', ...SECRET], {
        input: secret,
      })
      if (code !== 0) throw new Error(err || 'The key ring is closed.')
    },
  },
}

/** The button that agrees comes first, the one that cancels last. */
function buttonOrder({ buttons, cancelId }: Question): number[] {
  return [...buttons.keys()].filter((index) => index !== cancelId).concat(cancelId)
}

const chosen = ({ code, out }: Ran): string | null => (code === 0 && out ? out : null)

type Program = 'zenity' | 'kdialog'

/** With the desktop's own dialog program, else with the other one. */
async function dialog(args: Record<Program, string[]>): Promise<Ran & { program: Program }> {
  const programs: Program[] = ['zenity', 'kdialog']
  if (process.env.XDG_CURRENT_DESKTOP?.includes('KDE')) programs.reverse()
  // Only a program that can't be started leads on to the next. A non-zero exit code is an answer
  // and is returned, so a cancelled dialog does not open again in the other program.
  for (const program of programs) {
    try {
      return { program, ...(await run(program, args[program])) }
    } catch {
      // Not installed.
    }
  }
  throw new Error('No dialog program is installed: install zenity or kdialog.')
}

/** KDialog reads some texts as markup; a command in a question has to be seen as it is. */
function asMarkup(text: string): string {
  // The ampersand goes first. Otherwise the one in a fresh &lt; would be escaped again, and the
  // user would read "&lt;" in place of "<".
  const escaped = text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;')
  return `<qt>${escaped.replace(/\n/g, '<br>')}</qt>`
}
