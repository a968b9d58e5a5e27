/*
 * Shows how full the context window is, how far that figure can be trusted, and what the session
 * has used and cost. The figures come from contextFigures, which the lens and its bar both read
 * from the store, while usage and session totals are read where they are shown. A window without a
 * known share drops the bar, the size and the remainder. From here the user can also copy a
 * report, compact the conversation or change the model.
 */
import { Check, Copy, FoldVertical, ScanEye } from 'lucide-react'
import type { ReactNode } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useModelPicker } from '../../../hooks/surfaces.ts'
import { useCopy } from '../../../hooks/useCopy.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { contextTooltipText } from '../../../lib/contextReport.ts'
import { formatUsd } from '../../../lib/format/money.ts'
import {
  isMillionTokenWindow,
  nonNegativeNumber,
  remainingTokens,
  usageBreakdown,
  usageTotalTokens,
} from '../../../lib/usage.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { type ContextFigures, contextFigures } from './figures.ts'

/**
 * These texts carry both languages themselves and are resolved by useText; the others go through t
 * and its keys.
 */
const SOURCE = { en: 'Source', ar: 'المصدر' }
/**
 * The keys are the values that figures.source can take, so a new source needs a text here.
 */
const SOURCES = {
  provider: { en: 'Exact — provider reported usage', ar: 'دقيق — المزوّد أبلغ عن الاستخدام' },
  estimated: { en: 'Estimated — no provider usage reported', ar: 'تقديري — لم يبلغ المزوّد عن استخدام' },
  none: { en: 'No usage reported yet', ar: 'لم يُبلَّغ عن استخدام بعد' },
}
/**
 * Takes the place of any note about the window while an answer streams in.
 */
const STREAMING = {
  en: 'Live estimate (script-aware) — replaced by exact usage on completion',
  ar: 'تقدير حيّ (حسب نوع الحروف) — يُستبدل بالاستخدام الدقيق عند الاكتمال',
}
const NO_WINDOW = {
  en: 'Window unknown — no catalog entry',
  ar: 'حجم النافذة غير معروف — لا يوجد سجل في الكتالوج',
}
const WINDOW = {
  en: 'Window: confirmed from model catalog',
  ar: 'حجم النافذة: مؤكَّد من كتالوج النموذج',
}

/** What fills the context window, and what the conversation has cost. */
export function ContextLens({ close }: { close(): void }) {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const count = useCount()
  // useShallow compares the figures one by one, so a new object with equal values does not draw
  // the lens again.
  const figures = useAppStore(useShallow(contextFigures))
  const { provider, model } = useAppStore((s) => s.settings.model)
  const chooseModel = useModelPicker()
  const { fill, window, percent, isWindowEstimated, isApproximate, source } = figures
  // The fill and the window are marked apart, because either may be an estimate while the other is
  // exact: "≈51,300 / 200,000".
  const used = about(isApproximate) + count(fill)
  const size = about(isWindowEstimated) + count(window)
  // One decimal, so 25.64 becomes "25.6%". Null means that no share can be given, and each part
  // below that needs one asks for it; 0 still yields a text and is shown.
  const share = percent === null ? null : `${about(isApproximate)}${digits(percent.toFixed(1))}%`

  // The lens closes before the picker opens, so the two do not stand open together.
  function change(): void {
    close()
    chooseModel?.()
  }

  return (
    <>
      <header className="pop-head">
        <ScanEye size={14} aria-hidden />
        <b>{t('chat.lens.title')}</b>
        {chooseModel && (
          <button type="button" className="lens-link" onClick={change}>
            {t('sb.ring.openPicker')}
          </button>
        )}
      </header>
      <p className="pop-source" dir="ltr" title={`${provider}/${model}`}>
        {model.split('/').at(-1)}
      </p>
      <p className="lens-figure" dir="ltr">
        <b>{used}</b>
        {share && <span> / {size}</span>}
        <small>{share ?? t('sb.ring.ctxUnknownShort')}</small>
      </p>
      {share && <Segments />}
      <dl className="lens-lines">
        <Line name={text(SOURCE)}>{text(SOURCES[source])}</Line>
        <Line name={t('sb.ring.ctx')}>{share ? `${used} / ${size} · ${share}` : used}</Line>
        {share && (
          <Line name={t('sb.ring.remaining')}>
            {about(isApproximate)}
            {count(remainingTokens(fill, window))}
          </Line>
        )}
        <SessionLines />
      </dl>
      <Note {...figures} />
      <Actions close={close} figures={figures} />
    </>
  )
}

/** Writes "51,300". */
function useCount(): (tokens: number) => string {
  // The grouping is always the English one; only the numerals are then adapted to the user's
  // settings.
  const digits = useNumerals()
  return (tokens) => digits(tokens.toLocaleString('en'))
}

/**
 * Yields an empty text for exact figures, so it can be put before any number without a condition.
 */
const about = (isEstimate: boolean): string => (isEstimate ? '≈' : '')

/**
 * A dl allows a div around each pair of dt and dd, which lets a line be styled as one.
 */
const Line = ({ name, children }: { name: string; children: ReactNode }) => (
  <div>
    <dt>{name}</dt>
    <dd dir="auto">{children}</dd>
  </div>
)

/** How much can be relied on the figures. */
function Note({ isStreaming, isWindowEstimated, window }: ContextFigures) {
  const t = useT()
  const text = useText()
  // The order matters: a stream outranks an estimated window, and that outranks a known one. What
  // is left is a window of 0, for which there is no size to vouch for. A million-token window
  // shows "1M" in place of the check mark.
  const [note, stamp] = isStreaming
    ? [text(STREAMING), '≈']
    : isWindowEstimated
      ? [t('sb.ring.ctxDefault'), '≈']
      : window > 0
        ? [text(WINDOW), isMillionTokenWindow(window) ? '1M' : '✓']
        : [text(NO_WINDOW), '?']
  return (
    <p className="lens-note">
      <Stamp dir="ltr">{stamp}</Stamp>
      {note}
    </p>
  )
}

/** The parts of the fill, as wide as their share of the window. */
function Segments() {
  const t = useT()
  const count = useCount()
  // Read again from the store rather than passed in. The lens draws this only when there is a
  // share, so the widths below have a window to be divided by.
  const { fill, window } = useAppStore(useShallow(contextFigures))
  const usage = useAppStore((s) => s.lastTurnUsage)
  const parts = usageBreakdown(usage, fill)
  // A missing usage or count has to end up as a number here, since both are added and compared
  // below.
  const read = nonNegativeNumber(usage?.cacheReadTokens)
  const written = nonNegativeNumber(usage?.cacheCreationTokens)
  // The first of each pair completes the translation key and also marks the entry for the styles.
  const legend = [
    ['cacheRead', read],
    ['cacheWrite', written],
    ['freshInput', parts.fresh],
    ['generated', parts.generated],
  ] as const
  // In the bar, a part of 50,000 tokens in a window of 200,000 is 25% wide, and empty parts are
  // left out. The legend appears only if the cache was read or written, but then lists all four
  // counts, zeros included.
  return (
    <div>
      <div className="lens-bar" aria-hidden>
        {(['cacheRead', 'cacheWrite', 'fresh', 'generated', 'streamed'] as const).map(
          (part) =>
            parts[part] > 0 && (
              <span key={part} data-part={part} style={{ inlineSize: `${(parts[part] / window) * 100}%` }} />
            ),
        )}
      </div>
      {read + written > 0 && (
        <ul className="lens-legend">
          {legend.map(([part, tokens]) => (
            <li key={part} data-part={part}>
              {t(`sb.ring.${part}`)} <span dir="ltr">{count(tokens)}</span>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

/** What the whole conversation has used. */
function SessionLines() {
  const t = useT()
  const count = useCount()
  // Totals of the session, not of the last turn, so they may well exceed the window.
  const session = useAppStore((s) => s.sessionUsage)
  const isGuess = useIsSessionEstimated()
  // Used twice, as a line of its own and next to the cost, so that both carry the same mark.
  const total = about(isGuess) + count(usageTotalTokens(session))
  return (
    <>
      <Line name={t('sb.ring.total')}>{total}</Line>
      <Line name={t('sb.ring.cost')}>
        {about(isGuess)}
        {formatUsd(session.costUsd)} · {total} {t('sb.tokens')}
      </Line>
      <Line name={t('sb.ring.segments')}>{t('sb.ring.segmentsApprox')}</Line>
    </>
  )
}

/**
 * One estimate is enough to mark the total as approximate. A missing flag or a missing last turn
 * counts as exact.
 */
const useIsSessionEstimated = (): boolean =>
  useAppStore((s) => s.sessionUsage.estimated === true || s.lastTurnUsage?.estimated === true)

/**
 * Copies the figures as text or sends the command that compacts. It gets the figures from the
 * lens, so the report names the same fill and window as the user sees.
 */
function Actions({ close, figures }: { close(): void; figures: ContextFigures }) {
  const t = useT()
  const running = useAppStore((s) => s.running)
  const isGuess = useIsSessionEstimated()
  const { copied, copy } = useCopy()

  // Built only at the click. Settings and usage are read from the store at that moment, without a
  // subscription, while the figures are those of the last render.
  function report(): string {
    const { settings, lastTurnUsage, sessionUsage } = useAppStore.getState()
    const { provider, model } = settings.model
    return contextTooltipText(
      {
        model: `${provider}/${model}`,
        fill: figures.fill,
        window: figures.window,
        windowEstimated: figures.isWindowEstimated,
        approximate: figures.isApproximate,
        cacheRead: nonNegativeNumber(lastTurnUsage?.cacheReadTokens),
        cacheWrite: nonNegativeNumber(lastTurnUsage?.cacheCreationTokens),
        generated: nonNegativeNumber(lastTurnUsage?.outputTokens),
        sessionTokens: usageTotalTokens(sessionUsage),
        sessionCostUsd: sessionUsage.costUsd,
        sessionEstimated: isGuess,
        source: figures.source,
      },
      settings.language,
    )
  }

  // Goes the way of a message typed by the user. The button is off during a run, so this starts
  // only between runs.
  function compact(): void {
    close()
    void useAppStore.getState().sendMessage('/compact')
  }

  // The capital letter is needed: JSX takes a lower-case name for an HTML element.
  const CopyIcon = copied ? Check : Copy
  return (
    <div className="lens-actions">
      <Button variant="ghost" title={t('sb.ring.copyHint')} onClick={() => copy(report())}>
        <CopyIcon size={12} aria-hidden />
        {t(copied ? 'sb.ring.copied' : 'sb.ring.copy')}
      </Button>
      <Button title={t('sb.ring.compactHint')} disabled={running} onClick={compact}>
        <FoldVertical size={12} aria-hidden />
        {t(running ? 'chat.queue' : 'sb.ring.compact')}
      </Button>
    </div>
  )
}
