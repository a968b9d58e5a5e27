/*
 * Turns one context report into a multi-line text in a single language. The flags of the report
 * first become "≈" marks, then the numbers are rounded and joined to those marks, and last the
 * lines are put together, each picked by language. The closing line names where the figures come
 * from.
 */
import { pickLang } from '../i18n/translator.ts'
import { remainingTokens, type UsageSource } from './usage.ts'

export interface ContextReport {
  model: string
  /**
   * Tokens in the context now. The cache and generated counts below are parts of it.
   */
  fill: number
  /** 0 when nobody knows. */
  window: number
  windowEstimated: boolean
  /** The fill holds text that no reported usage covers yet. */
  approximate: boolean
  cacheRead: number
  cacheWrite: number
  generated: number
  sessionTokens: number
  sessionCostUsd: number
  sessionEstimated: boolean
  source?: UsageSource
}

/** The state of the context window as a text to copy. */
export function contextTooltipText(report: ContextReport, language: string): string {
  const { fill, window, approximate, windowEstimated, sessionEstimated } = report
  const say = (en: string, ar: string) => pickLang(language, { en, ar })
  const mark = (applies: boolean) => (applies ? '≈' : '')
  const guessed = mark(approximate)
  // A window of 0 or NaN counts as guessed too. The size then reads "unknown" without a mark, but
  // the remaining figure carries one and the note on estimates appears.
  const windowGuessed = mark(windowEstimated || !(window > 0))
  const sessionGuessed = mark(sessionEstimated || approximate)
  const anyGuess = guessed || windowGuessed || sessionGuessed
  // A source in the report wins over the flags. Without one, a fill of 500 and no flag gives
  // "provider", and a fill of 0 gives "none".
  const source =
    report.source ??
    (approximate || windowEstimated || sessionEstimated ? 'estimated' : fill > 0 ? 'provider' : 'none')

  const [used, read, write, generated] = [fill, report.cacheRead, report.cacheWrite, report.generated].map(
    Math.round,
  )
  // What is left of the fill: 1000 with 600 read, 100 written and 50 generated leaves 250. Parts
  // that add up to more than the fill give 0, not a negative count.
  const fresh = Math.max(0, Math.round(fill - report.cacheRead - report.cacheWrite - report.generated))
  const size = window > 0 ? windowGuessed + Math.round(window) : say('unknown', 'غير معروف')
  const left = (guessed || windowGuessed) + Math.round(remainingTokens(fill, window))
  const total = sessionGuessed + Math.round(report.sessionTokens)
  const cost = `${sessionGuessed}$${report.sessionCostUsd.toFixed(4)}`

  return [
    say(
      `VAVEDI context — ${report.model || 'unknown model'}`,
      `سياق zurar — ${report.model || 'نموذج غير معروف'}`,
    ),
    say(`Context: ${guessed}${used} / ${size} tokens`, `السياق: ${guessed}${used} / ${size} رمزاً`),
    say(`Remaining: ${left} tokens`, `المتبقي: ${left} رمزاً`),
    say(
      `Cache read ${guessed}${read} · cache write ${guessed}${write} · fresh input ${guessed}${fresh} · generated ${guessed}${generated}`,
      `قراءة الكاش ${guessed}${read} · كتابة الكاش ${guessed}${write} · إدخال جديد ${guessed}${fresh} · مُولَّد ${guessed}${generated}`,
    ),
    say(`Session total ${total} tokens · ${cost}`, `إجمالي الجلسة ${total} رمزاً · ${cost}`),
    ...(anyGuess || source === 'none'
      ? [
          say(
            '≈ figures are estimates until the provider reports exact usage',
            'الأرقام المسبوقة بـ ≈ تقديرية حتى يبلغ المزوّد عن استخدام دقيق',
          ),
        ]
      : []),
    pickLang(language, SOURCES[source]),
  ].join('\n')
}

/**
 * Indexed by the chosen source, so each value that `source` can take needs an entry.
 */
const SOURCES = {
  provider: { en: 'Source: provider reported usage', ar: 'المصدر: استخدام أبلغ عنه المزوّد' },
  estimated: {
    en: 'Source: estimate (no provider usage reported)',
    ar: 'المصدر: تقديري (لم يبلغ المزوّد عن استخدام)',
  },
  none: { en: 'Source: no usage reported yet', ar: 'المصدر: لم يُبلَّغ عن استخدام بعد' },
}
