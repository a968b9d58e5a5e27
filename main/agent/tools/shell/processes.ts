import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { runProgram } from '../../../services/shell/runProgram.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'

const SHOWN_ROWS = 40
const TIMEOUT_MS = 8000
const onWindows = process.platform === 'win32'

/** What runs on the machine, the busiest first. */
export async function processList(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const filter = asString(args.filter).trim().toLowerCase()
  const [program, ...options] = LISTING[process.platform] ?? LISTING.linux
  const { stdout, stderr, code } = await run(program, options, ctx)
  if (!stdout.trim())
    return fail(`process_list failed: ${stderr.trim() || `${program} ended with code ${code}`}`)

  const lines = stdout.split(/\r?\n/).filter((line) => line.trim())
  const header = onWindows ? [] : lines.splice(0, 1)
  const rows = (onWindows ? lines.map(windowsRow) : lines).filter((row) => row.toLowerCase().includes(filter))
  if (rows.length === 0) return ok(`No processes match "${filter}".`)
  const more = rows.length > SHOWN_ROWS ? [`… [${rows.length - SHOWN_ROWS} more; refine the filter]`] : []
  return ok([...header, ...rows.slice(0, SHOWN_ROWS), ...more].join('\n'))
}

type Listing = readonly [program: string, ...options: string[]]
const LISTING: { linux: Listing } & { [platform: string]: Listing } = {
  linux: ['ps', '-eo', 'pid,pcpu,pmem,comm', '--sort=-pcpu'],
  darwin: ['ps', '-Areo', 'pid,pcpu,pmem,comm'],
  win32: ['tasklist', '/fo', 'csv', '/nh'],
}

/** Name, memory and id, of a line such as `"node.exe","4120","Console","1","61,204 K"`. */
function windowsRow(line: string): string {
  const [name = '?', pid = '?', , , memory = '?'] = line.trim().replace(/^"|"$/g, '').split('","')
  return `${name}  ${memory}  ${pid}`
}

/** Asks any process of the machine to end. */
export async function processKill(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const pid = Math.floor(asNumber(args.pid ?? undefined, 0))
  const name = asString(args.name).trim()
  if (pid === 0 && name === '') return fail('Provide pid (preferred) or name.')
  if (pid < 0 || pid === 1) return fail('Invalid PID.')
  // There an asterisk stands for every process.
  if (onWindows && /[*/]/.test(name)) return fail('Invalid name.')
  if (pid === process.pid || (pid === 0 && isOurName(name)))
    return fail('Refusing to kill the VAVEDI process itself.')

  const target = pid ? `PID ${pid}` : `process "${name}"`
  const command = pid ? `kill ${pid}` : `pkill ${name}`
  const request = { title: 'Kill process', detail: `Terminate ${target}`, payload: { command } }
  if (!(await ctx.approve({ kind: 'delete', ...request }))) return denied(ctx)
  const failure = await terminate(pid, name, ctx)
  return failure === null
    ? ok(`Termination signal sent to ${target}.`)
    : fail(`Kill failed: ${failure.trim() || `no process could be ended as ${target}`}`)
}

/** Null, or why it did not work. */
async function terminate(pid: number, name: string, ctx: ToolContext): Promise<string | null> {
  if (pid && !onWindows) {
    try {
      process.kill(pid, 'SIGTERM')
      return null
    } catch (error) {
      return messageOf(error)
    }
  }
  const { code, stderr } = onWindows
    ? await run('taskkill', [...(pid ? ['/pid', String(pid)] : ['/im', name]), '/T', '/F'], ctx)
    : // The name is read as a pattern.
      await run('pkill', ['-TERM', '-x', '--', name.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')], ctx)
  return code === 0 ? null : stderr
}

/** All that run under the name would end, and we with them. */
function isOurName(name: string): boolean {
  const names = [basename(process.execPath), basename(process.title), nameInKernel()]
  return names.some((ours) => ours.toLowerCase() === name.toLowerCase())
}

function nameInKernel(): string {
  try {
    return readFileSync('/proc/self/comm', 'utf8').trim()
  } catch {
    return ''
  }
}

const run = (program: string, args: readonly string[], { workspace, signal }: ToolContext) =>
  runProgram(program, args, { cwd: workspace, timeoutMs: TIMEOUT_MS, signal })
