/*
 * Shows the processor, memory, process and uptime figures of the running program, together with
 * the memory use of its host. usePoll calls figures repeatedly, which asks the bridge and rejects
 * an incomplete answer, so the rendering can format numbers without checking them. Before the
 * first answer the facts show placeholders; a failure without any reading replaces them with
 * LoadFailure, while a failure after one keeps the old figures and drops the live badge.
 */
import { Cpu, Layers, MemoryStick, Timer } from 'lucide-react'
import type { AppMetrics } from '../../../../shared/bridge/models.ts'
import { usePoll } from '../../../hooks/usePoll.ts'
import { useT } from '../../../hooks/useT.ts'
import { formatUptime } from '../../../lib/format/durations.ts'
import { ask } from '../../../store/bridge.ts'
import { SectionTitle, Stamp } from '../../ui/marks.tsx'
import { LoadFailure } from '../kit/ItemList.tsx'
import { groupedNumber } from './days.ts'
import { Fact, Gauge } from './Fact.tsx'

const EVERY_MS = 3000
/**
 * Lists what an answer must contain to be accepted. A figure newly shown in the panel belongs here
 * too, or a missing value could reach toFixed or the formatters.
 */
const FIGURES = [
  'cpuPercent',
  'memoryMB',
  'processes',
  'uptimeSec',
  'hostMemTotalMB',
  'hostMemFreeMB',
] as const

/** What the program takes of the machine, right now. */
export function MachinePanel({ refreshes }: { refreshes: number }) {
  const t = useT()
  // The fetcher is a module-level function, so its identity stays the same across renders; the
  // refreshes count is the dependency that changes when the user asks for new figures.
  const { data: now, error, reload } = usePoll(figures, EVERY_MS, [refreshes])
  // Zero until there is a reading. With 16000 MB in total and 4000 free, 12000 are used and the
  // gauge stands at 75 percent; it is held between 2 and 100, and the divisor is at least 1, so a
  // total of zero can't divide by zero.
  const used = now ? now.hostMemTotalMB - now.hostMemFreeMB : 0
  return (
    <section className="panel">
      <SectionTitle title={t('usage.perf')}>
        {now && !error && (
          <Stamp tone="ok">
            <span className="dot dot-ok dot-glow" />
            {t('live-badge')}
          </Stamp>
        )}
      </SectionTitle>
      {!now && error && <LoadFailure error={error} onRefresh={reload} />}
      {(now || !error) && (
        <dl className="usage-facts" aria-busy={!now} aria-label={now ? undefined : t('misc.loading')}>
          <Fact icon={Cpu} label={t('usage.cpu')} value={now ? `${now.cpuPercent.toFixed(1)}%` : undefined} />
          <Fact icon={MemoryStick} label={t('usage.ram')} value={now ? megabytes(now.memoryMB) : undefined} />
          <Fact icon={Layers} label={t('usage.processes')} value={now?.processes} />
          <Fact
            icon={Timer}
            label={t('usage.uptime')}
            value={now ? formatUptime(now.uptimeSec) : undefined}
          />
        </dl>
      )}
      {(now || !error) && (
        <Gauge
          label={t('usage.hostMem')}
          figures={now ? `${groupedNumber(used)} / ${megabytes(now.hostMemTotalMB)}` : ''}
          percent={Math.min(100, Math.max(2, (used / Math.max(1, now?.hostMemTotalMB ?? 0)) * 100))}
        />
      )}
    </section>
  )
}

async function figures(): Promise<AppMetrics> {
  const answer = await ask('appMetrics')
  // Number.isFinite converts nothing, so strings, NaN and the undefined that a null answer yields
  // all fail here. The throw below then reaches the panel as the poll's error.
  if (FIGURES.every((name) => Number.isFinite(answer?.[name]))) return answer
  throw new Error('appMetrics: no figures')
}

const megabytes = (count: number) => `${groupedNumber(count)} MB`
