/**
 * Wraps text in a terminal style and resets it after.
 */
const painted = (code: number) => (text: string) => `\x1b[${code}m${text}\x1b[0m`

export const dim = painted(2)
export const red = painted(31)
export const green = painted(32)
export const amber = painted(33)
