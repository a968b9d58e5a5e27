/*
 * Edits up to twenty files under one approval. Each entry is first resolved, read, edited and
 * probed in memory, which yields a plan; the first entry that fails ends the call before any
 * write. The whole plan then goes to the approved write at once. Faults that come up there are
 * reported file by file, beside the files that were written.
 */
import { realpath } from 'node:fs/promises'
import { basename } from 'node:path'
import { isRecord } from '../../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { fail, type ToolArgs, type ToolContext, type ToolOutcome } from '../../../toolkit/context.ts'
import { coreFail, fsFault } from '../../../toolkit/failures.ts'
import { stateAfter, writeApproved } from '../../../toolkit/files/writeApproved.ts'
import { writeTarget } from '../../../toolkit/paths.ts'
import { syntaxProbe } from '../../edit/syntaxProbe.ts'
import { applyEdits, type FailedEdit, MAX_EDITS } from './applyEdits.ts'
import { readEditable } from './editable.ts'

const TOOL = 'multi_file_edit'
/**
 * The message for too many files spells out this number, so both must change together.
 */
const MAX_FILES = 20

/**
 * One file's part of the batch. The write takes the path and both texts; the number of edits
 * serves only the summary on the card.
 */
interface PlannedFile {
  path: string
  before: string
  after: string
  edits: number
}

/** Replacements in several files. Everything is tried in memory first: one failure, and no file is written. */
export async function multiFileEdit(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const entries = Array.isArray(args.files) ? args.files : []
  if (entries.length === 0) return fail('files must be a non-empty array of {path, edits}.')
  if (entries.length > MAX_FILES)
    return fail('Too many files in one batch (cap 20) — split into smaller atomic batches.')

  const plan: PlannedFile[] = []
  // By their real places: a file may be named twice, in other letters or through a link.
  const places = new Set<string>()
  // One entry after another, so the error names the first bad entry in the order the model sent
  // them.
  for (const [index, entry] of entries.entries()) {
    const fields = isRecord(entry) ? entry : {}
    const path = await writeTarget(fields.path, ctx)
    if (path === '') return fail(`files[${index}]: missing path`)
    // A path that can't be resolved, such as that of a missing file, stands for itself here;
    // reading it then gives the proper error.
    const place = await realpath(path).catch(() => path)
    // Both entries would start from the same text on disk, so the second write would undo the
    // edits of the first.
    if (places.has(place)) return fail(`files[${index}]: duplicate path ${path} in one batch`)
    places.add(place)
    const edits = Array.isArray(fields.edits) ? fields.edits : []
    const file = await planFile(path, edits, `files[${index}]`, ctx)
    // A planned file has no `ok` field, which tells it from an outcome. Adding one to
    // `PlannedFile` would make each plan look like a failure.
    if ('ok' in file) return file
    plan.push(file)
  }

  const result = await writeApproved(requestOf(plan), plan, ctx)
  if (result.refused) return result.refused
  const { faults } = result
  // Faults are matched by the path string, so the plan must keep the paths just as they were given
  // to the write.
  const isWritten = ({ path }: PlannedFile) => faults.every((fault) => fault.path !== path)
  const written = plan.filter(isWritten).map(({ path }) => `  ✓ ${path}`)
  const failed = faults.map(({ path, error }) =>
    `  ✗ ${path}: ${messageOf(error)} ${stateAfter(error)}`.trimEnd(),
  )
  const summary = `${TOOL}: ${written.length}/${plan.length} file(s) written atomically.`
  // One fault is enough to make the outcome a failure, though the output still lists the files
  // that were written.
  return { ok: faults.length === 0, output: [summary, ...written, ...failed].join('\n') }
}

/** What the file will hold, or the answer to the whole call. */
async function planFile(
  path: string,
  edits: readonly unknown[],
  place: string,
  ctx: ToolContext,
): Promise<PlannedFile | ToolOutcome> {
  const file = await readEditable(path, ctx)
  if (file.problem === 'unreadable') {
    const { what, fix } = fsFault(file.error, path, 'read')
    return coreFail(
      TOOL,
      `${place}: ${what} (nothing was written)`,
      `${fix}; call read_file on ${path} first`,
    )
  }
  if (file.problem === 'binary')
    return coreFail(
      TOOL,
      `${place}: refusing to edit a binary file: ${path} (nothing was written)`,
      'use a dedicated binary/data tool instead',
    )
  // The reason comes from the guard that wants a file to be read before it is edited.
  if (file.problem === 'unread') return fail(`${place} ${path}: ${file.reason}. Nothing was written.`)
  // Checked after reading, so a file that can't be edited is reported before a faulty list of
  // edits.
  if (edits.length === 0)
    return fail(`${place} ${path}: edits must be a non-empty array. Nothing was written.`)
  if (edits.length > MAX_EDITS)
    return fail(`${place} ${path}: too many edits (cap ${MAX_EDITS}). Nothing was written.`)

  const edited = applyEdits(file.text, edits)
  if (!edited.ok) return editFailure(edited, path, place)
  // Each file is probed on its own, and an error in one blocks the whole batch.
  const probe = await syntaxProbe(path, edited.text, file.text)
  if (probe.error)
    return fail(`${path}: syntax probe blocked the batch — ${probe.error}. Nothing was written.`)
  return { path, before: file.text, after: edited.text, edits: edits.length }
}

function editFailure({ index, problem, reason, hint }: FailedEdit, path: string, file: string): ToolOutcome {
  // Names both positions, counted from zero: `files[1].edits[0]` is the first edit of the second
  // file.
  const place = `${file}.edits[${index}]`
  if (problem === 'empty') return fail(`${place}: old_string is required. Nothing was written.`)
  if (problem === 'identical')
    return fail(`${place}: old_string and new_string are identical. Nothing was written.`)
  const what = hint === null ? reason : `old_string not found${hint}`
  return coreFail(
    TOOL,
    `${place} ${path}: ${what} (after earlier edits; nothing was written)`,
    `re-read ${path} with read_file and copy edits[${index}].old_string EXACTLY from the current content, then re-emit the whole batch once`,
  )
}

/** One card for the whole batch: the texts of all files stand in it as lists. */
function requestOf(plan: readonly PlannedFile[]) {
  // The payload has room for one path and two texts, so paths are joined by line breaks and texts
  // packed as JSON. All three follow the order of the plan.
  const paths = plan.map(({ path }) => path).join('\n')
  const summary = plan.map(({ path, edits }) => `  ${basename(path)} — ${edits} edit(s)`)
  return {
    title: `Multi-file edit (${plan.length} files)`,
    detail: [paths, ...summary].join('\n'),
    payload: {
      path: paths,
      toolName: TOOL,
      oldText: JSON.stringify(plan.map(({ path, before }) => ({ path, text: before }))),
      newText: JSON.stringify(plan.map(({ path, after }) => ({ path, text: after }))),
    },
  }
}
