/*
 * Puts the library's failures into words. One function explains a list that could not be read; the
 * other turns a refused change into an exception, so that callers handle refusals and failed calls
 * in one `catch`.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { pickLang } from '../../../i18n/translator.ts'
import { errorTextOf } from '../../../lib/errors.ts'

/** The first that fits the message decides. */
const REASONS = [
  {
    words: /bridge|varova|plm:library|UNTRUSTED_SENDER/i,
    text: {
      en: 'Could not read the library — the app bridge is not ready. Retry.',
      ar: 'تعذّرت قراءة المكتبة — جسر التطبيق غير جاهز. أعد المحاولة.',
    },
  },
  {
    words: /invalid library response|listLibraryItems/i,
    text: {
      en: 'Could not read the library — unexpected reply from the background. Retry.',
      ar: 'تعذّرت قراءة المكتبة — ردّ غير متوقّع من الخلفية. أعد المحاولة.',
    },
  },
  {
    words: /(?:)/,
    text: {
      en: 'Could not read the library. Check the app bridge, then retry.',
      ar: 'تعذّرت قراءة المكتبة. تحقّق من جسر التطبيق ثم أعد المحاولة.',
    },
  },
]

/** Why the list is not there, with the error's own words behind it. */
export function libraryLoadError(error: unknown, language: string): string {
  // A record without a text of its own gives an empty message, not `[object Object]`, and so do
  // null and undefined.
  const message = errorTextOf(error) || (isRecord(error) ? '' : String(error ?? ''))
  // The last pattern fits even an empty message, so it has to stay last.
  const reason = REASONS.find(({ words }) => words.test(message))
  return [reason && pickLang(language, reason.text), message && `(${message})`].filter(Boolean).join(' ')
}

/** Fails when the main half has refused a change. */
export function expectAccepted(reply: unknown): void {
  // Only `ok: false` is a refusal; a reply of any other shape passes.
  if (!isRecord(reply) || reply.ok !== false) return
  const { error } = reply
  throw new Error(typeof error === 'string' && error.trim() ? error : 'The library refused the change.')
}
