/*
 * Holds the fixed lookups of the DNA page: which profile lists there are, and the tone, stamp or
 * sign for each kind of entry. The Record types tie the keys to the shared models, so a kind added
 * there without an entry here fails to compile.
 */
import type { PlaybookRevision, PlaybookSection } from '../../../../shared/learned/playbook.ts'
import type { DnaFeedback, DnaPattern } from '../../../../shared/learned/userModel.ts'

/** The lists of the profile, in the order of the page. */
export const DNA_LIST_FIELDS = [
  { field: 'expertise', label: 'dna.expertise', placeholder: 'dna.addExpertisePh' },
  { field: 'languages', label: 'dna.languages', placeholder: 'dna.addLangsPh' },
  { field: 'likes', label: 'dna.likes', placeholder: 'dna.addLikesPh' },
  { field: 'dislikes', label: 'dna.dislikes', placeholder: 'dna.addDislikesPh' },
  { field: 'styleNotes', label: 'dna.styleNotes', placeholder: 'dna.addStylePh' },
] as const

/**
 * Derived from the table, so a list added above widens this type and with it the fields that
 * changeList accepts.
 */
export type ListField = (typeof DNA_LIST_FIELDS)[number]['field']

/**
 * The check by satisfies keeps the literal tone names, where a plain annotation would widen them
 * to string.
 */
export const PATTERN_TONES = {
  command: 'acc',
  workflow: 'clay',
  style: 'warn',
  correction: 'bad',
} as const satisfies Record<DnaPattern['kind'], string>

export const FEEDBACK_TONES = {
  praise: 'acc',
  correction: 'bad',
  preference: 'clay',
} as const satisfies Record<DnaFeedback['kind'], string>

export const SECTION_STAMPS: Record<PlaybookSection, string> = {
  worked: 'WORKED',
  failed: 'FAILED',
  preferences: 'PREF',
  recipes: 'RECIPE',
}

export const CHANGE_SIGNS = {
  added: { sign: '+', tone: 'ok' },
  reinforced: { sign: '↑', tone: 'acc' },
  removed: { sign: '−', tone: 'bad' },
} as const satisfies Record<PlaybookRevision['changes'][number]['action'], object>
