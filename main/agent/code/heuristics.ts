/*
 * Answers an agent's questions about code in plain text: arguments are read and bounded, one job
 * is asked of the code thread, and its answer is cut to size and formatted. Names, the map and the
 * search concern the whole workspace, whose path is resolved first because the indexes are kept
 * under that string. The outline concerns a single file, so it must pass the read approval and
 * load the text before it asks. Finding nothing is an ordinary result and no failure. A rejected
 * question passes on to the caller, except in the outline, which words it as a failure.
 */
import { resolve } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { readText } from '../../services/files/readText.ts'
import { logLine } from '../../services/log/log.ts'
import { asString, asWholeNumber } from '../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../toolkit/context.ts'
import { coreFail, fsFault } from '../toolkit/failures.ts'
import { pathResolveNote, resolveInWorkspace } from '../toolkit/paths.ts'
import { approveReadPath } from '../toolkit/secrets.ts'
import { codeThread } from './index/client.ts'
import { chosenEmbedder } from './semantic/config.ts'

/** More would be read by nobody. */
const SHOWN = { references: 80, files: 40, symbols: 160, text: 600 }

/**
 * A name may be absent merely because its file was not reached, so the note goes behind empty
 * answers as well.
 */
const partialNote = ({ isPartial }: { isPartial: boolean }): string =>
  isPartial ? '\nPARTIAL — index cap hit' : ''

export async function findRefs(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const name = asString(args.name).trim()
  if (name === '') return fail('Missing required parameter: name')
  const limit = asWholeNumber(args.limit, 60, 5, 200)
  const found = await codeThread().ask(
    'references',
    { workspace: resolve(ctx.workspace), name, limit },
    ctx.signal,
  )
  const { references, definitions, indexed } = found
  const note = partialNote(found)
  if (references.length > 0) {
    // The count is that of the answer, which the job has already cut to `limit`. With 120
    // references the heading says 120 and "(top 80)", and 80 rows follow.
    const top = references.length > SHOWN.references ? ` (top ${SHOWN.references})` : ''
    const lines = references
      .slice(0, SHOWN.references)
      .map(({ path, line, text }) => `  ${path}:${line} → ${text.slice(0, 110)}`)
    return ok(`${references.length} reference(s) to "${name}"${top}:\n${lines.join('\n')}${note}`)
  }
  // The job fills `definitions` only when it has no references, so they mean something only from
  // here on.
  if (definitions.length === 0)
    return ok(`No references or definitions for "${name}" in the index (${indexed} files indexed).${note}`)
  const places = definitions.map(({ path, symbol }) => `${path}:${symbol.line}`).join(', ')
  return ok(`No references to "${name}" outside its definition (${places})${note}`)
}

export async function impactOfName(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const name = asString(args.name).trim()
  if (name === '') return fail('Missing required parameter: name')
  const impact = await codeThread().ask('impact', { workspace: resolve(ctx.workspace), name }, ctx.signal)
  const { definition, files, summary } = impact
  // A definition brings its own file into `files`, even unused. The name can also occur in files
  // while no symbol resembles it; that case goes on and is shown as "not indexed".
  if (!definition && files.length === 0)
    return ok(`impact_of "${name}": symbol not found in the index.${partialNote(impact)}`)
  const where = definition
    ? `${definition.symbol.kind} ${definition.symbol.name} — ${definition.path}:${definition.symbol.line}`
    : 'not indexed'
  // The defining file comes first and the others by falling count, so the cut drops those with the
  // fewest references. `summary` still counts them.
  const rows = files
    .slice(0, SHOWN.files)
    .map(
      ({ path, references, isImporter }) =>
        `  ${path}: ${references} reference(s)${isImporter ? ' [imports defining module]' : ''}`,
    )
  return ok([`Definition: ${where}`, ...rows, `${summary}`].join('\n') + partialNote(impact))
}

export async function mapRepo(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const budget = asWholeNumber(args.budget_chars, 4000, 600, 12_000)
  // The budget bounds the map alone; the heading comes on top of it.
  const found = await codeThread().ask('map', { workspace: resolve(ctx.workspace), budget }, ctx.signal)
  const partial = found.isPartial ? ', PARTIAL — index cap hit' : ''
  return ok(`Repo map (${found.indexed} files indexed${partial}):\n${found.map || '(no symbols)'}`)
}

export async function outlineFile(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const path = resolveInWorkspace(args.path, ctx)
  if (path === '') return fail('Missing required parameter: path')
  // Approval stands before the read, so that nothing of a refused file is loaded.
  if (!(await approveReadPath(path, ctx, 'symbol_outline'))) return denied(ctx)
  // A failed read becomes a value instead of an exception, told from a file by its `fix` field.
  const file = await readText(path).catch((error: unknown) => fsFault(error, path, 'read'))
  if ('fix' in file)
    return coreFail('symbol_outline', file.what, file.fix, pathResolveNote(args.path, path, ctx))
  // Binary content never reaches the thread. A rejected question becomes its message, so a string
  // here means failure and a list means success.
  const symbols = file.isBinary
    ? []
    : await codeThread()
        .ask('symbols', { path, text: file.text }, ctx.signal)
        .catch((error: unknown) => messageOf(error))
  // An abort that rejects the question has just been turned into a string too. It has to be thrown
  // here, before that string is reported as a failure of the outline.
  ctx.signal.throwIfAborted()
  if (typeof symbols === 'string')
    return coreFail('symbol_outline', `${path}: ${symbols}`, 'find what you need in it by search_files')
  if (symbols.length === 0) return ok(`No recognized symbols in ${path} (binary or unsupported language).`)
  const rows = symbols
    .slice(0, SHOWN.symbols)
    .map(
      ({ line, kind, name, container }) =>
        `${String(line).padStart(5)} ${kind.padEnd(9)} ${name}${container ? `  (in ${container})` : ''}`,
    )
  // 200 symbols give 160 rows and "… 40 more".
  const rest = symbols.length - rows.length
  return ok([path, ...rows, ...(rest > 0 ? [`… ${rest} more`] : [])].join('\n'))
}

export async function semanticSearch(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const query = asString(args.query).trim()
  if (query === '') return fail('Missing required parameter: query')
  const question = {
    workspace: resolve(ctx.workspace),
    query,
    limit: asWholeNumber(args.limit, 8, 1, 20),
    embedder: chosenEmbedder(),
  }
  const { hits, files, fault, unsaved } = await codeThread().ask('search', question, ctx.signal)
  // An index that could not be saved does not spoil the hits in hand, so the agent is not told;
  // `fault` is shown to it behind them.
  if (unsaved) logLine('warn', 'code', `the semantic index could not be saved: ${unsaved}`)
  const found = hits.map(
    ({ path, startLine, endLine, text, score }) =>
      `${path}:${startLine}-${endLine} (${score.toFixed(3)})\n${text.slice(0, SHOWN.text)}`,
  )
  if (found.length === 0) found.push(`No match in ${files} indexed file(s).`)
  return ok([...found, ...(fault ? [fault] : [])].join('\n\n'))
}
