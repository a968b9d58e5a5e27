import { type ChildProcess, spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { withTimeout } from '../../../shared/base/async.ts'
import { asArguments } from '../system/powershell.ts'
import helperScript from './helper.ps1?raw'

const ANSWER_MS = 10_000

/** What the user did with something that a request has brought: its icon, an entry of its menu, a notice, its keys. */
export interface HelperEvent {
  name: 'icon' | 'menu' | 'notice' | 'keys'
  /** The request's number. */
  of: number
  item?: number
}

interface Answer {
  id: number
  ok: boolean
  error?: string
}

let helper: ChildProcess | null = null
let lastId = 0
const waiting = new Map<number, (answer: Answer) => void>()
const listeners = new Set<(event: HelperEvent) => unknown>()

/** Hears what the user does. Returns how to stop. */
export function listen(hear: (event: HelperEvent) => unknown): () => void {
  listeners.add(hear)
  return () => listeners.delete(hear)
}

/**
 * Has the helper do something that needs a program which stays, and gives the request's number. One helper serves all;
 * it ends when its input does, so it never outlives us.
 */
export async function ask(what: string, given: object): Promise<number> {
  helper ??= start()
  const id = ++lastId
  const answer = new Promise<Answer>((resolve) => waiting.set(id, resolve))
  helper.stdin?.write(`${JSON.stringify({ id, do: what, ...given })}\n`)
  try {
    const { ok, error } = await withTimeout(answer, ANSWER_MS, 'PowerShell does not answer.')
    if (!ok) throw new Error(error)
    return id
  } finally {
    waiting.delete(id)
  }
}

function start(): ChildProcess {
  const child = spawn('powershell.exe', asArguments(helperScript), {
    stdio: ['pipe', 'pipe', 'ignore'],
    windowsHide: true,
  })
  const ended = () => {
    if (helper === child) helper = null
    for (const [id, resolve] of waiting) resolve({ id, ok: false, error: 'PowerShell has ended.' })
  }
  child.on('error', ended)
  child.on('exit', ended)
  child.stdin.on('error', () => {})
  createInterface({ input: child.stdout }).on('line', (line) => {
    const message = JSON.parse(line) as Answer | HelperEvent
    if ('id' in message) waiting.get(message.id)?.(message)
    // It may come together with the answer before it, and whoever asked begins to listen only after that.
    else setImmediate(() => tell(message))
  })
  return child
}

function tell(event: HelperEvent): void {
  for (const hear of [...listeners]) hear(event)
}
