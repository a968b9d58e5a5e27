/*
 * Draws two panels of the usage page as tables, one for recent replies and one for models. Each
 * gets its figures ready-made, turns them into lines with messageLine or modelLine, and hands
 * those to BillTable; an empty list gets an EmptyState instead. Both take translations and
 * language from useWords, so the line builders need no hooks of their own.
 */
import { useT, useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { SectionTitle } from '../../ui/marks.tsx'
import { BillTable } from './BillTable.tsx'
import { type BillingRow, type ModelBill, sumOfTokens } from './billing.ts'
import { messageLine, modelLine } from './billLines.ts'
import { groupedNumber } from './days.ts'

/**
 * Rows come in the order of the conversation, so the last 24 are the newest. The slice is a copy,
 * which lets reverse() put the newest on top without disturbing the caller's array.
 */
const MESSAGES_SHOWN = 24
/**
 * Cuts from the front, so the bills must arrive with the most used first, as buildModelBreakdown
 * sorts them.
 */
const MODELS_SHOWN = 6

/** The newest replies of the conversation, and what each has cost. */
export function MessagesPanel({ rows }: { rows: readonly BillingRow[] }) {
  const words = useWords()
  const { t } = words
  // With 30 rows this is 6 and the remark says +6; at 24 or fewer it is zero or negative and the
  // remark stays away. The token sum beside it covers all rows, including those in the table.
  const older = rows.length - MESSAGES_SHOWN
  return (
    <section className="panel usage-replies">
      <SectionTitle title={t('usage.perMsg')} />
      {rows.length > 0 ? (
        <BillTable
          label={t('usage.perMsg')}
          lines={rows
            .slice(-MESSAGES_SHOWN)
            .reverse()
            .map((row) => messageLine(row, words))}
        />
      ) : (
        <EmptyState sub={<span role="status">{t('usage.perMsgEmpty')}</span>} />
      )}
      {older > 0 && (
        <p className="usage-remark">
          <bdi dir="ltr">+{older}</bdi> {t('usage.moreRows')} <bdi>{groupedNumber(sumOfTokens(rows))}</bdi>
        </p>
      )}
    </section>
  )
}

/** The models that the conversation has used most. */
export function ModelsPanel({ bills }: { bills: readonly ModelBill[] }) {
  const words = useWords()
  const { t } = words
  return (
    <section className="panel">
      <SectionTitle title={t('usage.byModel')} />
      {bills.length > 0 ? (
        <BillTable
          label={t('usage.byModel')}
          lines={bills.slice(0, MODELS_SHOWN).map((bill) => modelLine(bill, words))}
        />
      ) : (
        <EmptyState sub={<span role="status">{t('usage.modelsEmpty')}</span>} />
      )}
    </section>
  )
}

/**
 * Calls hooks, so it has to run unconditionally at the top of a component.
 */
const useWords = () => ({
  t: useT(),
  text: useText(),
  language: useAppStore((s) => s.settings.language),
})
