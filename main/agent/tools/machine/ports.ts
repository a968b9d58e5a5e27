/*
 * Finds out which TCP ports are listened on and by which processes, then tells either the whole
 * list or the state of one port. Sources are tried in an order that depends on the platform until
 * one gives an answer; null means that a source can't tell, while an empty map is a valid answer.
 * Each source brings its own format into the same map from port to process ids, and the text is
 * made from that map alone. On Linux the kernel's tables are read first, and ss is run only if
 * neither of them can be read.
 */
import { readdir, readFile, readlink } from 'node:fs/promises'
import { mapLimited } from '../../../../shared/base/async.ts'
import { platform } from '../../../platform/index.ts'
import { runProgram } from '../../../services/shell/runProgram.ts'
import { asNumber } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolOutcome } from '../../toolkit/context.ts'

const PORT_PROBE_MAX_PORTS = 200
/**
 * These two caps bound the walk through /proc; a socket beyond them is still listed, but without
 * its owner.
 */
const PORT_PROC_PID_CAP = 4000
const PORT_PROC_FD_CAP = 512
const COMMAND_TIMEOUT_MS = 8000
const SHOWN_PIDS = 6

/** The processes that listen, by port. */
export type Listeners = Map<number, Set<number>>

/** Who can tell what listens; null when it can't here. */
type Source = () => Promise<Listeners | null>

/**
 * The functions used here are declarations further down, which are hoisted and so ready when this
 * table is built.
 */
const SOURCES: Record<string, Source> = {
  proc: listeningPortsLinux,
  ss: said('ss', ['-tlnp'], readSs),
  netstat: said('netstat', ['-ano', '-p', 'tcp'], readNetstat),
  lsof: said('lsof', ['-nP', '-iTCP', '-sTCP:LISTEN'], readLsof),
}

const ORDER: Partial<Record<NodeJS.Platform, string[]>> = {
  linux: ['proc', 'ss'],
  win32: ['ss', 'netstat'],
  darwin: ['ss', 'lsof'],
}

/** Which ports are taken, and by whom; or whether one of them is free. */
export async function portProbe(args: ToolArgs): Promise<ToolOutcome> {
  // Null stands for the whole list. Fractions are cut, so 80.9 asks for port 80, and the fallback
  // of 0 is refused by the range check.
  const wanted = args.port === undefined || args.port === null ? null : Math.floor(asNumber(args.port, 0))
  if (wanted !== null && !isPort(wanted)) return fail('port must be an integer between 1 and 65535.')

  for (const via of ORDER[process.platform] ?? ['ss']) {
    const found = await SOURCES[via]?.()
    // An empty map is truthy, so a source that found nothing ends the search as well.
    if (found) return ok(wanted === null ? listText(found, via) : portText(wanted, found.get(wanted), via))
  }
  return fail('port_probe is unavailable on this platform (no /proc, ss, netstat or lsof).')
}

/**
 * No set at all means a free port; an empty set means a taken one whose owner is unknown.
 */
function portText(port: number, pids: Set<number> | undefined, via: string): string {
  if (!pids) return `port ${port}: free (nothing listening).`
  const owners = pids.size > 0 ? ` — pid(s) ${ascending(pids).join(', ')}` : ''
  return `port ${port}: IN USE${owners} (${via}). Use process_kill (by pid) if the user asks to free it.`
}

export function listText(found: Listeners, via: string): string {
  if (found.size === 0) return 'No listening TCP ports found.'
  const lines = [...found].slice(0, PORT_PROBE_MAX_PORTS).map(([port, pids]) => {
    // Sorted before the cut, so the lowest ids are shown; an empty set gives "?".
    const shown = ascending(pids).slice(0, SHOWN_PIDS).join(', ') || '?'
    const more = pids.size > SHOWN_PIDS ? ', …' : ''
    return `  ${String(port).padEnd(6)} pid(s): ${shown}${more}  (${via})`
  })
  const capped = found.size > PORT_PROBE_MAX_PORTS ? [`… [capped at ${PORT_PROBE_MAX_PORTS} ports]`] : []
  return [`Listening TCP ports: ${found.size}`, ...lines, ...capped].join('\n')
}

/**
 * Without the comparison, sort would order the numbers as text, with 10 before 9.
 */
const ascending = (pids: Set<number>): number[] => [...pids].sort((a, b) => a - b)

const isPort = (port: number): boolean => Number.isInteger(port) && port >= 1 && port <= 65535

/** What a program says, a line each. */
function said(program: string, args: string[], read: (lines: string[]) => Listeners): Source {
  return async () => {
    const { stdout, ended } = await runProgram(program, args, {
      cwd: platform().paths.home(),
      timeoutMs: COMMAND_TIMEOUT_MS,
      maxOutput: 1024 * 1024,
    })
    // Output counts however the program ended. Silence counts only after an ordinary exit, and
    // then means that nothing listens; otherwise the next source is tried.
    const isAnswer = stdout !== '' || ended === 'exit'
    return isAnswer ? read(stdout.split(/\r?\n/)) : null
  }
}

const columnsOf = (line: string): string[] => line.trim().split(/\s+/)

/** IPv4 and IPv6 sockets of a port are one entry. */
function add(found: Listeners, address: string | undefined, pids: readonly string[], radix = 10): void {
  // The port follows the last colon, which also holds for "[::]:80". With radix 16,
  // "0100007F:1F90" gives 8080. A missing address gives NaN and is dropped by the next line.
  const port = Number.parseInt(address?.slice(address.lastIndexOf(':') + 1) ?? '', radix)
  if (!isPort(port)) return
  const owners = found.get(port) ?? new Set()
  // Zero and anything that is no number are left out, yet the port itself is still entered.
  for (const pid of pids.map(Number)) if (pid > 0) owners.add(pid)
  found.set(port, owners)
}

export function readSs(lines: readonly string[]): Listeners {
  const found: Listeners = new Map()
  for (const line of lines.filter((each) => /\bLISTEN\b/.test(each))) {
    const pids = [...line.matchAll(/pid=(\d+)/g)].map(([, pid = '']) => pid)
    add(
      found,
      columnsOf(line).find((column) => /:\d+$/.test(column)),
      pids,
    )
  }
  return found
}

export function readNetstat(lines: readonly string[]): Listeners {
  const found: Listeners = new Map()
  // The local address is the second column and the process id the last.
  for (const columns of lines.filter((each) => /\bLISTENING\b/i.test(each)).map(columnsOf))
    if (columns.length >= 4) add(found, columns[1], columns.slice(-1))
  return found
}

export function readLsof(lines: readonly string[]): Listeners {
  const found: Listeners = new Map()
  // The first line is the header. The process id is the second column and the address the ninth;
  // shorter lines are passed over.
  for (const columns of lines.slice(1).map(columnsOf))
    if (columns.length >= 9) add(found, columns[8], columns.slice(1, 2))
  return found
}

/** The kernel's own tables. Whose a socket is can be read of the user's own processes alone. */
async function listeningPortsLinux(): Promise<Listeners | null> {
  // Each table may fail by itself: without the one for IPv6, that for IPv4 is still used.
  const tables = await Promise.all(
    ['/proc/net/tcp', '/proc/net/tcp6'].map((path) => readFile(path, 'utf8').catch(() => null)),
  )
  const read = tables.filter((table) => table !== null)
  if (read.length === 0) return null
  const sockets = read.flatMap(listeningSockets)
  // The costly walk through all processes is spared when nothing listens.
  const owners = sockets.length > 0 ? await socketOwners() : new Map<string, string[]>()
  const found: Listeners = new Map()
  for (const { address, inode } of sockets) add(found, address, owners.get(inode) ?? [], 16)
  return new Map([...found].sort(([a], [b]) => a - b))
}

const LISTENING = '0A'

/**
 * Takes the second, fourth and tenth columns of each row after the header; the empty last line has
 * no state and drops out.
 */
function listeningSockets(table: string): { address: string; inode: string }[] {
  return table
    .split('\n')
    .slice(1)
    .map(columnsOf)
    .flatMap(([, address = '', , state, , , , , , inode]) =>
      state === LISTENING && inode ? [{ address, inode }] : [],
    )
}

/** The processes that hold each socket open: a server's children have it from their parent. */
async function socketOwners(): Promise<Map<string, string[]>> {
  const owners = new Map<string, string[]>()
  const entries = await readdir('/proc').catch(() => [])
  // Folders of processes are those with a number for a name.
  const pids = entries.filter((name) => /^[1-9]\d*$/.test(name)).slice(0, PORT_PROC_PID_CAP)
  await mapLimited(pids, 16, async (pid) => {
    const folder = `/proc/${pid}/fd`
    // A process that has ended, or whose folder may not be read, counts as holding nothing.
    for (const file of (await readdir(folder).catch(() => [])).slice(0, PORT_PROC_FD_CAP)) {
      const target = await readlink(`${folder}/${file}`).catch(() => '')
      // A link to "socket:[12345]" gives "12345", the key by which the tables name the socket.
      const inode = /^socket:\[(\d+)\]$/.exec(target)?.[1]
      // Nothing is awaited between reading and writing the entry, so walks running side by side
      // lose no owner.
      if (inode) owners.set(inode, [...(owners.get(inode) ?? []), pid])
    }
  })
  return owners
}
