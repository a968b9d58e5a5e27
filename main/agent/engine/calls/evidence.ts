import { relative } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../../shared/base/text.ts'
import { isMutatingCommand } from '../../../services/safety/mutating.ts'
import type { ToolArgs, ToolContext } from '../../toolkit/context.ts'
import { isInsideWorkspace, resolveInWorkspace } from '../../toolkit/paths.ts'
import type { Run } from '../run/run.ts'
import type { PreparedCall } from './prepare.ts'

const EDIT_TOOLS: ReadonlySet<string> = new Set(['write_file', 'edit_file', 'multi_edit', 'multi_file_edit'])
const CHANGE_TOOLS: ReadonlySet<string> = new Set([
  ...EDIT_TOOLS,
  'create_file',
  'make_document',
  'move_path',
  'delete_path',
  'lsp_rename',
  'notebook_edit_cell',
  'checkpoint_restore',
])
const COMMAND_TOOLS: ReadonlySet<string> = new Set(['run_command', 'run_background'])

/** Whether a call that went well may have changed what other calls find. */
export function changesThings({ name, parsed }: PreparedCall): boolean {
  return CHANGE_TOOLS.has(name) || (COMMAND_TOOLS.has(name) && isMutatingCommand(commandOf(parsed)))
}

/** The absolute paths of the files that a call was to edit. */
function editedPaths({ name, parsed }: PreparedCall, ctx: ToolContext): string[] {
  if (!EDIT_TOOLS.has(name)) return []
  const records = [parsed, parsed.edits, parsed.files].flat().filter(isRecord)
  const paths = records.map(({ path }) => path).filter((path) => typeof path === 'string' && path !== '')
  return [...new Set(paths.map((path) => resolveInWorkspace(path, ctx)))]
}

/** Writes down what a call has done, for the report of the run and the checks at its end. */
export function recordEvidence(run: Run, ctx: ToolContext, call: PreparedCall, ok: boolean): void {
  const { evidence, gates } = run
  const { name, parsed } = call
  countUse(run, name, ok)
  for (const path of editedPaths(call, ctx)) {
    // Of several files some may have been written although the call failed.
    if (!ok && !gates.hasTouched(path)) continue
    evidence.touchedFiles.add(isInsideWorkspace(path, ctx) ? relative(ctx.workspace, path) : path)
  }
  const command = COMMAND_TOOLS.has(name) ? commandOf(parsed).slice(0, 240) : ''
  if (command) evidence.commandsRun.push({ cmd: command, ok })
  if (name === 'todo_write' && ok && Array.isArray(parsed.todos)) evidence.todos = todosOf(parsed.todos)
}

export function countUse({ evidence }: Run, name: string, ok: boolean): void {
  const use = evidence.toolUsage.get(name) ?? { ok: 0, fail: 0 }
  use[ok ? 'ok' : 'fail']++
  evidence.toolUsage.set(name, use)
}

const commandOf = ({ command }: ToolArgs) => trimmedText(command)

const todosOf = (items: readonly unknown[]) =>
  items.slice(0, 50).map((item) => {
    const { content, status } = isRecord(item) ? item : {}
    return {
      text: (typeof content === 'string' && content.slice(0, 120)) || 'todo item',
      done: status === 'completed',
    }
  })
