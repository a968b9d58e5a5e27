/*
 * Explains where the price of the selected model comes from: its source, how it was matched, the
 * matched row and the day it was fetched. The parent looks the price up and passes it in, and this
 * panel only tells its states apart. An undefined price leaves the source as a placeholder, null
 * or an unknown price brings a remark, and a failure takes that remark's place with a way to
 * retry.
 */
import { Box, Tag } from 'lucide-react'
import type { ModelPrice } from '../../../../shared/models/info.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { SectionTitle, Stamp } from '../../ui/marks.tsx'
import { LoadFailure } from '../kit/ItemList.tsx'
import { Fact } from './Fact.tsx'
import { priceSource } from './price.ts'
import { UNKNOWN } from './texts.ts'

const TEXTS = {
  match: { en: 'match', ar: 'المطابقة' },
  none: { en: 'none', ar: 'بلا' },
  row: { en: 'row', ar: 'الصف' },
  fetched: { en: 'fetched', ar: 'جُلب' },
  tokens: { en: 'tokens: provider-exact (≈ when estimated)', ar: 'الرموز: دقيقة من المزوّد (≈ عند التقدير)' },
}

interface PricePanelProps {
  /**
   * Empty when no model is chosen; the panel then shows the UNKNOWN text.
   */
  model: string
  /** Undefined until the answer is there. */
  price: ModelPrice | null | undefined
  /** Why there is no answer. */
  failure: string | undefined
  /**
   * Passed on to LoadFailure, so it is reachable here only while there is a failure.
   */
  onRefresh: () => void
}

/** Where the price of the chosen model comes from. */
export function PricePanel({ model, price, failure, onRefresh }: PricePanelProps) {
  const t = useT()
  const text = useText()
  // Compares with false on purpose: for a price that is undefined or null the expression yields
  // undefined, which must not count as known. The remark further down therefore checks for
  // undefined separately, so it doesn't appear while the answer is pending.
  const isKnown = price?.unknown === false
  // Without a price, or without a match in it, this falls back to 'none', which is the one value
  // shown translated. Other values appear as they are.
  const match = price?.match ?? 'none'
  return (
    <section className="panel">
      <SectionTitle title={t('usage.provenance')} />
      <dl className="usage-facts">
        <Fact icon={Box} label={t('usage.provModel')} value={model || text(UNKNOWN)} />
        <Fact
          icon={Tag}
          label={t('usage.provSource')}
          value={price === undefined ? undefined : text(priceSource(price))}
          tone={isKnown ? 'acc' : 'warn'}
        />
      </dl>
      <div className="usage-stamps">
        <Stamp title={t('usage.provMatch')}>
          {text(TEXTS.match)}: <bdi>{match === 'none' ? text(TEXTS.none) : match}</bdi>
        </Stamp>
        <Stamp title={t('usage.provId')}>
          {text(TEXTS.row)}: <bdi>{price?.matchedId ?? text(UNKNOWN)}</bdi>
        </Stamp>
        {price?.fetchedAt && (
          <Stamp title={price.sourceUrl ?? ''}>
            {text(TEXTS.fetched)}: <bdi>{price.fetchedAt.slice(0, 10)}</bdi>
          </Stamp>
        )}
        <Stamp title={t('usage.provTokens')}>{text(TEXTS.tokens)}</Stamp>
      </div>
      {failure ? (
        <LoadFailure error={failure} onRefresh={onRefresh} />
      ) : (
        price !== undefined &&
        !isKnown && (
          <p role="status" className="usage-remark">
            {t('usage.provUnknown')}
          </p>
        )
      )}
    </section>
  )
}
