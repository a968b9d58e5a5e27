import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import { logLine } from '../log/log.ts'
import { redactText } from '../log/redact.ts'
import { guardInteractive } from '../safety/guard.ts'
import { assertHardCommandSafe } from '../safety/refused.ts'
import { getSettings } from '../settings/store.ts'
import { endTree } from '../shell/killTree.ts'
import { safeTerminalCwd } from '../shell/terminalCwd.ts'
import { MarkerReader } from './marker.ts'
import { PageText } from './pageText.ts'
import { startShell } from './start.ts'

const MAX_TERMINALS = 64
const CHARS_A_LINE = 100

/**
 * A terminal of the page runs one command line at a time, each in a shell of its own. What lasts from one to the next
 * is the folder.
 */
interface Terminal {
  id: string
  cwd: string
  page: PageText
  /** The last one that was started, until its output has ended. Of an earlier one nothing is shown any more. */
  command: Command | null
}

interface Command {
  child: ChildProcess | null
  /** It has ended, although something may still hold its output open. */
  over: boolean
  /** Resolves when the folder that it has changed to is known. */
  moved: Promise<void>
}

const terminals = new Map<string, Terminal>()
/** Also those that a later command has replaced: what they have left behind may still be at work. */
const open = new Set<ChildProcess>()

export async function create(cwd: string): Promise<string> {
  const folder = await safeTerminalCwd(cwd)
  if (terminals.size >= MAX_TERMINALS) throw new Error('TERMINAL_LIMIT_REACHED')
  const id = randomUUID()
  terminals.set(id, { id, cwd: folder, page: new PageText(id), command: null })
  return id
}

/** Runs a command line in place of the one that is still running. Returns when it has started. */
export async function exec(terminalId: string, typed: string, cwd = ''): Promise<true> {
  const terminal = terminalOf(terminalId)
  if (!typed.trim()) return true
  const refusal = refusalOf(terminalId, typed)
  if (refusal !== null) {
    terminal.page.add(`\r\n[varova] ⛔ ${refusal}\r\n`)
    return true
  }

  const before = terminal.command
  const command: Command = { child: null, over: false, moved: Promise.resolve() }
  terminal.command = command
  if (before?.child && !before.over) endTree(before.child)
  await before?.moved
  if (cwd.trim()) terminal.cwd = await safeTerminalCwd(cwd)
  // The folder may have gone since the last command, or been put somewhere else.
  terminal.cwd = await safeTerminalCwd(terminal.cwd)
  if (terminal.command !== command) return true

  const shown = redactText(typed).text.slice(0, 200)
  logLine('info', 'term', `[term] ${terminalId} cwd=${terminal.cwd} cmd=${shown}`)
  command.child = startShell(readField(fields.shell, getSettings()), typed, terminal.cwd)
  follow(terminal, command, command.child)
  return true
}

/** Why a command line is not run; null when nothing speaks against it. */
function refusalOf(terminalId: string, typed: string): string | null {
  try {
    assertHardCommandSafe(typed)
  } catch (refusal) {
    return messageOf(refusal)
  }
  const reasons = guardInteractive(terminalId, typed)
  if (reasons === null) return null
  return `blocked by terminal guard: ${reasons.join(' · ')}\r\n[varova] approve once from the security prompt, then re-run to execute.`
}

function follow(terminal: Terminal, command: Command, child: ChildProcess): void {
  const { page } = terminal
  const reader = new MarkerReader()
  const show = capped(page)
  const isShown = () => terminal.command === command && !command.over

  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding('utf8').on('data', (chunk: string) => {
      if (!isShown()) return
      const { text, folder } = reader.push(chunk)
      show(text)
      if (folder === undefined) return
      command.over = true
      if (folder) command.moved = moveTo(terminal, folder)
    })
  }
  // What is typed to a command that has just ended is lost, and that is no failure.
  child.stdin?.on('error', () => {})
  child.on('error', (error) => {
    if (!isShown()) return
    show(`\r\n[varova] spawn failed: ${messageOf(error)}\r\n`)
    command.over = true
  })
  open.add(child)
  child.on('close', async () => {
    open.delete(child)
    await command.moved
    if (terminal.command !== command) return
    if (!command.over) show(reader.rest())
    terminal.command = null
    page.endCommand()
  })
}

async function moveTo(terminal: Terminal, folder: string): Promise<void> {
  try {
    terminal.cwd = await safeTerminalCwd(folder, 'terminal cwd')
  } catch {
    terminal.page.add('\r\n[varova] command left the workspace — cwd kept inside the jail\r\n')
  }
}

/** Shows as much of a command's output as the page keeps, and says once where that ends. The command goes on. */
function capped(page: PageText): (text: string) => void {
  const limit = readField(fields.scrollback, getSettings()) * CHARS_A_LINE
  let room = limit
  let isFull = false
  return (text) => {
    if (isFull || !text) return
    page.add(text.slice(0, room))
    isFull = text.length > room
    room -= text.length
    if (isFull) {
      page.add(
        `\r\n[varova] output truncated at ${limit} chars — further output is not displayed (process still running)\r\n`,
      )
    }
  }
}

/** Ends the running command, and also what it has left behind and the page still waits for. */
export function interrupt(terminalId: string): true {
  const { command, page } = terminalOf(terminalId)
  if (command?.child) endTree(command.child)
  if (command) command.over = true
  page.add('^C\r\n')
  return true
}

/** Types something for the running command; false when nobody reads it. */
export function write(terminalId: string, data: string): boolean {
  const command = terminals.get(terminalId)?.command
  const input = command && !command.over ? command.child?.stdin : null
  if (!input?.writable) return false
  input.write(data)
  return true
}

/** Ends the command of every terminal. */
export function disposeAll(): void {
  for (const child of open) endTree(child)
  terminals.clear()
}

function terminalOf(id: string): Terminal {
  const terminal = terminals.get(id)
  if (!terminal) throw new Error('UNKNOWN_TERMINAL')
  return terminal
}
