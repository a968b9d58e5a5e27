/*
 * Three buttons for the status bar, each showing one live figure and opening the view behind it.
 * McpChip gets its list from a health hook; the other two poll the bridge and pass the answer
 * through `figures`, which drops whatever is not a number. A missing member therefore reaches the
 * chip as undefined, and the chip returns null or falls back to zero.
 */
import { useEffect } from 'react'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { useViewOpener } from '../../../hooks/surfaces.ts'
import { useMcpHealth } from '../../../hooks/useMcpHealth.ts'
import { usePoll } from '../../../hooks/usePoll.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { McpIcon } from '../../icons/index.tsx'
import { StatusChip } from './StatusChip.tsx'

// A figure that could not be read is not shown: an old one would pass for the present.

export function McpChip() {
  const t = useT()
  const digits = useNumerals()
  const openMcp = useViewOpener()('mcp')
  const onView = useAppStore((s) => s.rail === 'mcp')
  const { data, error, reload } = useMcpHealth()
  // Runs on mount and whenever the user comes to or leaves the view, but asks again only on
  // coming.
  useEffect(() => {
    if (onView) reload()
  }, [onView, reload])
  // An empty list passes and shows 0; only a failure or an answer that is no list hides the chip.
  if (error || !Array.isArray(data)) return null
  // One that is started again keeps its tools, or the figure would jump.
  const working = data.filter(({ status }) => status === 'up' || status === 'starting')
  const tools = working.reduce((sum, { toolCount }) => sum + toolCount, 0)
  return (
    <StatusChip
      secondary
      tone={tools > 0 ? 'acc' : undefined}
      icon={<McpIcon size={13} />}
      title={t('rail.mcp')}
      onClick={openMcp}
    >
      {t('status.mcp')} · {digits(tools)}
    </StatusChip>
  )
}

/** How often a claim of success was overruled. */
export function HonestyChip() {
  const t = useT()
  const digits = useNumerals()
  const openUsage = useViewOpener()('usage')
  const { data, error } = usePoll(async () => {
    const answer = await ask('metricsHonesty')
    return figures(isRecord(answer) ? answer.falseDone : null)
  }, 60_000)
  // The zeros serve before the first answer as well as for dropped members, and `claimed` at 0
  // hides the chip.
  const { claimed = 0, falseDone = 0, rate = 0 } = data ?? {}
  if (error || claimed <= 0) return null
  // Judged by the count: a rate of 0.001 shows as 0% and still warns if `falseDone` is 1.
  const tone = falseDone > 0 ? 'warn' : 'ok'
  return (
    <StatusChip
      secondary
      tone={tone}
      icon={<i className={`dot dot-${tone}`} />}
      title={t('sb.fd.tip')}
      onClick={openUsage}
    >
      <bdi dir="ltr">FD {digits(Math.round(rate * 100))}%</bdi>
    </StatusChip>
  )
}

export function PerformanceChip() {
  const t = useT()
  const digits = useNumerals()
  const openUsage = useViewOpener()('usage')
  const { data, error } = usePoll(async () => figures(await ask('appMetrics')), 5000)
  const { cpuPercent, memoryMB } = data ?? {}
  // Compared with undefined, since 0 is a real reading.
  if (error || cpuPercent === undefined || memoryMB === undefined) return null
  // Compared before rounding, so 60.4 warns although it shows as 60%.
  const tone = cpuPercent > 60 ? 'warn' : 'ok'
  return (
    <StatusChip
      secondary
      tone={tone === 'warn' ? tone : undefined}
      icon={<i className={`dot dot-${tone}`} />}
      title={`${t('usage.perf')} → ${t('rail.usage')}`}
      onClick={openUsage}
    >
      {/* Apart, or Arabic digits would change places. */}
      <bdi>{digits(Math.round(cpuPercent))}%</bdi> · <bdi>{digits(Math.round(memoryMB))} MB</bdi>
    </StatusChip>
  )
}

/** The numbers of an answer, whatever else it holds. */
function figures(answer: unknown): Record<string, number | undefined> {
  const members = isRecord(answer) ? Object.entries(answer) : []
  return Object.fromEntries(members.filter((one): one is [string, number] => typeof one[1] === 'number'))
}
