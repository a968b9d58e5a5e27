/*
 * Assembles the usage page: it reads the log, the chosen model, the session's usage and the
 * settled messages, derives days, rows and bills from them, and passes these to the panels. Prices
 * are fetched once here and shared, so the price panel and both tables rest on the same list. One
 * refresh counter drives the new requests for prices and machine figures. The panels keep no
 * copies of this data.
 */
import './texts.ts'
import { RefreshCw } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useNow } from '../../../hooks/useNow.ts'
import { useSettledRows } from '../../../hooks/useSettledRows.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { IconButton } from '../../ui/Button.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { MessagesPanel, ModelsPanel } from './BillPanels.tsx'
import { buildModelBreakdown, perMessageRows } from './billing.ts'
import { CostChart } from './CostChart.tsx'
import { DaysPanel } from './DaysPanel.tsx'
import { dayKey, lastDays } from './days.ts'
import { MachinePanel } from './MachinePanel.tsx'
import { PricePanel } from './PricePanel.tsx'
import { EconomyPanel, SessionPanel } from './SessionPanel.tsx'
import { Streaks, TodayPanel } from './TodayPanel.tsx'
import { usePrices } from './usePrices.ts'

const TEXTS = {
  eyebrow: { en: '02 / USAGE', ar: '02 / الاستخدام' },
  description: {
    en: 'Live device metrics and real usage — nothing is gated or capped.',
    ar: 'قياسات حيّة للجهاز واستخدام حقيقي — لا شيء محجوب ولا محدود.',
  },
}

/** What the work has cost: by day, by reply and by model. No figure is invented. */
export function UsagePanel() {
  const t = useT()
  const text = useText()
  const log = useAppStore((s) => s.settings.usageLog)
  const model = useAppStore((s) => s.settings.model.model)
  const usage = useAppStore((s) => s.sessionUsage)
  const messages = useSettledRows()
  // Only the change of this number matters. The button and the price panel's retry both raise it,
  // and usePrices and MachinePanel receive it.
  const [refreshes, setRefreshes] = useState(0)
  const refresh = () => setRefreshes((count) => count + 1)
  // For a chosen model, a missing entry in prices means that the answer is still awaited, which
  // PricePanel shows as a placeholder. Without a model it gets null instead, or it would wait for
  // an answer that no one asked for.
  const { prices, failure } = usePrices(model, messages, refreshes)
  // The clock is passed a minute as its interval, but the key changes only with the day. The memo
  // below thus survives the ticks, and a page left open past midnight moves on to the new day.
  const today = dayKey(useNow(60_000))
  const days = useMemo(() => lastDays(log, today), [log, today])
  // Recomputed when prices arrive, since each row carries its price and the catalog cost worked
  // out from it.
  const rows = useMemo(() => perMessageRows(messages, prices), [messages, prices])
  // Counts attempts where the rows count replies: a reply that needed two attempts is one row, but
  // two runs here, possibly under two models.
  const bills = useMemo(() => buildModelBreakdown(messages, prices), [messages, prices])

  return (
    <div className="page">
      <PanelHeader
        eyebrow={text(TEXTS.eyebrow)}
        title={t('rail.usage')}
        description={text(TEXTS.description)}
        actions={
          <IconButton aria-label={t('usage.refresh')} title={t('usage.refresh')} onClick={refresh}>
            <RefreshCw size={15} aria-hidden />
          </IconButton>
        }
      />
      <div className="panels usage-panels">
        <CostChart days={days} />
        <PricePanel
          model={model}
          price={model ? prices.get(model) : null}
          failure={failure}
          onRefresh={refresh}
        />
        <MachinePanel refreshes={refreshes} />
        <TodayPanel days={days} />
        <div className="usage-stack">
          <Streaks log={log} today={today} />
          <SessionPanel usage={usage} rows={rows} />
        </div>
        <MessagesPanel rows={rows} />
        <div className="usage-stack usage-totals">
          <EconomyPanel usage={usage} />
          <DaysPanel days={days} />
          <ModelsPanel bills={bills} />
        </div>
      </div>
    </div>
  )
}
