/** What somebody searches for, in any letter case: a regular expression, or the text itself where it is none. */
export function searchExpression(pattern: string): RegExp {
  try {
    return new RegExp(pattern, 'i')
  } catch {
    return new RegExp(escapePattern(pattern), 'i')
  }
}

/** The text as a pattern that matches nothing but itself. */
export const escapePattern = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')
