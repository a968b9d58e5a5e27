/*
 * Runs a notebook cell with Python and saves what it put out in the notebook. runCell finds the
 * cell, turns away what cannot be run, shows the code on an approval card, and only then works in
 * a temporary folder. With nbclient and nbformat both there, the earlier code cells run first in a
 * real kernel; otherwise the cell's source runs as a script of its own. Either way yields a
 * Result, and its change goes through keepOutputs, which reads the notebook again, because the
 * file may have changed while the code ran.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { readText } from '../../../services/files/readText.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { type CapturedRun, runCaptured } from '../../../services/shell/captured.ts'
import { pickPython, pythonModuleAvailable } from '../../../services/shell/python.ts'
import { asWholeNumber } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, notInstalled } from '../../toolkit/failures.ts'
import { writeAgreed } from '../../toolkit/files/writeApproved.ts'
import { embedPathArg } from '../../toolkit/quoting.ts'
import PY_NBCLIENT_RUNNER from '../python/run_nb.py?raw'
import { deniedBy, findCell, withCell } from './file.ts'
import type { CellChange, Notebook } from './notebook.ts'

/** Runs one cell: in a real kernel behind the cells before it, else by itself as a script. */
export async function runCell(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const chosen = await findCell(args, ctx)
  // findCell answers with either a finished outcome or the cell it found; only an outcome has an
  // "ok" field.
  if ('ok' in chosen) return chosen
  const { path, index, notebook, cell } = chosen
  const refusal = whyNot(notebook, index)
  if (refusal) return refusal
  const python = await pickPython()
  if (python === null) return notInstalled('notebook_run', 'Python 3', 'install it from https://python.org')

  // This is settled before the approval, since the card must say which of the two ways the code
  // will run and show the earlier cells when they run too.
  const modules = await Promise.all(['nbclient', 'nbformat'].map(pythonModuleAvailable))
  const hasKernel = modules.every(Boolean)
  const isAllowed = await ctx.approve({
    kind: 'command',
    title: `Run notebook cell ${index}`,
    detail: cardText(path, notebook, index, hasKernel),
    payload: { command: `python <cell ${index} of ${basename(path)}>`, cwd: ctx.workspace },
  })
  if (!isAllowed) return deniedBy('notebook_run', ctx)

  const folder = await mkdtemp(join(tmpdir(), 'vavedi-nb-'))
  try {
    const timeoutMs = asWholeNumber(args.timeout_ms, 30_000, 1000, 120_000)
    // Both ways run in the workspace, not in the temporary folder, so relative paths in a cell
    // start from there.
    const run = (command: string) =>
      runCaptured(`${python} ${command}`, ctx.workspace, timeoutMs, { signal: ctx.signal })
    const { change, answer } = hasKernel
      ? await runInKernel({ folder, notebook, index, timeoutMs, run })
      : await runPlain({ folder, source: cell.source, index, run })
    // A run that was called off may have left partial output. Throwing here keeps that out of the
    // notebook, and the finally block still removes the folder.
    ctx.signal.throwIfAborted()
    if (!change) return fail(answer)
    // The source goes along as "ran", so the outputs are saved only if the cell still holds
    // exactly that text. keepOutputs gives null on success, which lets the answer through.
    return (await keepOutputs(path, index, { ran: cell.source, ...change }, ctx)) ?? ok(answer)
  } finally {
    // A folder that cannot be removed must not replace the outcome of the run, so that failure is
    // swallowed.
    await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
}

/**
 * The reasons not to run, checked before Python is looked for or the user is asked; null means go
 * on. An index without a cell gets the type "?" and is turned away as not being code.
 */
function whyNot({ cells, language }: Notebook, index: number): ToolOutcome | null {
  const { type = '?', source = '' } = cells[index] ?? {}
  if (type !== 'code') return fail(`Cell ${index} is ${type}, not a code cell — nothing to execute.`)
  if (source.trim() === '') return fail(`Cell ${index} is empty — nothing to execute.`)
  const name = language.toLowerCase()
  if (!name.startsWith('py'))
    return fail(`Notebook kernel language "${name}" is not executable here (python only).`)
  // Only a null isolation setting lets the run go on, because the cell would run on this machine
  // itself.
  const isolation = readField(fields.isolation, getSettings())
  if (isolation === null) return null
  return coreFail(
    'notebook_run',
    `the user keeps commands away from this machine (isolation "${isolation.profile}"), and a notebook cannot be run there; nothing was started`,
    'use run_command, or ask the user to set the isolation profile to "none"',
  )
}

/** As much code as a card holds. */
const MAX_CODE = 7500

/** All that is going to run. The cell that was asked for comes first: it must not be hidden behind a long one. */
function cardText(path: string, { kernel, cells }: Notebook, index: number, hasKernel: boolean): string {
  const head = `${path} · cell ${index} · via `
  const source = cells[index]?.source ?? ''
  if (!hasKernel) return `${head}plain python (no kernel state)\n${clipCode(source)}`
  // Each cell keeps its place in the notebook as its label, so the index is paired with the source
  // before text cells and blank ones drop out.
  const earlier = cells
    .slice(0, index)
    .flatMap((cell, at) =>
      cell.type === 'code' && cell.source.trim() !== '' ? [[at, cell.source] as const] : [],
    )
  // The card's order is not the order of running. For cell 3 with code in 0 and 2, it shows 3, 0,
  // 2, while the kernel runs 0, 2, 3.
  const code = [[index, source] as const, ...earlier]
    .map(([at, text]) => `# cell ${at}\n${text}`)
    .join('\n\n')
  return `${head}real ${kernel} kernel (nbclient) · runs cells 0 to ${index}\n${clipCode(code)}`
}

/**
 * The cut is stated on the card: of 8000 characters it shows 7500 and says that 500 more run.
 */
const clipCode = (code: string): string =>
  code.length > MAX_CODE
    ? `${code.slice(0, MAX_CODE)}\n… [${code.length - MAX_CODE} more characters run, which this card cannot show]`
    : code

interface Job {
  folder: string
  index: number
  run(command: string): Promise<CapturedRun>
}

/** Without a change the cell did not run, and the answer says why. */
interface Result {
  /**
   * The count matters in three forms: a number is stored, null clears the cell's count, and a
   * missing one makes changeCell add one to the old count.
   */
  change?: Pick<Extract<CellChange, { ran: string }>, 'outputs' | 'count'>
  answer: string
}

async function runInKernel({
  folder,
  notebook: { cells, kernel },
  index,
  timeoutMs,
  run,
}: Job & { notebook: Notebook; timeoutMs: number }): Promise<Result> {
  const [runner, copy, result] = [
    join(folder, 'run_nb.py'),
    join(folder, 'notebook.ipynb'),
    join(folder, 'result.json'),
  ] as const
  await writeFile(runner, PY_NBCLIENT_RUNNER)
  // Exactly what the user was shown, whatever has become of the file since.
  await writeFile(copy, JSON.stringify(runnable(cells.slice(0, index + 1))))
  // The runner takes its arguments by position, so this order is part of the agreement with
  // run_nb.py. The kernel name comes out of the notebook's metadata and is therefore quoted like
  // the paths.
  const words = [runner, copy, String(index), kernel, String(timeoutMs), result].map((word) =>
    embedPathArg(word),
  )
  const { exitCode, output } = await run(words.join(' '))
  // A failed runner gives no change, so the notebook keeps its old outputs. Only the last 1500
  // characters of its output go into the answer.
  if (exitCode !== 0)
    return { answer: `notebook_run via nbclient failed (exit ${exitCode}): ${output.slice(-1500)}` }
  const answer = parseRecord(await readFile(result, 'utf8'))
  if (!Array.isArray(answer?.outputs)) throw new Error('the runner has left no outputs')
  const count = typeof answer.execution_count === 'number' ? answer.execution_count : null
  return {
    change: { outputs: answer.outputs, count },
    answer: `Cell ${index} executed in a real ${kernel} kernel via nbclient. ${answer.summary} (outputs saved to the notebook).`,
  }
}

/**
 * Only the source is carried over, without old outputs or counts. Cells that aren't code become
 * empty raw cells instead of being dropped, so the index passed to the runner still points to the
 * same cell.
 */
const runnable = (cells: Notebook['cells']) => ({
  nbformat: 4,
  nbformat_minor: 4,
  metadata: {},
  cells: cells.map(({ type, source }) =>
    type === 'code'
      ? { cell_type: type, metadata: {}, source, execution_count: null, outputs: [] }
      : { cell_type: 'raw', metadata: {}, source: '' },
  ),
})

async function runPlain({ folder, source, index, run }: Job & { source: string }): Promise<Result> {
  const script = join(folder, `cell-${index}.py`)
  await writeFile(script, source.trim())
  const { exitCode, output } = await run(embedPathArg(script))
  const lines = output.split('\n')
  // Unlike a failed kernel runner, a script that exits with an error counts as a run: its output
  // is saved in the cell as a traceback, and the tool still answers with ok.
  const result =
    exitCode === 0
      ? { output_type: 'stream', name: 'stdout', text: lines.map((line) => `${line}\n`) }
      : {
          output_type: 'error',
          ename: 'CellExecutionError',
          evalue: `exit ${exitCode}`,
          traceback: lines,
        }
  // No count is given, so a cell that stood at 4 is saved with 5.
  return {
    change: { outputs: [result] },
    answer: `Cell ${index} executed as plain Python (exit ${exitCode}) — no Jupyter kernel state (stdout only). For rich outputs install: pip install nbclient nbformat jupyter_client.\n${output.slice(0, 4000)}`,
  }
}

/** Writes what came of a run into the notebook as it is by now; null when it stands there. */
async function keepOutputs(
  path: string,
  index: number,
  change: CellChange,
  ctx: ToolContext,
): Promise<ToolOutcome | null> {
  const before = (await readText(path)).text
  const after = await withCell(before, index, change, ctx)
  // A null text means the cell no longer holds the source that ran; then nothing is written, and
  // the caller is told to read the notebook again.
  const written = after === null ? null : await writeAgreed([{ path, before, after }], ctx)
  if (!written || written.refused)
    return fail('notebook_run: the notebook changed on disk — read it again. Its outputs were not saved.')
  const [fault] = written.faults
  if (fault) throw fault.error
  return null
}
