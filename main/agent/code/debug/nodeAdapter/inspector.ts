import { type ChildProcess, spawn } from 'node:child_process'
import type { Debugger, Runtime } from 'node:inspector'
import { createInterface } from 'node:readline'
import { isRecord } from '../../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../../shared/base/parseRecord.ts'
import { findOnPath } from '../../../../services/shell/programPath.ts'
import { PendingRequests } from '../../../rpc/pending.ts'

const ANSWER_MS = 15_000

/** What we ask of Node.js: the parameters of each command, and its result. */
interface Commands {
  'Debugger.enable': [object, unknown]
  'Debugger.setBlackboxPatterns': [Debugger.SetBlackboxPatternsParameterType, unknown]
  'Debugger.setBreakpointByUrl': [Debugger.SetBreakpointByUrlParameterType, unknown]
  'Debugger.evaluateOnCallFrame': [
    Debugger.EvaluateOnCallFrameParameterType & { timeout?: number },
    Debugger.EvaluateOnCallFrameReturnType,
  ]
  'Debugger.resume': [object, unknown]
  'Debugger.removeBreakpoint': [Debugger.RemoveBreakpointParameterType, unknown]
  'Debugger.setBreakpoint': [Debugger.SetBreakpointParameterType, Debugger.SetBreakpointReturnType]
  'Debugger.stepOver': [object, unknown]
  'Debugger.stepInto': [object, unknown]
  'Debugger.stepOut': [object, unknown]
  'NodeRuntime.notifyWhenWaitingForDisconnect': [{ enabled: boolean }, unknown]
  'Runtime.getProperties': [
    Runtime.GetPropertiesParameterType & { generatePreview: true },
    Runtime.GetPropertiesReturnType,
  ]
  'Runtime.runIfWaitingForDebugger': [object, unknown]
}

export interface Inspector {
  send<Command extends keyof Commands>(
    command: Command,
    parameters: Commands[Command][0],
  ): Promise<Commands[Command][1]>
  close(): void
}

export interface Program {
  child: ChildProcess
  /** Where its inspector listens. Fails when the program ends before it does. */
  address: Promise<string>
}

/** Starts a program that waits before its first statement. What it complains about goes to our own standard error. */
export function startProgram(program: string, args: readonly string[], cwd: string): Program {
  const child = spawn(ownNode(), ['--inspect-brk=127.0.0.1:0', program, ...args], {
    cwd,
    windowsHide: true,
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  process.once('exit', () => child.kill('SIGKILL'))
  // A full pipe would stop it.
  child.stdout.resume()
  const address = new Promise<string>((resolve, reject) => {
    child.once('error', reject)
    child.once('exit', () => reject(new Error('the program ended before the debugger could reach it')))
    createInterface(child.stderr).on('line', (line) => {
      const [, found] = /^Debugger listening on (ws:\S+)$/.exec(line) ?? []
      if (found) resolve(found)
      else if (!OF_THE_INSPECTOR.test(line)) process.stderr.write(`${line}\n`)
    })
  })
  return { child, address }
}

const OF_THE_INSPECTOR =
  /^(?:For help, see: https:\/\/nodejs\.org\/\S+|Debugger attached\.|Waiting for the debugger to disconnect\.\.\.|Debugger ending on ws:\S+)$/

/** The Node.js that the user's commands would start; without one, our own. */
function ownNode(): string {
  const { PATH = '' } = process.env
  return findOnPath('node', PATH, [process.platform === 'win32' ? '.exe' : '']) ?? process.execPath
}

/** Talks with the inspector of a program. */
export async function openInspector(
  address: string,
  onEvent: (name: string, parameters: never) => unknown,
): Promise<Inspector> {
  const requests = new PendingRequests()
  const socket = new WebSocket(address)
  socket.onmessage = ({ data }) => {
    const { id, method, params, result, error } = parseRecord(String(data)) ?? {}
    // The program may end in the middle of what an event sets off.
    if (typeof method === 'string') Promise.resolve(onEvent(method, params as never)).catch(() => {})
    else if (typeof id !== 'number') return
    else if (isRecord(error)) requests.reject(id, new Error(String(error.message)))
    else requests.resolve(id, result)
  }
  socket.onclose = () => requests.rejectAll(new Error('the program has ended'))
  await new Promise((resolve, reject) => {
    socket.onopen = resolve
    socket.onerror = () => reject(new Error('the inspector of the program does not answer'))
  })
  return {
    send(method, params) {
      const { id, answer } = requests.open<never>(ANSWER_MS, `${method} was not answered`)
      socket.send(JSON.stringify({ id, method, params }))
      return answer
    },
    close: () => socket.close(),
  }
}
