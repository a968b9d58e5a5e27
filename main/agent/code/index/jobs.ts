import type { Embedder } from '../semantic/embed.ts'
import { SemanticIndex } from '../semantic/semanticIndex.ts'
import { extractSymbols } from '../symbols/extract.ts'
import { CodeIndex } from './codeIndex.ts'
import { PerFolder } from './perFolder.ts'
import { findDefinitions, findReferences, impactOf } from './queries.ts'
import { repoMap } from './repoMap.ts'

const MAX_NOTED = 3

const indexes = new PerFolder((root) => new CodeIndex(root))
const meanings = new PerFolder((root) => new SemanticIndex(root))

interface About {
  /** An absolute path. */
  workspace: string
}

export interface Edit extends About {
  path: string
  text: string
  /** Lines of the new text, both included. */
  start: number
  end: number
}

/** The index of a folder as it is now, and how much of the folder it knows. */
async function updated(workspace: string) {
  const index = indexes.of(workspace)
  await index.update()
  return { index, coverage: { indexed: index.files.size, isPartial: index.isPartial } }
}

/** What the thread of the code index can be asked. */
export const JOBS = {
  /** Where a name is used; where it is declared, when that is nowhere. */
  async references({ workspace, name, limit }: About & { name: string; limit: number }) {
    const { index, coverage } = await updated(workspace)
    const references = findReferences(index, name, limit)
    return {
      references,
      definitions: references.length > 0 ? [] : findDefinitions(index, name, 3),
      ...coverage,
    }
  },

  async impact({ workspace, name }: About & { name: string }) {
    const { index, coverage } = await updated(workspace)
    return { ...impactOf(index, name), ...coverage }
  },

  async map({ workspace, budget }: About & { budget: number }) {
    const { index, coverage } = await updated(workspace)
    return { map: repoMap(index, budget), ...coverage }
  },

  /** Which files have changed after the update with this number, and what to ask with the next time. */
  async changes({ workspace, since }: About & { since: number }) {
    const { index } = await updated(workspace)
    return index.changesSince(since)
  },

  symbols: ({ path, text }: { path: string; text: string }) => extractSymbols(path, text),

  /** What an edit may reach, as far as it is known: a line for each declaration that it has touched. */
  async editNote({ workspace, path, text, start, end }: Edit): Promise<string[]> {
    const index = indexes.peek(workspace)
    if (!index || index.files.size === 0) return []
    const symbols = await extractSymbols(path, text)
    return symbols
      .filter(({ line, endLine }) => line <= end + 1 && endLine >= start - 1)
      .slice(0, MAX_NOTED)
      .map(({ kind, name }) => {
        const files = impactOf(index, name).files.map((file) => file.path)
        return `[impact] editing ${kind} ${name} may affect ${files.length} file(s): ${files.slice(0, 5).join(', ')}`
      })
  },

  search: ({
    workspace,
    query,
    limit,
    embedder,
  }: About & { query: string; limit: number; embedder: Embedder }) =>
    meanings.of(workspace).search(query, limit, embedder),
}

/** True when the thread has nothing left to remember. */
export const dropIdle = (): boolean => [indexes.dropIdle(), meanings.dropIdle()].every(Boolean)
