/*
 * Ranks tools against a free-text intent by comparing words and adding points. The inventory first
 * goes through read, which splits the descriptions and finds the sentences that point from one
 * tool to another; score then weighs name, description, hints, kind, such routing and earlier
 * calls for each tool. A sum may be fractional or negative, and only tools above zero reach the
 * top list. Coverage and unused tools come from the calls and the inventory, so an empty intent
 * still yields them.
 */
import type { ToolDef } from '../../../../shared/tools/types.ts'
import { clipText, splitDescriptionSentences, tokenizeWords, tokenOverlap } from './words.ts'

type Tool = Pick<ToolDef, 'name' | 'description' | 'kind' | 'profile'>

/** A sentence in the description of one tool that sends the model to another. */
export interface ToolConflict {
  from: string
  to: string
  sentence: string
}

type ReasonType =
  'name' | 'description' | 'usage-hint' | 'kind' | 'routed-away' | 'routed-here' | 'used-before'

export interface ToolRecommendation {
  name: string
  /** "core" and its like. */
  profile: string
  score: number
  reasons: { type: ReasonType; detail: string }[]
  hint: string
  callCount: number
}

export interface CompassReading {
  top: ToolRecommendation[]
  /** Some that were never called. */
  undiscovered: { name: string; hint: string }[]
  /**
   * Counts tools, not calls; percent is 0 for an empty inventory.
   */
  coverage: { inventory: number; called: number; unknownCalled: number; percent: number }
}

const SHOWN = 5
const SHOWN_UNUSED = 5
/** So many reasons may be words and hints. */
const WORD_REASONS = 4
/**
 * Groups the unused tools; within a group the name decides.
 */
const PROFILE_ORDER = ['core', 'workflow', 'advanced', 'desktop', 'web', 'mcp']

/** Which tools fit what the user wants to do, by what the model reads of them and by what was called before. */
export function rankToolsForIntent(
  intent: string,
  calledTools: readonly string[],
  inventory: readonly Tool[],
): CompassReading {
  // These arrays belong to a cache that later calls share, so they must not be sorted in place.
  // The chains below filter or map first and thus sort a copy.
  const { tools, conflicts } = read(inventory)
  const words = tokenizeWords(intent)
  const calls = new Map<string, number>()
  for (const name of calledTools) calls.set(name, (calls.get(name) ?? 0) + 1)
  // Ten calls of one tool count once here. Taking this from calls.size leaves the called names
  // outside the inventory, which holds as long as the inventory names no tool twice.
  const called = inventory.filter(({ name }) => calls.has(name)).length
  // Without words nothing is ranked; otherwise earlier calls alone would lift tools above zero and
  // fill the list.
  const ranked = words.length === 0 ? [] : tools.map((tool) => score(tool, words, conflicts, calls))
  return {
    top: ranked
      .filter((one) => one.score > 0)
      .map((one) => ({ ...one, score: Math.round(one.score * 100) / 100 }))
      .sort((a, b) => b.score - a.score || b.callCount - a.callCount || a.name.localeCompare(b.name))
      .slice(0, SHOWN),
    undiscovered: tools
      .filter(({ name }) => !calls.has(name))
      .sort((a, b) => placeOf(a) - placeOf(b) || a.name.localeCompare(b.name))
      .slice(0, SHOWN_UNUSED)
      .map(({ name, hint }) => ({ name, hint: clipText(hint, 180).text })),
    coverage: {
      inventory: inventory.length,
      called,
      unknownCalled: calls.size - called,
      percent: inventory.length > 0 ? Math.round((called / inventory.length) * 100) : 0,
    },
  }
}

const placeOf = ({ profile = 'core' }: Tool): number => PROFILE_ORDER.indexOf(profile)

interface ReadTool extends Tool {
  nameWords: string[]
  descriptionWords: string[]
  /** Sentences that say when to use it. */
  usage: string[]
  hint: string
}

/**
 * Underscores become spaces, so that the parts of a name such as read_file can be matched one by
 * one.
 */
const nameWordsOf = (name: string): string[] => tokenizeWords(name.replaceAll('_', ' '))

/** What never changes about the tools is worked out once, not with each letter of an intent. */
const known = new WeakMap<readonly Tool[], { tools: ReadTool[]; conflicts: ToolConflict[] }>()

/**
 * The cache goes by the identity of the array, not by its content: a new array is read afresh, and
 * one changed in place would keep its old reading. Its keys are weak, so an inventory that is no
 * longer in use can be freed.
 */
function read(inventory: readonly Tool[]) {
  const found = known.get(inventory) ?? {
    tools: inventory.map((tool) => {
      const sentences = splitDescriptionSentences(tool.description)
      return {
        ...tool,
        nameWords: nameWordsOf(tool.name),
        descriptionWords: tokenizeWords(tool.description),
        usage: sentences.filter((sentence) => /\buse\s+(when|to|for|it)\b/i.test(sentence)),
        hint: sentences.find((sentence) => /\buse\s+(when|to|for)\b/i.test(sentence)) ?? sentences[0] ?? '',
      }
    }),
    conflicts: findToolConflicts(inventory),
  }
  known.set(inventory, found)
  return found
}

/**
 * Adds up the points of one tool. With an intent of two words, one in the name and one only in the
 * description, and three earlier calls, that is 6 + 1 + 0.75 = 7.75 if nothing else applies.
 */
function score(
  tool: ReadTool,
  words: readonly string[],
  conflicts: readonly ToolConflict[],
  calls: ReadonlyMap<string, number>,
): ToolRecommendation {
  const reasons: ToolRecommendation['reasons'] = []
  let sum = 0
  // The points count even when the limit is reached; only the reason is then left out. Words and
  // hints come first and share a limit, while kind, routing and earlier use have none and are thus
  // always listed.
  const add = (points: number, type: ReasonType, detail: string, limit = Number.POSITIVE_INFINITY) => {
    sum += points
    if (reasons.length < limit) reasons.push({ type, detail })
  }
  for (const word of words) {
    // A word found in the name is not counted again for the description.
    if (tool.nameWords.includes(word)) add(6, 'name', word, WORD_REASONS)
    else if (tool.descriptionWords.includes(word)) add(1, 'description', word, WORD_REASONS)
  }
  // Only the first sentence that shares two words counts, so several fitting hints bring no more
  // than 3 points.
  const usage = tool.usage.find((sentence) => tokenOverlap(words, tokenizeWords(sentence)) >= 2)
  if (usage) add(3, 'usage-hint', clipText(usage, 220).text, WORD_REASONS)
  if (words.includes(tool.kind)) add(1.5, 'kind', tool.kind)
  const isMeant = (name: string) => tokenOverlap(words, nameWordsOf(name)) > 0
  // If the description of one tool points to another, an intent that touches the other's name
  // takes 4 points from the first, and an intent that touches the first one's name gives 4 to the
  // other. Each such sentence counts separately.
  for (const { from, to, sentence } of conflicts) {
    if (from === tool.name && isMeant(to)) add(-4, 'routed-away', sentence)
    if (to === tool.name && isMeant(from)) add(4, 'routed-here', sentence)
  }
  const callCount = calls.get(tool.name) ?? 0
  // Grows by a quarter for each call and stops at 2, which is reached with the eighth. Earlier use
  // alone can therefore put a tool in the ranking, but weighs less than one word in a name.
  if (callCount > 0) add(Math.min(2, 0.25 * callCount), 'used-before', String(callCount))
  return {
    name: tool.name,
    profile: tool.profile ?? tool.kind,
    score: sum,
    reasons,
    hint: clipText(tool.hint, 220).text,
    callCount,
  }
}

/**
 * Matches wordings such as “do not use”, “don't use”, “not for” and “instead”. It only picks the
 * sentence; a conflict arises when that sentence also names another tool.
 */
const ROUTING = /\bdo\s*n[o'’]?t\s+use\b|\bnot\s+(for|to)\b|\binstead\b/i

/** Where the descriptions send the model from one tool to another. */
export function findToolConflicts(inventory: readonly Tool[]): ToolConflict[] {
  return inventory.flatMap(({ name: from, description }) =>
    splitDescriptionSentences(description)
      .filter((sentence) => ROUTING.test(sentence))
      .flatMap((sentence) => {
        // Underscores and hyphens do not split words, so a tool name such as read_file stays whole
        // and is found only as a complete word, in any case of letters. A sentence that names two
        // other tools gives two conflicts.
        const words = new Set(sentence.toLowerCase().split(/[^\p{L}\p{N}_-]+/u))
        return inventory
          .filter(({ name }) => name !== from && words.has(name.toLowerCase()))
          .map(({ name: to }) => ({ from, to, sentence: clipText(sentence, 260).text }))
      }),
  )
}
