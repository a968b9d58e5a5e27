import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import {
  type FailureKind,
  type FailureTexts,
  failureTexts,
  isFailureCode,
  textsOfKind,
} from '../../../lib/failures.ts'

/** A reply that failed. Old ones may be marked as errors although the model has answered: those stay replies. */
export const isErrorRow = (row: ChatMessage): boolean =>
  (row.isError === true || row.model === 'error') &&
  !row.streaming &&
  (isFailureCode(row.code) || !isBenignText(row.content))

/** What the card says. A row of an old session tells the kind of its failure by its words alone. */
export const errorTextsOf = ({ code, content }: ChatMessage): FailureTexts =>
  isFailureCode(code) ? failureTexts(code) : textsOfKind(classifyErrorText(content))

const GOOD_OPENING =
  /^(?:sure|here's|here is|here are|i|we|ok|okay|done|thanks|you can|the answer|as requested|to summarize|in summary|based on)\b/i
const ERROR_CODE = /\b(?:[45]\d\d|ENOTFOUND|ECONNRESET|ETIMEDOUT|NO_MODEL|NO_CREDITS|NO_API_KEY)\b/i
const GOOD_NEWS =
  /\b(?:it worked|worked again|task (?:is )?(?:completed?|done)|completed successfully|resolved it|resolved the issue|no error now|no error anymore|succeeded)\b/i

/** Whether a text reads like an answer and not like an error. */
export function isBenignText(text: string): boolean {
  const trimmed = text.trim()
  if (/^(?:[{[]|$)/.test(trimmed)) return false
  return GOOD_OPENING.test(trimmed) || (!ERROR_CODE.test(trimmed) && GOOD_NEWS.test(trimmed))
}

/** The first that fits decides. */
const CATEGORIES: [FailureKind, RegExp][] = [
  [
    'auth',
    /(?:no|missing|invalid) api key|unauthorized|\b40[13]\b|authentication failed|مفتاح.*(?:غير صالح|مفقود)|غير مصرح/i,
  ],
  [
    'quota',
    /insufficient credits|no_credits|credit balance|out of credits|\bquota (?:exhausted|reached)|\b402\b|رصيد|اعتماد/i,
  ],
  ['rateLimit', /rate.?limit|too many requests|\b429\b|يحدّ?د الطلبات|طلبات كثيرة/i],
  ['provider', /\b5\d\d\b|unavailable|unreachable|overloaded|service.{0,12}down|المزوّ?د غير متاح/i],
  ['network', /offline|econn|enotfound|network|fetch failed|timed? ?out|الشبكة|انقطع الاتصال|تعذّر الاتصال/i],
]

export function classifyErrorText(text: string): FailureKind {
  if (isBenignText(text)) return 'generic'
  return CATEGORIES.find(([, phrases]) => phrases.test(text))?.[0] ?? 'generic'
}

const ENGLISH =
  /\b(?:the|and|with|provider|request|please|error|could|not|try|again|check|settings|right|now)\b/i

/** What the error itself says, if it says it in words that the user reads. An address is nobody's language. */
export function errorDetailText(text: string, isArabic: boolean): string {
  const detail = plainDetail(text.trim()).replace(/\s+/g, ' ').slice(0, 420)
  const hasArabic = /\p{Script=Arabic}/u.test(detail)
  const isForeign = isArabic ? !hasArabic && ENGLISH.test(detail) : hasArabic
  return isForeign ? (detail.match(/\bhttps?:\/\/[^\s,"]+/g) ?? []).join(' ') : detail
}

const looksLikeJson = (text: string) => /^[{[]/.test(text)

function plainDetail(text: string): string {
  if (!looksLikeJson(text)) return text
  const { message, error, reason } = parseRecord(text) ?? {}
  const said = message ?? error ?? reason
  const detail = typeof said === 'string' ? said.trim() : ''
  return looksLikeJson(detail) ? '' : detail
}
