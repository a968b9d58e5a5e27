import { isRecord } from '../../../shared/base/isRecord.ts'
import type { AgentEvent, CommandResult, TaskReport } from '../../../shared/run/events.ts'
import { onlyLooks, traitOf, writesFiles } from '../../../shared/tools/traits.ts'
import { errorKeyFor, formatRunError } from '../../lib/errors.ts'
import { laterPreview, type PreviewCandidate, previewOfCommand, previewOfFile } from './previewCandidate.ts'

/** The page's own account of a run. No component draws it. */
export interface RunRecord {
  startedAt: number
  /** The model whose words arrive. The user may choose another for the next run meanwhile. */
  speaker: string | undefined
  /** The row of the reply that is being streamed. */
  replyId: string | undefined
  /** How the run is ending, as far as known. */
  outcome: TaskReport['outcome']
  errorSummary: string
  /** The engine's code, or the dictionary's key for an error that came without one. */
  errorCode: string | undefined
  stopReason: string
  /** Paths that the run wrote, in the order of their first success. */
  files: string[]
  commands: CommandResult[]
  /** Calls whose results are still to come: the path that each writes, the command that each runs. */
  writing: Map<string, string>
  commanding: Map<string, string>
  /** What the finished work could be looked at with. */
  preview: PreviewCandidate | null
  agentOpenedPreview: boolean
  userClosedPreview: boolean
  /** Where the user was when it began, as far as that was seen. */
  begunAt: string | undefined
  /** What the proof of the turn rests on. Once the work is `judged`, its proof package has come. */
  activity: { files: number; commands: number; tests: number; receipt: boolean; judged: boolean }
  /** A tool was called that may have left other files behind, whether or not an event tells of them. */
  mayHaveWritten: boolean
  errored: boolean
  aborted: boolean
  /** A report was placed, final or not. */
  reported: boolean
  /** The last word is spoken: later reports of the run count for nothing. */
  final: boolean
  toasted: boolean
}

let record = newRecord(0)

export const runRecord = (): RunRecord => record

export function startRunRecord(startedAt = Date.now()): void {
  record = newRecord(startedAt)
}

function newRecord(startedAt: number): RunRecord {
  return {
    startedAt,
    speaker: undefined,
    replyId: undefined,
    outcome: 'completed',
    errorSummary: '',
    errorCode: undefined,
    stopReason: '',
    files: [],
    commands: [],
    writing: new Map(),
    commanding: new Map(),
    preview: null,
    agentOpenedPreview: false,
    userClosedPreview: false,
    begunAt: undefined,
    activity: { files: 0, commands: 0, tests: 0, receipt: false, judged: false },
    mayHaveWritten: false,
    errored: false,
    aborted: false,
    reported: false,
    final: false,
    toasted: false,
  }
}

const PATH_LENGTH = 400
const COMMAND_LENGTH = 300
const PATH_ARGS = ['path', 'file_path', 'filePath', 'filename', 'file', 'target']
const COMMAND_ARGS = ['cmd', 'command', 'cmdline']

/** Writes down what an event tells about files, commands and the way the run ends. */
export function trackRunEvent(
  run: RunRecord,
  event: AgentEvent,
  { workspace, isArabic }: { workspace: string; isArabic: boolean },
): void {
  switch (event.type) {
    case 'tool_start': {
      if (!onlyLooks(event.name)) run.mayHaveWritten = true
      const path = writesFiles(event.name) && firstArgText(event.args, PATH_ARGS)
      if (path) run.writing.set(event.toolCallId, path.slice(0, PATH_LENGTH))
      const cmd =
        traitOf(event.name).does === 'run' && firstArgText(event.args, COMMAND_ARGS).slice(0, COMMAND_LENGTH)
      if (!cmd) return
      run.commands.push({ cmd, ok: false })
      run.commanding.set(event.toolCallId, cmd)
      return
    }
    case 'tool_result': {
      const ok = event.ok === true
      const path = run.writing.get(event.toolCallId)
      if (path && ok) noteFile(run, path, workspace)
      const cmd = run.commanding.get(event.toolCallId)
      const entry = run.commands.findLast((one) => one.cmd === cmd)
      if (entry) entry.ok = ok
      if (entry && event.refused) run.commands.splice(run.commands.indexOf(entry), 1)
      if (cmd && ok) noteCommandPreview(run, cmd, workspace)
      run.writing.delete(event.toolCallId)
      run.commanding.delete(event.toolCallId)
      return
    }
    case 'run_receipt':
      for (const file of event.files) noteFile(run, file, workspace)
      for (const { cmd, ok } of event.commands) noteCommand(run, { cmd, ok: ok === true }, workspace)
      return
    case 'verify_run':
      noteCommand(run, { cmd: event.cmd, ok: event.exitCode === 0 }, workspace)
      return
    case 'message_end':
      run.stopReason = event.stopReason ?? run.stopReason
      return
    case 'error':
      run.outcome = 'error'
      run.errored = true
      run.errorSummary = errorSummaryOf(event, isArabic)
      run.errorCode = event.code ?? errorKeyFor(event.message)
      return
    case 'aborted':
      run.outcome = 'aborted'
      run.aborted = true
      return
    case 'task_report':
      run.outcome = event.outcome
      run.errored ||= event.outcome === 'error'
      run.aborted ||= event.outcome === 'aborted'
      return
    case 'preview_open':
      run.agentOpenedPreview = true
  }
}

export const errorSummaryOf = (error: { message: string; code?: string }, isArabic: boolean): string =>
  formatRunError(error.message, isArabic, error.code)

/** The first of these arguments that says something. A list is one command line in pieces. */
function firstArgText(args: unknown, names: string[]): string {
  if (typeof args === 'string') return args.trim()
  if (!isRecord(args)) return ''
  for (const name of names) {
    const value = args[name]
    if (typeof value === 'string' && value) return value.trim()
    if (Array.isArray(value))
      return value
        .filter((one) => typeof one === 'string')
        .join(' ')
        .trim()
  }
  return ''
}

function noteFile(run: RunRecord, written: string, workspace: string): void {
  const path = written.trim().slice(0, PATH_LENGTH)
  if (!path) return
  if (!run.files.includes(path)) run.files.push(path)
  run.preview = laterPreview(run.preview, previewOfFile(path, workspace))
}

function noteCommand(run: RunRecord, command: CommandResult, workspace: string): void {
  if (!command.cmd) return
  if (!run.commands.some(({ cmd }) => cmd === command.cmd)) run.commands.push(command)
  if (command.ok) noteCommandPreview(run, command.cmd, workspace)
}

function noteCommandPreview(run: RunRecord, cmd: string, workspace: string): void {
  run.preview = previewOfCommand(cmd, workspace) ?? run.preview
}
