/*
 * Calls the notebook tools on a workspace that holds a.ipynb, and checks their answers, the file
 * afterwards and the permission requests gathered in `asked`. Cells are run by a real Python.
 * `plainPython` has to come before a run that should take the way without a kernel, and the kernel
 * test is skipped where no Python with the needed modules is found.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { standIns } from '../../../../test/support/programs.ts'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { shQuote } from '../../toolkit/quoting.ts'

/**
 * `more` comes last, so a test can replace the count or the outputs.
 */
const code = (source: string | string[], more = {}) => ({
  cell_type: 'code',
  execution_count: null,
  metadata: {},
  outputs: [],
  source,
  ...more,
})

function notebook(cells: object[], { allow = true, fullAccess = false, metadata = {} } = {}) {
  const space = toolWorkspace(
    { 'a.ipynb': `${JSON.stringify({ cells, metadata, nbformat: 4, nbformat_minor: 5 }, null, 1)}\n` },
    { allow, fullAccess },
  )
  return {
    ...space,
    // `more` can replace even the path or the index, which is how the refused calls below differ
    // from a plain `run(2)`.
    run: (index: unknown, more = {}) => space.call('notebook_run', { path: 'a.ipynb', index, ...more }),
    // Read from the file at each call, so it shows what a run has saved.
    cells: () => JSON.parse(space.text('a.ipynb')).cells,
  }
}

const python = execFileSync('python3', ['-c', 'import sys; print(sys.executable)'], {
  encoding: 'utf8',
}).trim()

/** A Python that has no `nbclient`, whatever this machine has. */
const plainPython = () =>
  standIns({ python3: `case "$*" in *nbclient*) exit 1;; esac; exec ${shQuote(python)} "$@"` })

test('the cells of a notebook are listed', async () => {
  // 161 characters are one more than the listing shows, so the second cell is cut to 160 and gets
  // an ellipsis. A count of null is listed as a blank.
  const { call, at } = notebook([
    { cell_type: 'markdown', source: ['# Title\n', 'text'] },
    code('x'.repeat(161), { execution_count: 3, outputs: [{}, {}] }),
    code(''),
  ])
  const { output } = await call('notebook_read', { path: 'a.ipynb' })
  expect(output.split('\n')).toEqual([
    at('a.ipynb'),
    'nbformat 4 · 3 cell(s)',
    '[0] markdown ( ) · # Title ⏎ text',
    `[1] code (3) 2 outputs · ${'x'.repeat(160)}…`,
    '[2] code ( ) · (empty)',
  ])
})

test('an edit changes the source of one cell, and no other byte', async () => {
  // Holds what plain parsing and writing would alter: 1.0, -0.0, a number of twenty digits, and
  // the names "10" and "2", which would change places. The string with a number and a name inside
  // must not be mistaken for either.
  const text = (source: string) => `{
 "metadata": {
  "b": 1.0,
  "10": 12345678901234567890,
  "2": "1.0 \\"2\\": 1e5"
 },
 "cells": [
  {
   "source": [
${source}
   ],
   "outputs": [
    -0.0
   ]
  }
 ]
}
`
  const { call, put, text: read, asked } = toolWorkspace({ 'a.ipynb': text('    "old"') })
  // The index is accepted as a string too. The new source has 8 characters with its two line
  // breaks, as the answer says.
  const edit = { path: 'a.ipynb', index: '0', source: 'a = 1\nb\n' }
  expect((await call('notebook_edit_cell', edit)).output).toMatch(/^Updated cell 0 of .* \(3 → 8 chars\)\.$/)
  // The source is stored as lines that keep their breaks, so a text that ends in a break leaves an
  // empty last entry.
  expect(read('a.ipynb')).toBe(text('    "a = 1\\n",\n    "b\\n",\n    ""'))
  expect(asked).toMatchObject([{ kind: 'write', payload: { oldText: 'old', newText: 'a = 1\nb\n' } }])

  // This parses as JSON, so it is the check for the array of cells that has to refuse it.
  put('a.ipynb', '{"cells": 1}')
  expect((await call('notebook_edit_cell', edit)).output).toBe(
    'notebook_edit_cell failed: not a valid .ipynb (missing cells array)',
  )
})

test.each([
  [{ path: '../a.ipynb' }, 'Missing/invalid path: provide a workspace-relative .ipynb file.'],
  [{ path: 'a.txt' }, 'Missing/invalid path: provide a workspace-relative .ipynb file.'],
  [{ index: -1 }, 'Missing required parameter: index (0-based cell index).'],
  [{ index: 3 }, 'Cell 3 does not exist (notebook has 3 cells).'],
  [{ index: 0 }, 'Cell 0 is markdown, not a code cell — nothing to execute.'],
  [{ index: 1 }, 'Cell 1 is empty — nothing to execute.'],
  [{ index: 2 }, 'Notebook kernel language "r" is not executable here (python only).'],
])('with %j nothing runs, even with full access', async (args, answer) => {
  // One cell for each reason to refuse: text, blank code, and code that gets as far as the check
  // of the language. The path outside is refused despite full access because `resolveNb` does not
  // pass that right on.
  const { run, asked } = notebook([{ cell_type: 'markdown', source: 'a' }, code(' \n'), code('1')], {
    fullAccess: true,
    metadata: { kernelspec: { language: 'R' } },
  })
  expect(await run(2, args)).toMatchObject({ ok: false, output: answer })
  // The refusal comes before the user is asked anything.
  expect(asked).toEqual([])
})

test('without a kernel a cell runs as a script, and its failure stands in the notebook', async () => {
  plainPython()
  const { run, cells, asked } = notebook([code('print("hi")', { execution_count: 4 }), code('1/0')])
  expect((await run(0)).output).toMatch(/^Cell 0 executed as plain Python \(exit 0\) — .*\nhi\n$/)
  // The tool has done its work although the code failed, so the call is ok and the exit code tells
  // of the failure.
  expect(await run(1)).toMatchObject({ ok: true, output: expect.stringContaining('(exit 1)') })
  const [fine, failed] = cells()
  // The count goes on from the 4 that the cell had before.
  expect(fine).toMatchObject({
    execution_count: 5,
    outputs: [{ output_type: 'stream', name: 'stdout', text: ['hi\n', '\n'] }],
  })
  const traceback = expect.arrayContaining([expect.stringContaining('division by zero')])
  expect(failed.outputs).toEqual([
    { output_type: 'error', ename: 'CellExecutionError', evalue: 'exit 1', traceback },
  ])
  // The request shows the code itself, and says that nothing from earlier cells is known to it.
  expect(asked[1]?.detail).toMatch(/ · cell 1 · via plain python \(no kernel state\)\n1\/0$/)
})

/** A cell that puts another text into the notebook while it runs. Its own letters stand apart, so that they stay. */
const editing = (from: string, to: string) =>
  code(
    `p = "a.ipynb"; t = open(p).read(); open(p, "w").write(t.replace("${from.split('').join('" "')}", "${to}"))`,
  )

test('what is edited while a cell runs survives', async () => {
  plainPython()
  // Cell 0 rewrites cell 1 during its run. The result must go into the file as it is by then;
  // writing back the text read at the start would bring "first" back.
  const other = notebook([editing('first', 'second'), code('first')])
  expect(await other.run(0)).toMatchObject({ ok: true })
  expect(other.cells()).toMatchObject([{ execution_count: 1 }, { source: 'second' }])

  // Here the cell changes its own source, so the outputs would belong to code that no longer
  // stands there. They are dropped and the edit stays.
  const own = notebook([editing('p = ', 'q = ')])
  expect(await own.run(0)).toEqual({
    ok: false,
    output: 'notebook_run: the notebook changed on disk — read it again. Its outputs were not saved.',
  })
  expect(own.cells()).toMatchObject([{ source: expect.stringMatching(/^q = /), outputs: [] }])
})

/**
 * A program that does not exist has no exit status of 0 and is passed over. If neither fits, this
 * is undefined and the test is skipped.
 */
const withKernel = ['python3', '/usr/bin/python3'].find(
  (program) => spawnSync(program, ['-c', 'import nbclient, ipykernel']).status === 0,
)

test.skipIf(!withKernel)('a kernel knows the cells before (nbclient)', { timeout: 60_000 }, async () => {
  standIns({ python3: `exec ${withKernel} "$@"` })
  // The old output makes it visible that the cell is run for its state only: its stored form must
  // come out unchanged.
  const earlier = code('a = 20\na', { outputs: [{ output_type: 'stream', name: 'stdout', text: 'kept' }] })
  const { run, cells, asked } = notebook([earlier, { cell_type: 'markdown', source: '#' }, code('a + 1')])
  expect((await run(2)).output).toBe(
    'Cell 2 executed in a real python3 kernel via nbclient. 1 output(s) (outputs saved to the notebook).',
  )
  expect(cells()[0]).toEqual(earlier)
  // 21 needs the `a` of cell 0. The count is 2 because the text cell between is not run.
  expect(cells()[2]).toMatchObject({ execution_count: 2, outputs: [{ data: { 'text/plain': '21' } }] })
  // The request names the chosen cell first and then the earlier code that runs with it, without
  // the text cell.
  expect(asked[0]?.detail).toMatch(
    / · via real python3 kernel \(nbclient\) · runs cells 0 to 2\n# cell 2\na \+ 1\n\n# cell 0\na = 20\na$/,
  )
})
