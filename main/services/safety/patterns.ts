/**
 * A pattern that ignores letter case, put together from the pieces below. Never with the "u" flag: words are words of
 * ASCII letters. The pieces are written so that a long line takes no more than a moment to fail.
 */
export const line = (text: TemplateStringsArray, ...pieces: string[]): RegExp =>
  new RegExp(String.raw(text, ...pieces), 'i')

/** Any number of options, with one dash or two. One dash in front says both: the second one is part of the name. */
export const OPTIONS = String.raw`(?:-[\w-]+\s+)*`

/** One option whose letters hold an "r", an "f", or both in any order. */
export const R_FLAG = '-(?=[a-z]*r)[a-z]+'
export const F_FLAG = '-(?=[a-z]*f)[a-z]+'
export const RF_FLAG = '-(?=[a-z]*r)(?=[a-z]*f)[a-z]+'

/** What may stand between two things in one statement. */
export const SAME_STATEMENT = String.raw`[^\n|;&]*`

/** Programs that start the one behind them, with their options and variables. */
const STARTED_BY = String.raw`(?:(?:sudo|doas|env|command|exec|nohup|busybox)\s+(?:-\S+\s+|\w+=\S*\s+)*)*`

/** The first pipe after it in the statement, up to the program that it leads into. */
export const INTO = String.raw`${SAME_STATEMENT}\|\s*${STARTED_BY}`

export const SYSTEM_DIRECTORY = String.raw`\/(?:bin|boot|dev|etc|home|lib|proc|root|srv|sys|usr|var)\b`
