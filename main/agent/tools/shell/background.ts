/*
 * Starts commands that keep running, and lets later calls read their output or end them. The
 * processes are held by the background service; what ties the calls together is the id that start
 * hands out, which goes to the model in the answer and comes back as an argument. A start passes
 * the isolation, folder and approval checks, in that order, before anything runs. An unknown id
 * gives a failed outcome, not an exception.
 */
import { stripVTControlCharacters } from 'node:util'
import { sleepAbortable } from '../../../../shared/base/async.ts'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { isFolder } from '../../../services/files/isFolder.ts'
import { realLocation } from '../../../services/files/realLocation.ts'
import { isInside } from '../../../services/files/roots.ts'
import {
  type BackgroundProcess,
  isRunning,
  list,
  read,
  start,
  stop,
  tail,
} from '../../../services/processes/background.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail } from '../../toolkit/failures.ts'
import { realWorkspace, resolveInWorkspace } from '../../toolkit/paths.ts'
import { approveCommand } from './approveCommand.ts'

/** A fast server has named its address by then, and a wrong command has failed. */
const FIRST_WORDS_MS = 1200

const TITLES = {
  safe: 'Start background process',
  warn: 'Start risky background process',
  danger: 'Start DANGEROUS background process',
}

/** A command that does not end by itself, such as a server. It outlives the run. */
export async function runBackground(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const command = asString(args.command).trim()
  if (command === '') return fail('Missing required parameter: command')
  const isolation = readField(fields.isolation, getSettings())
  // Null means no isolation. Any other value ends the call here, before the user is asked about a
  // command that could not stay running.
  if (isolation !== null)
    return coreFail(
      'run_background',
      `the user keeps commands away from this machine (isolation "${isolation.profile}"), and nothing can stay running there; the command was NOT executed`,
      'use run_command for what ends by itself, or ask the user to set the isolation profile to "none"',
    )
  const asked = asString(args.cwd).trim()
  const cwd = asked === '' ? ctx.workspace : resolveInWorkspace(asked, ctx)
  // Both folder checks come before the approval, so that nobody is asked about a command whose
  // folder is unusable.
  if (!(await mayWorkIn(cwd, ctx))) return fail(`cwd must stay inside the workspace: ${asked}`)
  if (!(await isFolder(cwd))) return fail(`Working directory does not exist or is not a directory: ${cwd}`)
  if (!(await approveCommand(command, cwd, TITLES, ctx))) return denied(ctx)

  const started = await start(command, cwd)
  if (!started.ok) return fail(`Could not start: ${started.error}`)
  const { id, ended } = started
  // Waits for whichever comes first: the process ends, 1200 ms pass, or the run is aborted. The
  // empty catch turns an abort into a shorter wait, so a process that is already up is still
  // reported with its id.
  await Promise.race([ended, sleepAbortable(FIRST_WORDS_MS, ctx.signal).catch(() => {})])
  const said = read(id, 3000)
  if (!said) return fail(`Could not start: ${id} was stopped at once`)

  const isUp = isRunning(said)
  const text = [
    isUp
      ? `Started background process ${id} (pid ${said.pid}) — it keeps running while you continue working.\nRead new output: process_output(id: "${id}"). Stop it: stop_process(id: "${id}").`
      : `Background process ${id} has already ended, with exit code ${said.exitCode}.`,
    ...urlLine(said.urls),
    ...section('early output', said.output),
  ].join('\n')
  // A command that ends within the wait with code 0 counts as a success, though nothing is left
  // running. Another code gives the same text as a failure.
  return isUp || said.exitCode === 0 ? ok(text) : fail(text)
}

/** Links lead anywhere. */
async function mayWorkIn(cwd: string, ctx: ToolContext): Promise<boolean> {
  // Real paths are compared, so a link in the workspace that points out of it does not count as
  // inside. Full access accepts a null place too.
  const place = await realLocation(cwd)
  return ctx.fullAccess || (place !== null && isInside(await realWorkspace(ctx), place.path))
}

export async function processOutput(args: ToolArgs): Promise<ToolOutcome> {
  const id = asString(args.id).trim()
  if (id === '') return fail('Missing required parameter: id')
  const said = read(id, asNumber(args.tail_chars ?? undefined, 6000))
  if (!said) return fail(`Unknown process id: ${id}.\n${knownProcesses()}`)
  const state = isRunning(said) ? 'RUNNING' : `EXITED (code ${said.exitCode})`
  const more = said.truncated ? ['… [tail truncated — call again for newer output]'] : []
  const lines = [`[${id}] ${state}`, ...urlLine(said.urls), stripVTControlCharacters(said.output), ...more]
  return ok(lines.join('\n'))
}

export async function stopProcess(args: ToolArgs): Promise<ToolOutcome> {
  const id = asString(args.id).trim()
  if (id === '') return fail('Missing required parameter: id')
  if (!stop(id)) return fail(`unknown process id: ${id}`)
  // Without a tail the empty string makes section leave out its heading as well.
  return ok([`Stopped ${id}.`, ...section('final output', tail(id, 1500) ?? '')].join('\n'))
}

function knownProcesses(): string {
  const known = list().map(lineOf)
  return known.length > 0
    ? ['Known processes:', ...known].join('\n')
    : 'No background processes in this app session.'
}

const lineOf = (each: BackgroundProcess): string =>
  `- ${each.id} [${isRunning(each) ? 'running' : `exited ${each.exitCode}`}] ${each.command}`

const urlLine = (urls: readonly string[]): string[] =>
  urls.length > 0 ? [`URLs detected: ${urls.join(', ')}`] : []

/**
 * Blank output gives no lines, not even the title. The trim serves the test alone: printed text
 * keeps its own spaces.
 */
const section = (title: string, output: string): string[] =>
  output.trim() ? [`--- ${title} ---`, stripVTControlCharacters(output)] : []
