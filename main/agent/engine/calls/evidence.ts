import { relative } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../../shared/base/text.ts'
import { changesFiles, traitOf, writesFiles } from '../../../../shared/tools/traits.ts'
import { isMutatingCommand } from '../../../services/safety/mutating.ts'
import { isInsideWorkspace } from '../../toolkit/paths.ts'
import type { Run } from '../run/run.ts'
import type { PreparedCall } from './prepare.ts'

/** Whether a call that went well may have changed what other calls find. */
export const changesThings = (call: PreparedCall): boolean =>
  changesFiles(call.name) || savedTo(call) !== '' || isMutatingCommand(commandOf(call))

/** Whether a call that went well may have mended what another failed of. Any command may, whatever its name says. */
export const mayMend = (call: PreparedCall): boolean =>
  changesFiles(call.name) || savedTo(call) !== '' || commandOf(call) !== ''

/** Where a call that else only reads was to put its answer. */
function savedTo({ name, parsed }: PreparedCall): string {
  const { savesTo } = traitOf(name)
  return savesTo ? trimmedText(parsed[savesTo]) : ''
}

/**
 * Writes down what a call has done, for the report of the run and the checks at its end. `written` holds the files that
 * came of it. The arguments don't tell: of several files some may be written although the call failed, and a document
 * may have got another ending than was asked for.
 */
export function recordEvidence(
  run: Run,
  call: PreparedCall,
  ok: boolean,
  written: readonly string[] = [],
): void {
  const { evidence } = run
  const { name, parsed } = call
  countUse(run, name, ok)
  // The picture that a look at a page leaves behind is no work to be checked or shown.
  if (writesFiles(name) || savedTo(call)) {
    for (const path of written)
      evidence.touchedFiles.add(isInsideWorkspace(path, run) ? relative(run.workspace, path) : path)
  }
  const command = commandOf(call).slice(0, 240)
  if (command) evidence.commandsRun.push({ cmd: command, ok })
  if (name === 'use_skill' && ok) evidence.skillsUsed.add(trimmedText(parsed.slug))
  // Also when it failed: what had to stay is no reason to learn the rest anew.
  if (isForgetting(name, parsed)) run.flags.forgot = true
  if (name === 'todo_write' && ok && Array.isArray(parsed.todos)) evidence.todos = todosOf(parsed.todos)
}

/** Whether a call was to take something out of the memory. */
export const isForgetting = (name: string, args: Record<string, unknown> | null): boolean =>
  name === 'remember' && trimmedText(args?.action).toLowerCase() === 'forget'

export function countUse({ evidence }: Run, name: string, ok: boolean): void {
  const use = evidence.toolUsage.get(name) ?? { ok: 0, fail: 0 }
  use[ok ? 'ok' : 'fail']++
  evidence.toolUsage.set(name, use)
}

/** The command line that a call was to run; empty for any other call. */
export const commandOf = ({ name, parsed }: PreparedCall): string =>
  traitOf(name).does === 'run' ? trimmedText(parsed.command) : ''

const todosOf = (items: readonly unknown[]) =>
  items.slice(0, 50).map((item) => {
    const { content, status } = isRecord(item) ? item : {}
    return {
      text: (typeof content === 'string' && content.slice(0, 120)) || 'todo item',
      done: status === 'completed',
    }
  })
