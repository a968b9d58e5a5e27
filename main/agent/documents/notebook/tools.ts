/*
 * Offers three notebook tools: an outline of the cells, an edit of one cell's source, and a run of
 * one cell. Each is wrapped by the same helper, so a thrown error comes back as a failed outcome
 * that names the tool. Reading needs only a path, while editing first finds the cell, builds the
 * whole new text, and then asks for approval to write it.
 */
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { pathAssisted } from '../../toolkit/failures.ts'
import { writeApproved } from '../../toolkit/files/writeApproved.ts'
import { BAD_PATH, deniedBy, findCell, readNb, resolveNb, withCell } from './file.ts'
import type { Notebook } from './notebook.ts'
import { runCell } from './run.ts'

export const notebookReadTool = tool('notebook_read', async (args, ctx) => {
  const path = await resolveNb(args.path, ctx)
  if (path === null) return BAD_PATH
  const { nbformat, cells } = await readNb(path, ctx)
  return ok([path, `nbformat ${nbformat} · ${cells.length} cell(s)`, ...cells.map(outlineOf)].join('\n'))
})

export const notebookEditCellTool = tool('notebook_edit_cell', async (args, ctx) => {
  const source = asString(args.source)
  if (source === '') return fail('Missing required parameter: source (new cell content).')
  const chosen = await findCell(args, ctx)
  if ('ok' in chosen) return chosen
  const { path, index, notebook, cell } = chosen
  // The new text is made from the text that findCell read, and that same text is passed on as
  // "before" for the write.
  const after = await withCell(notebook.text, index, { source }, ctx)
  if (after === null) throw new Error(`cell ${index} is gone`)
  const written = await writeApproved(
    {
      title: `Edit notebook cell ${index}`,
      detail: `${path} · cell ${index} (${cell.type})`,
      payload: { path, oldText: cell.source, newText: source },
    },
    [{ path, before: notebook.text, after }],
    ctx,
  )
  // A refusal that is itself marked as refused gets the denial answer for this tool; another kind
  // is passed on as it came.
  if (written.refused) return written.refused.refused ? deniedBy('notebook_edit_cell', ctx) : written.refused
  const [fault] = written.faults
  if (fault) throw fault.error
  return ok(`Updated cell ${index} of ${path} (${cell.source.length} → ${source.length} chars).`)
})

export const notebookRunTool = tool('notebook_run', runCell)

/** Whatever goes wrong is an answer. */
function tool(name: string, work: (args: ToolArgs, ctx: ToolContext) => Promise<ToolOutcome>) {
  const run = (args: ToolArgs, ctx: ToolContext) =>
    work(args, ctx).catch((error: unknown) => fail(`${name} failed: ${messageOf(error)}`))
  // The promise handed over already has its errors turned into outcomes, so pathAssisted gets an
  // answer even when the work throws.
  return (args: ToolArgs, ctx: ToolContext) => pathAssisted(name, run(args, ctx))
}

const PREVIEW = 160

/**
 * A short cell that has never run reads like "[2] code ( ) · x = 1 ⏎ y": the brackets stay blank
 * without a count, and outputs are mentioned only when there are some.
 */
function outlineOf({ type, source, count, outputs }: Notebook['cells'][number], index: number): string {
  const preview =
    source.length > PREVIEW ? `${source.slice(0, PREVIEW)}…` : source.replaceAll('\n', ' ⏎ ') || '(empty)'
  return `[${index}] ${type} (${count ?? ' '}) ${outputs > 0 ? `${outputs} outputs ` : ''}· ${preview}`
}
