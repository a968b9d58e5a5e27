import type { GitStatus } from '../../../shared/workspace/git.ts'

export type Distance = NonNullable<GitStatus['upstream']>

/** The heights of the two lines. */
export const LOCAL = 17
export const UPSTREAM = 44

const MOST = { behind: 4, ahead: 5 }
const START = 16
const ROOM = 250

/** Where the nodes of a branch and its upstream stand. Of many commits, a few are drawn. */
export function branchGraph(distance: Distance) {
  const behind = Math.min(distance.behind, MOST.behind)
  const ahead = Math.min(distance.ahead, MOST.ahead)
  const step = Math.min(32, ROOM / Math.max(1, behind + ahead))
  const fork = START + behind * step
  const end = fork + (ahead + 1) * step
  return {
    behind: Array.from({ length: behind }, (_, at) => START + at * step),
    ahead: Array.from({ length: ahead }, (_, at) => fork + (at + 1) * step),
    fork,
    end,
    /** Where the local line comes down again. */
    turn: end + 7,
  }
}
