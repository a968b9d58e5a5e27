import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { UserDNA } from '../../../../shared/learned/userModel.ts'
import type { ListField } from './tables.ts'

/** What the main half has answered, if it is a model at all. */
export const asModel = (answer: unknown): UserDNA | null =>
  isRecord(answer) &&
  isRecord(answer.profile) &&
  isRecord(answer.stats) &&
  Array.isArray(answer.patterns) &&
  Array.isArray(answer.feedback)
    ? (answer as unknown as UserDNA)
    : null

export function isEmptyModel({ profile, patterns, feedback, stats }: UserDNA): boolean {
  const { name, role, ...lists } = profile
  const isBlank = !name && !role && Object.values(lists).every((items) => items.length === 0)
  return isBlank && patterns.length === 0 && feedback.length === 0 && stats.sessionsObserved === 0
}

const isSame = (text: string) => (other: string) => other.toLowerCase() === text.toLowerCase()

/** The list with one more text; null when it holds that already. */
export const withItem = (items: readonly string[], text: string): string[] | null =>
  items.some(isSame(text)) ? null : [...items, text]

export const withoutItem = (items: readonly string[], text: string): string[] =>
  items.filter((item) => !isSame(text)(item))

/**
 * Tells what the user's own model holds from what a folder has laid over it. That may not be removed here, nor be saved
 * as the user's. Before anybody knows, all is taken for the user's own.
 */
export const ownershipOf = (own: UserDNA | null | undefined) => ({
  named: (key: 'name' | 'role', text: string) => !own || own.profile[key] === text,
  item: (field: ListField, text: string) => !own || own.profile[field].some(isSame(text)),
  pattern: (id: string) => !own || own.patterns.some((pattern) => pattern.id === id),
  feedback: (ts: number) => !own || own.feedback.some((entry) => entry.ts === ts),
})
