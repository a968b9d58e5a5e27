import { isRecord } from '../../shared/base/isRecord.ts'
import type { FailureCode } from '../../shared/run/failures.ts'
import { translatorFor } from '../i18n/translator.ts'
import { failureTexts, isFailureCode } from './failures.ts'

/**
 * An error in the user's language. What the engine names by a code has its own text. Other errors arrive as whatever
 * the main half or an old session has written: known ones are told by their words, and one in the other script gives
 * way to a general text with its code.
 */
export function formatRunError(error: unknown, isArabic: boolean, code?: string): string {
  const t = translatorFor(isArabic)
  const text = errorTextOf(error)
  const hasArabic = /\p{Script=Arabic}/u.test(text)
  if (isFailureCode(code)) {
    if (TELLS_MORE.has(code) && text && hasArabic === isArabic) return text
    const { reason, next } = failureTexts(code)
    return next ? `${t(reason)} ${t(next)}` : t(reason)
  }
  const key = errorKeyFor(text, code)
  if (key) return t(key)
  const isForeign = isArabic ? hasLatinRun(text) : hasArabic
  if (!isForeign) return text
  const found = extractErrorCode(text)
  return t('err.display.title.generic') + (found && ` (${found})`)
}

/** Here the engine's sentence names the model, or holds the provider's own reason. */
const TELLS_MORE: ReadonlySet<FailureCode> = new Set(['not_found', 'bad_request', 'unknown', 'tool_failed'])

/** The first that fits decides. */
const KEY_OF_TEXT: [RegExp, string][] = [
  [/invalid run parameters|missing messages/i, 'err.run.badParams'],
  [/insufficient credits|no_credits|\b402\b|credit balance|out of credits/i, 'err.setup.noCredits'],
  [/rate.?limit|\b429\b|too many requests/i, 'err.run.rateLimited'],
  [/(?:no|missing|invalid) api key|no key configured|unauthorized|\b40[13]\b/i, 'err.setup.noApiKey'],
  [/no model|model.*(?:missing|not selected|not configured)/is, 'err.setup.noModel'],
  [/no workspace|workspace.*(?:not open|missing)/is, 'err.setup.noWorkspace'],
  [
    /offline|unavailable|unreachable|econn|enotfound|network|fetch failed|time ?out|timed ?out|\b5\d\d\b/i,
    'err.run.providerUnavailable',
  ],
]

/** The dictionary's key for an error that is known by its words alone. `key`: the one that was found before. */
export function errorKeyFor(text: string, key = ''): string | undefined {
  return key.startsWith('err.') ? key : KEY_OF_TEXT.find(([pattern]) => pattern.test(text))?.[1]
}

const NEVER_A_CODE = 'JSON JSONL HTTP HTTPS URL API AI OK EN AR UTF GET POST MCP LSP PDF CLI IDE'.split(' ')
const NOT_A_CODE = new Set(NEVER_A_CODE)
const NOT_ON_A_CARD = new Set([...NEVER_A_CODE, 'CSS', 'HTML', 'SDK', 'HTTP2', 'DNS'])

/** What in an error text looks most like a code: a status, the name of a system error, a quoted name. */
export function extractErrorCode(text: unknown): string {
  if (typeof text !== 'string') return ''
  const named = () =>
    text.match(/["']([\w.:/-]{3,40})["']/) ??
    text.match(/(?:error|reason|code|failed)\s*[:#=]\s*([\w.:/-]{3,40})/i)
  return plainCode(text, NOT_A_CODE) || (named()?.[1] ?? '')
}

/** The code that an error card shows beside its title: only what is written like one. */
export const errorCodeChip = (text: string): string => plainCode(text, NOT_ON_A_CARD)

function plainCode(text: string, ordinary: ReadonlySet<string>): string {
  const sure =
    text.match(/\b[45]\d\d\b/) ?? text.match(/\b(?:E[A-Z0-9]{2,}|PLM_[A-Z0-9_]+|NO_[A-Z_]+|BAD_SHAPE)\b/)
  if (sure) return sure[0]
  const capitals = text.match(/\b[A-Z][A-Z0-9_.-]{2,24}\b/)?.[0] ?? ''
  return ordinary.has(capitals) ? '' : capitals
}

export function errorTextOf(error: unknown): string {
  if (typeof error === 'string') return error
  if (error instanceof Error) return error.message
  return isRecord(error) && typeof error.message === 'string' ? error.message : ''
}

/** Words that stand as they are in an Arabic text too. */
const AT_HOME_IN_ARABIC = new Set(
  (
    'api url http https www json jsonl npm git ide ai mcp llm openrouter anthropic openai deepseek ollama gemini ' +
    'claude settings providers dna vavedi plm gpt glm qwen moonshot mistral html css sql cli pdf provider error ' +
    'code key model credits balance run'
  ).split(' '),
)

/** Whether three ordinary English words stand in a row. */
export function hasLatinRun(text: string): boolean {
  const words = text.replace(/https?:\/\/\S+|[\w.+-]+@[\w.-]+/gi, ' ').split(/[^\p{L}\p{N}]+/u)
  let run = 0
  for (const word of words) {
    const ordinary =
      /^[a-z][a-z0-9]*$/i.test(word) &&
      !/^[A-Z0-9]+$/.test(word) &&
      !AT_HOME_IN_ARABIC.has(word.toLowerCase())
    run = ordinary ? run + 1 : 0
    if (run === 3) return true
  }
  return false
}

const BAD_NEWS =
  /fail|error|denied|too large|couldn'?t|cannot|not started|unavailable|insufficient|no api key|no model|nothing to send|rate.?limit|invalid request|فشل|تعذّر|تعذر|خطأ|لم يبدأ|لا يوجد|غير متاح|رصيد غير كاف|لا شيء للإرسال|(?:لا|أضف|اختر) (?:مفتاح|نموذج)|يحدّد الطلبات|طلب غير صالح/i

/** A notice is a bare line; its words tell whether it bears bad news. */
export const classifyNoticeTone = (text: string): 'error' | 'info' => (BAD_NEWS.test(text) ? 'error' : 'info')

/** A value from outside as a text that fits on a card. */
export function clipDetail(value: unknown, fallback = ''): string {
  if (typeof value === 'string') return value.slice(0, 800)
  return Number.isFinite(value) ? String(value) : fallback
}
