/*
 * Turns billing figures into the lines that BillTable prints, one builder for replies and one for
 * models. Both keep to the same habits: ≈ before estimates, a word instead of a cost that isn't
 * known, and a longer account in the title, whose origin part comes from originLines. They are
 * plain functions that get their translations as an argument, so they can be called inside a map.
 */
import type { Bilingual } from '../../../../shared/run/vocabulary.ts'
import type { Translate } from '../../../i18n/translator.ts'
import { formatUsd } from '../../../lib/format/money.ts'
import { formatTimeOfDay } from '../../../lib/format/timeOfDay.ts'
import { formatTokens } from '../../../lib/format/tokens.ts'
import { leafName } from '../../../lib/paths.ts'
import { usageTotalTokens } from '../../../lib/usage.ts'
import type { BillLine } from './BillTable.tsx'
import { type BillingRow, estimateMark, type ModelBill } from './billing.ts'
import { groupedNumber } from './days.ts'
import { priceSource } from './price.ts'
import { UNKNOWN } from './texts.ts'

/**
 * What a component has to collect from its hooks before it can build lines.
 */
interface Words {
  t: Translate
  text: (text: Bilingual) => string
  language: string
}

/** A reply as a line of the table. */
export function messageLine(row: BillingRow, { t, text, language }: Words): BillLine {
  const { model, tokens, cached, source, attempts } = row
  // Marks the tokens only; the cost has a mark of its own, as it can be a guess while the tokens
  // are exact. Where the source is 'none', a recorded cost above zero is still shown, and just the
  // tokens become a dash.
  const mark = source === 'none' ? '— ' : estimateMark(source === 'estimated')
  const cost =
    source === 'none' && row.costUsd <= 0
      ? text(UNKNOWN)
      : estimateMark(row.costEstimated) + formatUsd(row.costUsd)
  // A single attempt would only repeat the row, so attempts are counted and listed from two
  // upwards.
  const manyAttempts = attempts.length > 1
  return {
    key: row.id,
    name: `${mark}${leafName(model)}`.trim() || '—',
    details: [
      ...(cached > 0 ? [`${t('usage.cacheReadShort')} ${groupedNumber(cached)}`] : []),
      ...(manyAttempts ? [t('usage.attemptsN', null, { n: attempts.length })] : []),
      formatTimeOfDay(row.at, language),
    ],
    tokens: source === 'none' ? '—' : mark + groupedNumber(tokens),
    cost,
    title: [
      `${model || '—'} · ${mark}${groupedNumber(tokens)} tok · ${cost}`,
      ...originLines(row, t, text),
      ...(manyAttempts
        ? attempts.map(
            (attempt, at) =>
              `${t('usage.attemptN', null, { n: at + 1 })}: ${attempt.provider}/${attempt.model} — ${groupedNumber(usageTotalTokens(attempt))} tok · ${formatUsd(attempt.costUsd)}`,
          )
        : []),
    ].join('\n'),
  }
}

/** A model as a line of the table. */
export function modelLine(bill: ModelBill, { t, text }: Words): BillLine {
  const { key, model, runs, tokens, costUsd, priced } = bill
  const origin = text(priceSource(bill.price))
  // The cost is UNKNOWN only if there is neither a known price nor a recorded cost. A priced model
  // that cost nothing shows a formatted zero, and a recorded cost shows even without a price.
  return {
    key,
    name: estimateMark(bill.estimated) + (model || text(UNKNOWN)),
    details: [`${groupedNumber(runs)} ${t('usage.runs')}`, origin],
    tokens: formatTokens(tokens),
    cost: !priced && costUsd <= 0 ? text(UNKNOWN) : estimateMark(bill.costEstimated) + formatUsd(costUsd),
    title: [key, ...originLines(bill, t, text)].join('\n'),
  }
}

/** Where the price is from, and what the tokens would cost by it. */
function originLines(
  { price, catalogCostUsd, estimated }: BillingRow | ModelBill,
  t: Translate,
  text: Words['text'],
): string[] {
  // Names the matched row only if there is one, so the source line can stand alone.
  const found = price?.matchedId ? ` · ${price.matchedId}` : ''
  const lines = [`${t('usage.provSource')}: ${text(priceSource(price))}${found}`]
  // The cost by the price list is left out when the price is unknown or the result is zero, as
  // there would be nothing to compare with the recorded cost.
  if (price && !price.unknown && catalogCostUsd > 0)
    lines.push(`${t('usage.catalogCross')}: ${formatUsd(catalogCostUsd)}`)
  // Appends the estimate mark to the last line instead of adding another, so it follows the
  // catalog cost if that is present and the source otherwise. The source line is always there, so
  // at(-1) finds something.
  return estimated ? [...lines.slice(0, -1), `${lines.at(-1)} · ${t('usage.estMark')}`] : lines
}
