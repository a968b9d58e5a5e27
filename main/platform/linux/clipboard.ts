/*
 * Reads and writes the clipboard by running the programs of the desktop. Each operation goes
 * through withTool, which picks the first installed tool that suits the session. Both readers ask
 * for the kinds of data first and fetch the content only if a fitting one is listed, so a
 * clipboard without it gives empty text or null, not an error.
 */
import type { Surroundings } from '../surroundings.ts'
import { handOver, runForBytes } from '../system/run.ts'

const ANSWER_MS = 2800
const PICTURE = 'image/png'

interface Tool {
  name: string
  reader: string
  /** Prints the kinds of data that the clipboard holds. */
  kinds: string[]
  text: string[]
  picture: string[]
  writer: [program: string, ...args: string[]]
}

const X11: Tool = {
  name: 'xclip',
  reader: 'xclip',
  kinds: ['-selection', 'clipboard', '-t', 'TARGETS', '-o'],
  text: ['-selection', 'clipboard', '-t', 'UTF8_STRING', '-o'],
  picture: ['-selection', 'clipboard', '-t', PICTURE, '-o'],
  writer: ['xclip', '-selection', 'clipboard', '-i'],
}

const WAYLAND: Tool = {
  name: 'wl-clipboard',
  reader: 'wl-paste',
  kinds: ['--list-types'],
  text: ['--no-newline'],
  picture: ['--type', PICTURE],
  writer: ['wl-copy'],
}

export const clipboard: Surroundings['clipboard'] = {
  readText: () =>
    withTool(async (tool) => {
      // Looks at the start of each line, so "text/plain;charset=utf-8" counts as text too.
      const holdsText = /^(text\/plain|UTF8_STRING|STRING)\b/m.test(await kindsOf(tool))
      return { ok: true, text: holdsText ? (await read(tool.reader, tool.text)).toString() : '' }
    }),
  writeText: (text) =>
    withTool(async ({ writer: [program, ...args] }) => {
      await handOver(program, args, text, ANSWER_MS)
      return { ok: true }
    }),
  readImage: () =>
    withTool(async (tool) => {
      const holdsPicture = (await kindsOf(tool)).split('\n').includes(PICTURE)
      return { ok: true, png: holdsPicture ? await read(tool.reader, tool.picture) : null }
    }),
}

/** X11's program serves Wayland too, as long as nothing better is installed. */
async function withTool<T>(work: (tool: Tool) => Promise<T>): Promise<T> {
  const tools = process.env.WAYLAND_DISPLAY ? [WAYLAND, X11] : [X11]
  for (const tool of tools) {
    try {
      return await work(tool)
    } catch (error) {
      // ENOENT means that the program is not installed, and the next tool gets its turn. Other
      // failures come from a tool that did run, and trying another would hide them.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    }
  }
  throw new Error(`No program for the clipboard is installed: install ${tools[0]?.name}.`)
}

/** Both programs call an empty clipboard a failure. */
async function kindsOf({ reader, kinds }: Tool): Promise<string> {
  const { code, bytes, err } = await runForBytes(reader, kinds, { timeoutMs: ANSWER_MS })
  if (code === 0) return bytes.toString()
  // A display that can't be reached is a true failure; other error codes are taken as an empty
  // clipboard.
  if (/open display|connect/i.test(err)) throw new Error(err)
  return ''
}

async function read(reader: string, args: string[]): Promise<Buffer> {
  const { code, bytes, err } = await runForBytes(reader, args, { timeoutMs: ANSWER_MS })
  // Here an error code is never taken for emptiness, as the kind was listed a moment ago.
  if (code !== 0) throw new Error(err || `${reader} ended with code ${code}`)
  return bytes
}
