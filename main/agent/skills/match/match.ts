/*
 * Scores each skill against the words of a task and returns the strongest few with the reasons for
 * them. Task and workspace become tokens once; then each skill that the gate lets through is
 * compared by its own tokens, which are cached per record. Words in name, slug and description
 * count directly, shared concept fields count as related, and file types only strengthen a match
 * that already has other support.
 */
import { setImmediate } from 'node:timers/promises'
import type { SkillEntry } from '../../../../shared/learned/skills.ts'
import { readSkillGate, skillGateStatus } from '../gate.ts'
import { listSkills } from '../scopes.ts'
import { collectWorkspaceFileTypeTokens, fileTypeTokens, isExtensionToken } from './fileTypes.ts'
import { conceptOverlaps, isGenericVerb, matchTokens } from './words.ts'

const MATCH_NAME_WEIGHT = 3
const MATCH_SLUG_WEIGHT = 2.5
const MATCH_DESC_WEIGHT = 2
const MATCH_GENERIC_VERB_WEIGHT = 1.5
const MATCH_CONCEPT_WEIGHT = 3
const MATCH_CONCEPT_CAP = 2
const MATCH_FILETYPE_WEIGHT = 1
const MATCH_FILETYPE_CAP = 3
/**
 * One name word or one shared field is enough. A lone description word (2) is not, but with one
 * file type hit it reaches 3.
 */
const MATCH_MIN_SCORE = 3
const MATCH_MAX_SKILLS = 3
const HIGH_SCORE = 6

export interface SkillMatchOptions {
  /** Names of files that stand for those of the workspace. */
  fileTypes?: string[]
  includeQuarantined?: boolean
  minScore?: number
  max?: number
}

export interface SkillMatch extends SkillEntry {
  score: number
  confidence: 'high' | 'medium'
  reason: string
  /**
   * What the score was built from; the reason text is made from these lists alone.
   */
  signals: {
    taskKeywords: string[]
    nameMatches: string[]
    slugMatches: string[]
    descriptionMatches: string[]
    /**
     * One text for each shared field, as "task~skill" when the two words differ. Generic pairs are
     * listed here though they add no score.
     */
    conceptMatches: string[]
    fileTypes: string[]
    fileTypeMatches: string[]
    /**
     * Name and slug hits plus description hits that are not generic verbs; shared fields are not
     * in it.
     */
    directHits: number
  }
}

/** The few skills that fit a task, the best first. None rather than a guess. */
export const matchSkillsForTask = (
  workspace: string,
  task: string,
  options: SkillMatchOptions = {},
): Promise<SkillMatch[]> => matchSkills(() => listSkills(workspace), workspace, task, options)

/** The same for whoever has the list already. */
export async function matchSkills(
  list: () => SkillEntry[] | Promise<SkillEntry[]>,
  workspace: string,
  task: string,
  options: SkillMatchOptions = {},
): Promise<SkillMatch[]> {
  const keywords = matchTokens(task)
  // An empty list counts as not given, and the workspace is scanned instead.
  const fileTypes = options.fileTypes?.length
    ? fileTypeTokens(options.fileTypes)
    : await collectWorkspaceFileTypeTokens(workspace.trim())
  if (keywords.length === 0 && fileTypes.length === 0) return []

  // Read once, so that the whole list is judged by the same state even though the loop pauses.
  const gate = readSkillGate()
  const matches: SkillMatch[] = []
  let since = performance.now()
  for (const skill of await list()) {
    const status = skillGateStatus(skill.slug, skill.scope === 'builtin', gate)
    if (status === 'quarantined' && !options.includeQuarantined) continue
    const match = matchOf(skill, keywords, fileTypes)
    if (match && match.score >= (options.minScore ?? MATCH_MIN_SCORE)) matches.push(match)
    // Cutting up a full library for the first time takes longer than a window may stand still.
    if (performance.now() - since < 10) continue
    // Lets waiting events run after about 10 ms of work, then the clock starts anew.
    await setImmediate()
    since = performance.now()
  }
  // Fractions are rounded down before the clamp: 2.9 gives 2, 0 gives 1 and 25 gives 10.
  const max = Math.min(10, Math.max(1, Math.floor(options.max ?? MATCH_MAX_SKILLS)))
  return matches.sort(byStrength).slice(0, max)
}

/**
 * Ties in score go to more direct hits, then more name hits, then the slug. The fixed locale keeps
 * that order the same on every machine.
 */
const byStrength = (a: SkillMatch, b: SkillMatch): number =>
  b.score - a.score ||
  b.signals.directHits - a.signals.directHits ||
  b.signals.nameMatches.length - a.signals.nameMatches.length ||
  a.slug.localeCompare(b.slug, 'en')

/** Null when nothing but verbs and file types speaks for the skill: those fit any task. */
function matchOf(skill: SkillEntry, task: string[], fileTypes: string[]): SkillMatch | null {
  const words = wordsOf(skill)
  const nameMatches = task.filter((token) => words.name.has(token))
  // A task word counts once, at its weightiest place: name before slug before description.
  const slugMatches = task.filter((token) => words.slug.has(token) && !words.name.has(token))
  const descriptionMatches = task.filter(
    (token) => words.description.has(token) && !words.name.has(token) && !words.slug.has(token),
  )
  const overlaps = conceptOverlaps(task, [...words.all])
  const fileTypeMatches = fileTypes.filter((token) => words.all.has(token))

  // Only description hits are split this way. A generic verb in the name keeps the full name
  // weight and counts as a direct hit.
  const generic = descriptionMatches.filter(isGenericVerb).length
  const domain = descriptionMatches.length - generic
  const concepts = overlaps.filter(({ isGeneric }) => !isGeneric).length
  const directHits = nameMatches.length + slugMatches.length + domain
  // Checked before scoring, so even a minimum score of 0 can't let such a skill in.
  if (directHits + concepts === 0) return null

  const score =
    MATCH_NAME_WEIGHT * nameMatches.length +
    MATCH_SLUG_WEIGHT * slugMatches.length +
    MATCH_DESC_WEIGHT * domain +
    MATCH_GENERIC_VERB_WEIGHT * generic +
    MATCH_CONCEPT_WEIGHT * Math.min(concepts, MATCH_CONCEPT_CAP) +
    MATCH_FILETYPE_WEIGHT * Math.min(fileTypeMatches.length, MATCH_FILETYPE_CAP)
  const signals = {
    taskKeywords: task,
    nameMatches,
    slugMatches,
    descriptionMatches,
    conceptMatches: overlaps.map(({ text }) => text),
    fileTypes: fileTypes.filter(isExtensionToken),
    fileTypeMatches,
    directHits,
  }
  // Two shared fields alone score 6 but stay medium. A third adds no score because of the cap, yet
  // makes the match high.
  const isHigh = score >= HIGH_SCORE && (directHits > 0 || concepts >= 3)
  return { ...skill, score, confidence: isHigh ? 'high' : 'medium', reason: reasonOf(signals), signals }
}

interface SkillWords {
  name: ReadonlySet<string>
  slug: ReadonlySet<string>
  description: ReadonlySet<string>
  all: ReadonlySet<string>
}

/** An unchanged skill is listed as the same record, and keeps its words. */
const known = new WeakMap<SkillEntry, SkillWords>()

function wordsOf(skill: SkillEntry): SkillWords {
  const old = known.get(skill)
  if (old) return old
  const [name, slug, description] = [skill.name, skill.slug.replace(/[-_]+/g, ' '), skill.description].map(
    (text) => new Set(matchTokens(text)),
  ) as [Set<string>, Set<string>, Set<string>]
  const words = { name, slug, description, all: new Set([...name, ...slug, ...description]) }
  known.set(skill, words)
  return words
}

function reasonOf(signals: SkillMatch['signals']): string {
  const { nameMatches, slugMatches, descriptionMatches, conceptMatches, fileTypes, fileTypeMatches } = signals
  const some = (texts: readonly string[], max = 4) => `[${texts.slice(0, max).join(', ')}]`
  // A word can't repeat across the three lists, and the order is name, slug, description. At most
  // six are shown, four in the other lists.
  const terms = [...new Set([...nameMatches, ...slugMatches, ...descriptionMatches])]
  const where = Object.entries({ name: nameMatches, slug: slugMatches, description: descriptionMatches })
    .filter(([, hits]) => hits.length > 0)
    .map(([kind]) => kind)
  const reasons = [
    terms.length > 0 && `task terms ${some(terms, 6)} overlap skill ${where.join('/')}`,
    conceptMatches.length > 0 && `related concepts ${some(conceptMatches)}`,
    fileTypes.length > 0 &&
      (fileTypeMatches.length > 0
        ? `workspace files ${some(fileTypes)} reinforce ${some(fileTypeMatches)}`
        : `workspace contains ${some(fileTypes)}`),
  ]
  return reasons.filter(Boolean).join('; ') || 'selected by the task-match heuristic'
}
