import type { TreeEntry } from '../../../../shared/workspace/files.ts'

export interface Mentionable {
  /** From the open folder on; of that folder itself, the whole. */
  path: string
  isFolder: boolean
}

const ENTRIES_MAX = 200
const ROWS_MAX = 8

const known = new WeakMap<TreeEntry, readonly Mentionable[]>()
const NOTHING: readonly Mentionable[] = []

/** What "@" offers of a folder, in the order of its tree. Worked out once a tree, however many letters are typed. */
export function mentionable(tree: TreeEntry | null): readonly Mentionable[] {
  if (!tree) return NOTHING
  const found = known.get(tree) ?? collect(tree)
  known.set(tree, found)
  return found
}

/** The "@" that is being typed at the end of a text, with the letters behind it. */
export const mentionToken = (text: string): string | undefined => text.match(/(?:^|\s)@(\S*)$/)?.[1]

export function matchingMentions(entries: readonly Mentionable[], typed: string): Mentionable[] {
  const wanted = typed.toLowerCase()
  return entries.filter(({ path }) => path.toLowerCase().includes(wanted)).slice(0, ROWS_MAX)
}

/** As the engine finds it again: in quotes when it holds a blank. */
export const asMention = (path: string): string => (/\s/.test(path) ? `@"${path}"` : `@${path}`)

/** Puts the chosen entry in the place of what was typed of it. */
export const withMention = (text: string, { path }: Mentionable): string =>
  text.replace(/@\S*$/, () => `${asMention(path)} `)

function collect(tree: TreeEntry): Mentionable[] {
  const near = nearest(tree)
  const within = tree.path.length + 1
  return inOrder(tree)
    .filter((entry) => near.has(entry))
    .map((entry) => ({
      path: entry === tree ? entry.path : entry.path.slice(within),
      isFolder: entry.type === 'dir',
    }))
}

/** Level by level: the files beside a large folder must not be lost behind it. */
function nearest(tree: TreeEntry): Set<TreeEntry> {
  const found: TreeEntry[] = []
  for (let level = [tree]; level.length > 0 && found.length < ENTRIES_MAX; ) {
    found.push(...level.slice(0, ENTRIES_MAX - found.length))
    level = level.flatMap(({ children = [] }) => children)
  }
  return new Set(found)
}

const inOrder = (entry: TreeEntry): TreeEntry[] => [entry, ...(entry.children ?? []).flatMap(inOrder)]
