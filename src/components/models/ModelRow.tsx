/*
 * Draws one model as an option of the picker's list, with its name, marks, id and figures. A row
 * comes either from the known models, described by its card and the loaded info, or from the
 * router's live list, described by its own live data. Pointing and choosing are only reported
 * upwards; the list decides which row is active.
 */
import { Check } from 'lucide-react'
import { memo } from 'react'
import { modelKey } from '../../../shared/models/ids.ts'
import type { ModelInfoReply } from '../../../shared/models/info.ts'
import { PROVIDER_PRESETS } from '../../../shared/models/providers.ts'
import { useT } from '../../hooks/useT.ts'
import { formatContextWindow, formatPricePerMillion } from '../../lib/format/models.ts'
import { classes } from '../ui/classes.ts'
import { Stamp } from '../ui/marks.tsx'
import { MODEL_CARDS, RECOMMENDED_MODELS } from './cards.ts'
import type { PickerRow } from './pickerRows.ts'

interface ModelRowProps {
  row: PickerRow
  /** What the main half knows of it. */
  info: ModelInfoReply | undefined
  isSaved: boolean
  isActive: boolean
  /** Its provider can't be called yet. */
  lacksKey: boolean | undefined
  /**
   * Both callbacks take the row, so the list can hand the same function to all rows. A closure
   * made for each row would be new at each render and defeat the memo.
   */
  onPoint: (row: PickerRow) => void
  onChoose: (row: PickerRow) => void
}

/**
 * Serves as the DOM id, the React key, the target of aria-activedescendant and the element to
 * scroll to. The provider is part of it because two providers may offer the same model id.
 */
export const rowId = ({ provider, model }: PickerRow): string => `model:${provider}/${model}`

/** There may be hundreds of them: one is drawn anew only when it changes itself. */
export const ModelRow = memo(function ModelRow({
  row,
  info,
  isSaved,
  isActive,
  lacksKey,
  onPoint,
  onChoose,
}: ModelRowProps) {
  const t = useT()
  const { provider, model, name, live } = row
  const key = modelKey(model)
  const card = live ? undefined : MODEL_CARDS[key]
  const { isFree, price, window } = figuresOf(row, info)
  // The first that applies wins: a locked row whose card has a note shows the note, not the hint
  // to configure.
  const tip = live ? t('mp.liveTip') : (card?.note ?? (lacksKey ? t('mp.configure') : undefined))
  return (
    <button
      type="button"
      role="option"
      id={rowId(row)}
      aria-selected={isActive}
      tabIndex={-1}
      className={classes('model-row', lacksKey && 'is-locked')}
      title={tip}
      onMouseMove={() => onPoint(row)}
      onClick={() => onChoose(row)}
    >
      <span className="model-name">
        <bdi>{name}</bdi>
        {!live && RECOMMENDED_MODELS[provider] === key && (
          <Stamp tone="acc" title={t('mp.rec')}>
            {t('mp.recShort')}
          </Stamp>
        )}
      </span>
      <span className="model-marks">
        {card?.reasoning && <Mark text="mp.reason" tip="mp.reasonTip" />}
        {(live ?? card)?.vision && <Mark text="mp.vision" tip="mp.visionTip" />}
        {isFree && <Mark text="mp.free" tip={live ? 'mp.liveFreeTip' : 'mp.freeTip'} tone="ok" />}
      </span>
      <code dir="ltr">{model}</code>
      <span className="model-figures" dir="ltr">
        {price && <span title={t('mp.priceTip')}>{price}</span>}
        {window && <span title={t('mp.ctxTip')}>{window}</span>}
      </span>
      <span className="model-check">{isSaved && <Check size={15} aria-hidden />}</span>
    </button>
  )
})

/**
 * Both text and tip are keys of the dictionary, not finished words.
 */
function Mark({ text, tip, tone }: { text: string; tip: string; tone?: string }) {
  const t = useT()
  return (
    <span className="tag" data-tone={tone} title={t(tip)}>
      {t(text)}
    </span>
  )
}

/** What is only assumed is not shown. A model on the user's own machine costs nothing, whatever its name costs elsewhere. */
function figuresOf({ provider, model, live }: PickerRow, info: ModelInfoReply | undefined) {
  // A live window of 0 counts as not known and is left out.
  if (live) return { isFree: live.free, price: null, window: live.ctx > 0 && formatContextWindow(live.ctx) }
  // Null stands for a price that is unknown or does not apply, so it can't be mistaken for a price
  // of zero.
  const price = info && !info.price.unknown && !PROVIDER_PRESETS[provider].keyless ? info.price : null
  // The ending of the name is enough, even before any info has come.
  const isFree = model.endsWith(':free') || (price !== null && price.input === 0 && price.output === 0)
  // Input 3 and output 15 give "$3/$15/1M". When both are 0 the row gets the free mark in place of
  // a price.
  return {
    isFree,
    price:
      price && !isFree && `$${formatPricePerMillion(price.input)}/$${formatPricePerMillion(price.output)}/1M`,
    window: info && !info.ctxEstimated && info.contextWindow > 0 && formatContextWindow(info.contextWindow),
  }
}
