/*
 * Sums up the open conversation in two panels: tokens and cost with a check against the single
 * replies, and what the provider's cache contributed. The session's usage record is the source of
 * the totals, and the billing rows serve to mark estimates and to test whether their sum agrees.
 * Figures of the cache come from cacheFigures in both panels, so they can't disagree. Nothing here
 * changes the usage or the settings.
 */
import { Check, Coins, Hash, Percent, PiggyBank, TriangleAlert, Zap } from 'lucide-react'
import type { UsageRecord } from '../../../../shared/run/usage.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { formatUsd } from '../../../lib/format/money.ts'
import { usageTotalTokens } from '../../../lib/usage.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { SectionTitle, Stamp } from '../../ui/marks.tsx'
import { type BillingRow, cacheFigures, estimateMark, sumOfTokens } from './billing.ts'
import { groupedNumber } from './days.ts'
import { Fact } from './Fact.tsx'
import { UNKNOWN } from './texts.ts'

/** What the open conversation has cost, and whether its rows add up to that. */
export function SessionPanel({ usage, rows }: { usage: UsageRecord; rows: readonly BillingRow[] }) {
  const t = useT()
  const text = useText()
  // Zero means that nothing is recorded yet. The facts then read UNKNOWN and the stamps a dash,
  // rather than a zero that looks measured.
  const total = usageTotalTokens(usage)
  const { read } = cacheFigures(usage)
  // One estimated reply is enough to mark the whole total, since a sum is no more exact than its
  // parts.
  const estimated = usage.estimated === true || rows.some((row) => row.estimated)
  // Wider than the flag above: a cost is also a guess where the tokens are exact but the price was
  // assumed.
  const costEstimated = estimated || rows.some((row) => row.costEstimated)
  const count = (tokens: number) => <bdi>{total ? groupedNumber(tokens) : '—'}</bdi>
  const known = (value: string, isEstimate: boolean) =>
    total ? estimateMark(isEstimate) + value : text(UNKNOWN)
  return (
    <section className="panel">
      <SectionTitle title={t('usage.session')} />
      <dl className="usage-facts">
        <Fact icon={Hash} label={t('usage.tokens')} value={known(groupedNumber(total), estimated)} />
        <Fact icon={Coins} label={t('usage.cost')} value={known(formatUsd(usage.costUsd), costEstimated)} />
      </dl>
      <div className="usage-stamps">
        <Stamp title={t('usage.tokensIn')} dir="ltr">
          IN {count(usage.inputTokens)}
        </Stamp>
        <Stamp title={t('usage.tokensOut')} dir="ltr">
          OUT {count(usage.outputTokens)}
        </Stamp>
        {read > 0 && (
          <Stamp title={t('usage.cacheRead')} dir="ltr">
            CACHE {count(read)}
          </Stamp>
        )}
      </div>
      {rows.length > 0 && <Reconciliation rows={rows} total={total} />}
    </section>
  )
}

/**
 * Compares the replies with the session's total and reports the result; it corrects neither.
 */
function Reconciliation({ rows, total }: { rows: readonly BillingRow[]; total: number }) {
  const t = useT()
  const sum = sumOfTokens(rows)
  // Token counts must match exactly, without tolerance: rows of 1200 and 800 agree with 2000, but
  // not with 2001, and then both sums are named in the warning.
  const isEqual = sum === total
  const Icon = isEqual ? Check : TriangleAlert
  return (
    <p className="usage-remark usage-reconciled">
      <Icon size={13} className={isEqual ? 'is-ok' : 'is-warn'} aria-hidden />
      {t(isEqual ? 'usage.reconciled' : 'usage.rowsDiffer', null, {
        n: rows.length,
        a: groupedNumber(sum),
        b: groupedNumber(total),
      })}
    </p>
  )
}

/** What the provider's cache has spared. */
export function EconomyPanel({ usage }: { usage: UsageRecord }) {
  const t = useT()
  const text = useText()
  // Either setting may be absent. The comparisons with false below make a missing value count as
  // on.
  const { promptCaching, autoCompact } = useAppStore((s) => s.settings.agent)
  // With 1000 input tokens, 600 of them read from the cache and 100 written to it, 300 are fresh:
  // the hit rate is 600 / 900, or 67 percent, and saved is 540. Without any input, hitPercent is
  // undefined and shown as a dash, which differs from a real 0 percent.
  const { read, hitPercent, saved } = cacheFigures(usage)
  const state = (isOn: boolean) => text(isOn ? { en: 'on', ar: 'مفعّل' } : { en: 'off', ar: 'متوقف' })
  // The const assertion keeps each entry a tuple with literal keys, as t needs them, instead of
  // widening it to an array of strings and booleans.
  const switches = [
    ['usage.caching', 'usage.cachingHint', promptCaching !== false],
    ['usage.compact', 'usage.compactHint', autoCompact !== false],
  ] as const
  return (
    <section className="panel">
      <SectionTitle title={t('usage.economy')} />
      <dl className="usage-facts">
        <Fact
          icon={Percent}
          label={t('usage.cacheHit')}
          value={hitPercent === undefined ? '—' : `${hitPercent}%`}
          tone={hitPercent !== undefined && hitPercent >= 50 ? 'ok' : undefined}
        />
        <Fact icon={Zap} label={t('usage.cachedTokens')} value={groupedNumber(read)} />
        <Fact icon={PiggyBank} label={t('usage.savedTokens')} value={groupedNumber(saved)} tone="acc" />
      </dl>
      <div className="usage-stamps">
        {switches.map(([label, hint, isOn]) => (
          <Stamp key={label} title={t(hint)} tone={isOn ? 'acc' : 'default'}>
            {t(label)} {state(isOn)}
          </Stamp>
        ))}
      </div>
    </section>
  )
}
