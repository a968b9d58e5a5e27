import type { SearchHit } from '../../shared/workspace/files.ts'

export interface FileHits {
  path: string
  hits: SearchHit[]
}

/** One group a file, in the order in which the files first turn up. */
export function groupHitsByPath(hits: readonly SearchHit[]): FileHits[] {
  const groups = new Map<string, SearchHit[]>()
  for (const hit of hits) {
    const group = groups.get(hit.path)
    if (group) group.push(hit)
    else groups.set(hit.path, [hit])
  }
  return [...groups].map(([path, own]) => ({ path, hits: own }))
}
