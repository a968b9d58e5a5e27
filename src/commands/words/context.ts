/*
 * Reports how full the context window is, by setting the tokens of the last turn against the
 * window's size. The size comes from the store or, failing that, from the bridge. Since that
 * lookup may take a while, the report is added only if the conversation is still the same.
 */
import { isCompactionEligible } from '../../../shared/models/contextWindow.ts'
import { contextPercent, nonNegativeNumber, usageTotalTokens } from '../../lib/usage.ts'
import type { AppStore } from '../../store/appStore.ts'
import { bridgeCall } from '../../store/bridge.ts'
import { inLanguage } from '../../store/tell.ts'
import { inserted, isStillHere } from '../answer.ts'

/** What the last turn has left of the model's context window. */
export async function run(store: AppStore): Promise<void> {
  const { lastTurnUsage: usage, now } = store
  const { size, isEstimated } = await windowOf(store)
  const used = usageTotalTokens(usage)
  const say = (en: string, ar: string) => inLanguage(now, { en, ar })
  const count = (tokens: number) => inserted(store, `${tokens.toLocaleString()} tok`)

  // Marks token counts that are themselves estimates; a guessed window size gets a separate mark
  // below.
  const guess = usage?.estimated ? ' (≈)' : ''
  const cached = count(nonNegativeNumber(usage?.cacheReadTokens))
  // Cache writes are mentioned only when there were some, whereas the cached share is shown even
  // at zero.
  const written = nonNegativeNumber(usage?.cacheCreationTokens)
  const writes = written > 0 ? ` + ${written.toLocaleString()} ${say('cache write', 'كتابة كاش')}` : ''
  // Can be undefined, but the line that prints it is used only when the size is above zero.
  const share = contextPercent(used, size)?.toFixed(1)
  const sizeGuess = isEstimated ? ` (≈ ${say('window estimated 200k', 'النافذة تقديرية 200 ألف')})` : ''

  const lines = [
    `${say('current context', 'حجم السياق الحالي')}: ${count(used)}${guess}`,
    `${say('of which cached', 'منها من الكاش')}: ${cached}${writes}`,
    size > 0
      ? `${say('used', 'الاستخدام')}: ${inserted(store, `${used.toLocaleString()} / ${size.toLocaleString()} tok · ${share}%`)}${sizeGuess}`
      : say('window size unknown for this model', 'حجم النافذة غير معروف لهذا النموذج'),
    isCompactionEligible(used, size)
      ? say('window nearly full — run /compact', 'النافذة شبه ممتلئة — نفّذ \u200e/compact')
      : say('auto-compact engages when needed', 'الضغط التلقائي مُفعّل عند الحاجة'),
  ]
  const title = say('Context window breakdown:', 'تفصيل نافذة السياق:')
  // `store` was taken before the wait, so the text goes in through `now()`, which reads the
  // present state.
  if (isStillHere(store)) now().appendAside([title, ...lines.map((line) => `• ${line}`)].join('\n'))
}

/** In tokens; 0 when nobody knows. */
async function windowOf({ ctxWindow, ctxWindowEstimated, settings }: AppStore) {
  // A known size spares the call to the bridge and brings its own mark for an estimate.
  if (ctxWindow > 0) return { size: ctxWindow, isEstimated: ctxWindowEstimated }
  const info = await bridgeCall('modelInfo', settings.model.model)
  // A missing answer leads to the "size unknown" line and does not count as an estimate.
  return { size: nonNegativeNumber(info?.contextWindow), isEstimated: info?.ctxEstimated === true }
}
