import { extname, resolve } from 'node:path'
import { readText } from '../../../services/files/readText.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import { denied, fail, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { PathEscapesWorkspace, writeTarget } from '../../toolkit/paths.ts'
import { READ_MS, runJob } from '../runJob.ts'
import type { CellChange, Notebook } from './notebook.ts'

export const BAD_PATH = fail('Missing/invalid path: provide a workspace-relative .ipynb file.')

/** The notebook that is meant; null when it is none, or lies outside the workspace, whatever the run may do otherwise. */
export async function resolveNb(raw: unknown, { workspace }: ToolContext): Promise<string | null> {
  const text = asString(raw).trim()
  if (extname(text).toLowerCase() !== '.ipynb') return null
  try {
    return await writeTarget(resolve(workspace, text), { workspace, fullAccess: false })
  } catch (error) {
    if (error instanceof PathEscapesWorkspace) return null
    throw error
  }
}

export async function readNb(path: string, ctx: ToolContext): Promise<Notebook & { text: string }> {
  const { text, isEditable } = await readText(path)
  if (!isEditable) throw new Error('not a valid .ipynb (not a UTF-8 text)')
  return { text, ...(await runJob('readNotebook', { text }, { signal: ctx.signal, timeoutMs: READ_MS })) }
}

/** The text of the notebook with one cell changed; null when the cell is no longer the one that ran. */
export const withCell = (text: string, index: number, change: CellChange, ctx: ToolContext) =>
  runJob('changeCell', { text, index, change }, { signal: ctx.signal, timeoutMs: READ_MS })

interface Chosen {
  path: string
  index: number
  notebook: Notebook & { text: string }
  cell: Notebook['cells'][number]
}

/** The cell that a call names, or the tool's answer when there is none. */
export async function findCell(args: ToolArgs, ctx: ToolContext): Promise<Chosen | ToolOutcome> {
  const path = await resolveNb(args.path, ctx)
  if (path === null) return BAD_PATH
  const index = asNumber(args.index ?? undefined, -1)
  if (index < 0) return fail('Missing required parameter: index (0-based cell index).')
  const notebook = await readNb(path, ctx)
  const cell = notebook.cells[index]
  if (!cell) return fail(`Cell ${index} does not exist (notebook has ${notebook.cells.length} cells).`)
  return { path, index, notebook, cell }
}

export const deniedBy = (tool: string, ctx: ToolContext): ToolOutcome =>
  ctx.denyHint ? denied(ctx) : { ...denied(ctx), output: `${tool}: denied by user.` }
