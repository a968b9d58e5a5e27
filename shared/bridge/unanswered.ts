import type { Bridge } from './index.ts'

/**
 * Members that something on the page waits for, and the main half does not answer yet. Whoever binds one takes its name
 * out, and everything that waited for it appears.
 */
export const UNANSWERED: ReadonlySet<keyof Bridge> = new Set<keyof Bridge>([])

export const isAnswered = (member: keyof Bridge): boolean => !UNANSWERED.has(member)
