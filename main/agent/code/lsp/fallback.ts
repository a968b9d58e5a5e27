/*
 * Answers questions about definitions and references from the symbol index instead of a language
 * server. Both functions read the file, take the name at the given place and ask the code thread
 * about it, then word the result so that the model can tell it from a precise answer. Problems
 * such as a place without a name come back as sentences, not as errors.
 */
import { basename, relative } from 'node:path'
import { readText } from '../../../services/files/readText.ts'
import { asString } from '../../toolkit/args.ts'
import type { ToolArgs, ToolContext } from '../../toolkit/context.ts'
import { codeThread } from '../index/client.ts'
import { symbolAtPosition } from '../symbols/position.ts'
import { HEURISTIC_FALLBACKS } from './servers.ts'
import type { Place } from './tools.ts'

/* What the symbols know of a place that no language server can answer for. */

const MAX_SYMBOLS = 5
const MAX_REFERENCES = 60

export async function heuristicDefinition(
  { file, line, character }: Place,
  _args: ToolArgs,
  { workspace, signal }: ToolContext,
): Promise<string> {
  // The name is looked up in the same text that goes to the symbol query below, so both speak of
  // one state of the file.
  const { text } = await readText(file)
  const name = symbolAtPosition(text, line, character)
  const fileName = basename(file)
  if (!name)
    return `symbol_outline could not identify a symbol at ${fileName}:${line}:${character}. Try ${HEURISTIC_FALLBACKS}.`
  // relative() gives nothing when both paths are the same; the full path is shown then.
  const path = relative(workspace, file) || file
  const symbols = await codeThread().ask('symbols', { path: file, text }, signal)
  const equal = symbols.filter((symbol) => symbol.name === name).slice(0, MAX_SYMBOLS)
  if (equal.length > 0) {
    const lines = equal.map(
      ({ line, kind, container }) => `  ${path} : ${line}  ${kind}${container ? ` in ${container}` : ''}`,
    )
    return `definition of "${name}" (heuristic symbol_outline — line is real, column is NOT LSP-precise):\n${lines.join('\n')}`
  }
  // A looser second try within the same symbols: case is ignored and the name may be part of a
  // longer one, so "user" also finds "loadUser".
  const part = name.toLowerCase()
  const near = symbols.filter((symbol) => symbol.name.toLowerCase().includes(part)).slice(0, MAX_SYMBOLS)
  if (near.length === 0)
    return `symbol_outline found no declaration for "${name}" in ${fileName}. Use find_refs / repo_map to explore.`
  const lines = near.map((symbol) => `  ${path} : ${symbol.line}  ${symbol.kind} ${symbol.name}`)
  return `symbol_outline found no exact declaration for "${name}"; near matches (heuristic, no column info):\n${lines.join('\n')}`
}

export async function heuristicReferences(
  { file, line, character }: Place,
  args: ToolArgs,
  { workspace, signal }: ToolContext,
): Promise<string> {
  const { text } = await readText(file)
  // The place wins: the name argument counts only where no symbol is found there.
  const name = symbolAtPosition(text, line, character) ?? asString(args.name).trim()
  if (!name) return `find_refs needs a symbol name or a cursor on one (${line}:${character}).`
  const { references: found } = await codeThread().ask(
    'references',
    { workspace, name, limit: MAX_REFERENCES },
    signal,
  )
  if (found.length === 0) return `find_refs found no references to "${name}" in the ${workspace} index.`
  // Reaching the limit of 60 may mean that more were left out, so the count is marked as a top
  // list.
  const top = found.length >= MAX_REFERENCES ? ` (top ${MAX_REFERENCES})` : ''
  const lines = found.map(({ path, line, text }) => `  ${path}:${line} → ${text}`)
  return `find_refs "${name}": ${found.length} reference(s)${top}:\n${lines.join('\n')}`
}
