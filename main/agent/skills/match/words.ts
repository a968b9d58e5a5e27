import { GENERIC_SKILL_VERBS, SKILL_CONCEPT_GROUPS, SKILL_STOPWORDS } from './tables.ts'

/**
 * A text in the one spelling that words are compared in. The order counts: a long vowel goes with the mark before it,
 * and composing comes last.
 */
const normalizeMatchText = (text: string): string =>
  text
    .toLowerCase()
    .replace(/\u064e[\u0627\u0649]/g, '')
    .replace(/[\u0627\u0649][\u064b-\u064d]/g, '')
    .replace(/\u064f\u0648/g, '')
    .replace(/\u0650\u064a/g, '')
    .replace(/[\u064b-\u065f\u0670]/g, '')
    .replace(/[\u0622\u0623\u0625]/g, '\u0627')
    .replace(/\u0649/g, '\u064a')
    .replace(/\u0629/g, '\u0647')
    .replace(/\u0640/g, '')
    .normalize('NFKC')
    .trim()

function singularizeToken(token: string): string {
  if (!/^[a-z]/.test(token)) return token
  if (token.length > 5 && token.endsWith('ies')) return `${token.slice(0, -3)}y`
  if (token.length > 5 && token.endsWith('ing')) {
    const stem = token.slice(0, -3)
    return stem.length > 3 && stem.at(-1) === stem.at(-2) ? stem.slice(0, -1) : stem
  }
  return token.length > 4 && /[^sui]s$/.test(token) ? token.slice(0, -1) : token
}

/** An Arabic word carries its article and small words before it: each form may be the one that the other text has. */
function arabicMatchForms(token: string): string[] {
  if (!/[\u0600-\u06ff]/.test(token)) return [token]
  const withoutArticle = (word: string) => (word.length > 3 && word.startsWith('ال') ? [word.slice(2)] : [])
  const rest = token.length > 2 && /^[بوفلك]/.test(token) ? token.slice(1) : ''
  return [...new Set([token, ...withoutArticle(token), ...(rest ? [rest, ...withoutArticle(rest)] : [])])]
}

/** A word of a table as the tokenizer would leave it. */
export const tokenForm = (word: string): string => singularizeToken(normalizeMatchText(word))

const STOPWORDS = new Set(SKILL_STOPWORDS.map(tokenForm))
const GENERIC_VERBS = new Set(GENERIC_SKILL_VERBS.map(tokenForm))

export const isGenericVerb = (token: string): boolean => GENERIC_VERBS.has(token)

/** The different words of a text that can say what it is about. */
export function matchTokens(text: string): string[] {
  const runs = normalizeMatchText(text).match(/[\p{L}\p{N}]+/gu) ?? []
  const forms = runs.flatMap(arabicMatchForms).map(singularizeToken)
  return [...new Set(forms)].filter((form) => form.length >= 2 && !STOPWORDS.has(form))
}

const GROUPS = SKILL_CONCEPT_GROUPS.map((terms) => new Set(terms.flatMap(matchTokens)))
const MAX_OVERLAPS = 6

export interface Overlap {
  text: string
  /** One of its sides is a verb that fits any task. */
  isGeneric: boolean
}

/** The fields that task and skill share, each by a word of either side. */
export function conceptOverlaps(task: readonly string[], skill: readonly string[]): Overlap[] {
  const overlaps: Overlap[] = []
  for (const group of GROUPS) {
    const [ours, theirs] = [task, skill].map((tokens) => {
      const members = tokens.filter((token) => group.has(token))
      return members.find((token) => !isGenericVerb(token)) ?? members[0]
    })
    if (!ours || !theirs) continue
    const text = ours === theirs ? ours : `${ours}~${theirs}`
    overlaps.push({ text, isGeneric: isGenericVerb(ours) || isGenericVerb(theirs) })
    if (overlaps.length === MAX_OVERLAPS) break
  }
  return overlaps
}
