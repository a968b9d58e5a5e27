import { request } from './member.ts'

export const TERMINAL = {
  termCreate: request<(cwd?: string) => string>('plm:term:create'),
  termExec: request<(terminalId: string, command: string, cwd?: string) => true>('plm:term:exec'),
  termInterrupt: request<(terminalId: string) => true>('plm:term:interrupt'),
  termWrite: request<(terminalId: string, data: string) => boolean>('plm:term:write'),
  cmdRun: request<(command: string, cwd: string, timeoutMs?: number) => CmdRunResult>('plm:cmd:run'),
  termAllowOnce:
    request<(command: string) => { ok: boolean; armed: boolean; error?: string }>('plm:term:allowOnce'),
}

/** How one test command went. Refusals have the same shape. */
export interface CmdRunResult {
  ok: boolean
  code: number | null
  stdout: string
  stderr: string
  cmd: string
  cwd: string
  ms: number
  timedOut?: true
  /** A code such as "DECLINED", or why the program did not start. */
  error?: string
}
