/** What tells two facts apart: their texts without case and spacing. */
export const sameText = (text: string): string => text.toLowerCase().replace(/\s+/g, ' ').trim()

export interface Reinforced {
  /** How often it was told. */
  count: number
  lastSeen: number
}

/**
 * Makes room in a full list. What was told most often goes first: it is well known by now, while a fact that was told
 * once stands nowhere else. Those that stay come in the same order; a list that is not full keeps its own.
 */
export function retireMostReinforced<T extends Reinforced>(
  items: readonly T[],
  max: number,
): { kept: T[]; retired: T[] } {
  if (items.length <= max) return { kept: [...items], retired: [] }
  const known = ({ count, lastSeen }: Reinforced) => count * 1000 - lastSeen / 1e9
  const ranked = items.toSorted((a, b) => known(b) - known(a))
  const over = items.length - max
  return { kept: ranked.slice(over), retired: ranked.slice(0, over) }
}

const MAX_TERMS = 12

/** The words of a question, in any script. One that comes twice counts twice. */
export const searchTerms = (query: string): string[] =>
  query
    .toLowerCase()
    .split(/[^\p{L}\p{N}_-]+/u)
    .filter((term) => term.length >= 2)
    .slice(0, MAX_TERMS)
