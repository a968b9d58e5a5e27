import type { TreeEntry } from '../../../shared/workspace/files.ts'

type Tone = `--${string}`

export interface FileKind {
  /** Small letters without the dot; empty for all other files. */
  ext: string
  count: number
  /** A colour of the style sheet. */
  tone: Tone
}

const TONES: Readonly<Record<Tone, string>> = {
  '--acc': 'ts tsx js jsx mjs cjs',
  '--amber': 'json',
  '--acc2': 'css scss less py',
  '--clay': 'html vue svelte',
  '--dim': 'md mdx',
  '--v-think': 'rs go java kt c cpp h',
  '--v-run': 'sh yml yaml toml',
  '--ok': 'png jpg jpeg svg gif webp',
}
const TONE_OF = new Map(
  Object.entries(TONES).flatMap(([tone, words]) => words.split(' ').map((ext) => [ext, tone as Tone])),
)
/** For endings that have no tone of their own, by their rank. */
const CYCLE: readonly Tone[] = ['--acc', '--acc2', '--clay', '--amber', '--v-think', '--ok']
const KINDS = CYCLE.length

/** What the project is made of: the endings that most files have, and one kind for all the others. */
export function fileTypeBreakdown(tree: TreeEntry | null): FileKind[] {
  const counts = new Map<string, number>()
  const visit = ({ type, name, children }: TreeEntry) => {
    if (type === 'dir') return children?.forEach(visit)
    const ext = /\.([a-z0-9]+)$/i.exec(name)?.[1]?.toLowerCase() ?? ''
    counts.set(ext, (counts.get(ext) ?? 0) + 1)
  }
  if (tree) visit(tree)
  const ranked = [...counts].sort(([, a], [, b]) => b - a)
  const kinds = ranked
    .slice(0, KINDS)
    .map(
      ([ext, count], rank): FileKind => ({ ext, count, tone: TONE_OF.get(ext) ?? CYCLE[rank] ?? '--faint' }),
    )
  const others = ranked.slice(KINDS).reduce((sum, [, count]) => sum + count, 0)
  return others > 0 ? [...kinds, { ext: '', count: others, tone: '--faint' }] : kinds
}
