/**
 * What is made and read in a thread of its own: a broken file or a million cells must not stop the window. A job is a
 * pure function of its input, which crosses the border as a copy. Each loads its packages when it is first asked for.
 * A long one may `tell` the pieces that it has, for when its time runs out.
 */
export const JOBS = {} satisfies Record<string, (input: never, tell: (piece: never) => void) => unknown>

export type Jobs = typeof JOBS
