/*
 * Reports token use, estimated cost and the spend cap from the store and the settings. It calls no
 * model and changes no counter: it builds one line per figure and shows them as a single text
 * under the title.
 */
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import { usageTotalTokens } from '../../lib/usage.ts'
import type { AppStore } from '../../store/appStore.ts'
import { inserted, showAside, wordsOf } from '../answer.ts'

/** What the conversation has used, and what it may. */
export function run(store: AppStore): void {
  const { sessionUsage, lastTurnUsage, settings, verificationBudgetLabel } = store
  const t = wordsOf(store)
  // A missing cap becomes 0, and 0 is told as no cap. A cap of 2.5 appears as `$2.50`, while the
  // cost keeps four decimals, since a short conversation may cost less than a cent.
  const cap = readField(fields.taskBudgetUsd, settings) ?? 0
  const lastTurn = usageTotalTokens(lastTurnUsage).toLocaleString()
  const lines = [
    t('slash.budget.tokens', null, {
      i: sessionUsage.inputTokens.toLocaleString(),
      o: sessionUsage.outputTokens.toLocaleString(),
    }),
    t('slash.budget.cost', null, { c: inserted(store, `$${sessionUsage.costUsd.toFixed(4)}`) }),
    t('slash.budget.lastTurn', null, { t: lastTurn + (lastTurnUsage?.estimated ? ' ≈' : '') }),
    t('slash.budget.taskCap', null, {
      v: cap > 0 ? inserted(store, `$${cap.toFixed(2)}`) : t('slash.budget.noCap'),
    }),
    ...(verificationBudgetLabel
      ? [t('slash.budget.verification', null, { v: verificationBudgetLabel })]
      : []),
  ]
  const title = t('slash.budget.title')
  showAside(store, { title, kind: 'budget', text: [title, ...lines.map((line) => `• ${line}`)].join('\n') })
}
