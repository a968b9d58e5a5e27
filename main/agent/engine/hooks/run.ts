import { runProgram } from '../../../services/shell/runProgram.ts'
import type { HookConfig, HookName, HookRule } from './config.ts'

/** What hooks need of the run that they belong to. */
export interface HookedRun {
  readonly hooks: HookConfig
  readonly workspace: string
  readonly signal: AbortSignal
  readonly params: { readonly sessionId: string }
}

interface ToolCall {
  name: string
  parsed: Readonly<Record<string, unknown>>
}

const TIMEOUT_MS = 10_000
const MAX_OUTPUT = 8000
const MAX_NOTE = 4000
/** The exit code with which a hook forbids a call. */
const VETO = 2

/** Asks the user's hooks whether a tool may run. `context` is for the model, and often empty. */
export async function runPreToolHooks(
  run: HookedRun,
  { name, parsed }: ToolCall,
): Promise<{ blocked: true; reason: string } | { blocked: false; context: string }> {
  const notes: string[] = []
  for await (const ended of runRules(run, 'PreToolUse', { tool: name, args: parsed }, name)) {
    const { command, code, stderr, stdout } = ended
    if (code === VETO)
      return { blocked: true, reason: capped(stderr) || capped(stdout) || `Blocked by hook: ${command}` }
    notes.push(noteOf(ended, 'hook'))
  }
  return { blocked: false, context: joined(notes) }
}

/** What the user's hooks have to say to the model about a call that has its answer. */
export async function runPostToolHooks(
  run: HookedRun,
  { name, parsed }: ToolCall,
  { ok, output }: { ok: boolean; output: string },
): Promise<string> {
  const details = { tool: name, args: parsed, ok, output: output.slice(0, 2000) }
  const notes: string[] = []
  for await (const ended of runRules(run, 'PostToolUse', details, name)) notes.push(noteOf(ended, 'hook'))
  return joined(notes)
}

/** Runs the hooks of a moment in the life of a run. What they say is for the user, and changes nothing. */
export async function runLifecycleHook(run: HookedRun, hook: HookName, details: object): Promise<string> {
  const notes: string[] = []
  for await (const ended of runRules(run, hook, details)) notes.push(noteOf(ended, `${hook} hook`))
  return joined(notes)
}

interface EndedRule {
  command: string
  code: number
  stdout: string
  stderr: string
}

/** Runs the rules for an event one after another. Whoever has heard enough simply stops listening. */
async function* runRules(
  run: HookedRun,
  hook: HookName,
  details: object,
  tool?: string,
): AsyncGenerator<EndedRule> {
  const { workspace, params, hooks } = run
  const rules = hooks[hook]?.filter((rule) => tool === undefined || fits(rule, tool)) ?? []
  if (rules.length === 0) return
  const { sessionId } = params
  const input = JSON.stringify({ hook, ...details, workspace, sessionId })
  const env = {
    ...process.env,
    PLIMO_HOOK: hook,
    PLIMO_WORKSPACE: workspace,
    PLIMO_SESSION: sessionId,
    ...(tool === undefined ? { PLIMO_SUBJECT: '' } : { PLIMO_TOOL: tool }),
  }
  // The run waits for the hooks of its tools: they end when it is stopped. Others may outlive it.
  const signal = tool === undefined ? undefined : run.signal
  for (const { command, timeoutMs = TIMEOUT_MS } of rules) {
    if (signal?.aborted) return
    const [shell, args] = shellFor(command)
    const options = { cwd: workspace, env, input, timeoutMs, signal, maxOutput: MAX_OUTPUT, verbatim: true }
    const { code, ended, stdout, stderr } = await runProgram(shell, args, options)
    yield { command, code, stdout, stderr: stderr || (ended === 'timeout' ? 'hook timed out' : '') }
  }
}

function fits({ matcher }: HookRule, tool: string): boolean {
  try {
    return matcher === undefined || new RegExp(matcher, 'i').test(tool)
  } catch {
    return false
  }
}

const shellFor = (command: string): [shell: string, args: string[]] =>
  process.platform === 'win32' ? ['cmd.exe', [`/d /s /c "${command}"`]] : ['/bin/sh', ['-c', command]]

const noteOf = ({ code, stdout, stderr }: EndedRule, who: string): string =>
  capped(code === 0 ? stdout : `[${who} exit ${code}] ${stderr || stdout}`)

function capped(text: string): string {
  const note = text.trim()
  return note.length > MAX_NOTE ? `${note.slice(0, MAX_NOTE)}\n… [hook output truncated]` : note
}

const joined = (notes: readonly string[]): string => notes.filter(Boolean).join('\n')
