import { roundCost } from '../../../shared/run/usage.ts'
import type { AppSettings, UsageDay } from '../../../shared/settings/settings.ts'
import type { Slice } from '../appStore.ts'
import { bridgeCallOr } from '../bridge.ts'

export interface UsageLogActions {
  /** Saves the settings soon, for what a run has added to their daily log. */
  scheduleUsageSave(): void
  /** Saves them now, if something has been added since. */
  flushUsageSave(): void
}

const USAGE_SAVE_MS = 10_000

export const usageLogSlice: Slice<UsageLogActions> = (_set, get) => {
  let timer: ReturnType<typeof setTimeout> | undefined

  return {
    scheduleUsageSave() {
      timer ??= setTimeout(() => get().flushUsageSave(), USAGE_SAVE_MS)
    },
    flushUsageSave() {
      if (timer === undefined) return
      clearTimeout(timer)
      timer = undefined
      const { settings, settingsLoaded } = get()
      // A refused save costs nothing: the log goes out with the next run.
      if (settingsLoaded) void bridgeCallOr('saveSettings', null, { usageLog: settings.usageLog })
    },
  }
}

/** The settings' daily log with this on today's account. Days are those of UTC. */
export function withUsage(
  { usageLog }: Pick<AppSettings, 'usageLog'>,
  { runs = 0, tokens = 0, costUsd = 0 }: Partial<Omit<UsageDay, 'date'>>,
): UsageDay[] {
  const date = new Date().toISOString().slice(0, 10)
  const log = Array.isArray(usageLog) ? usageLog : []
  const today = log.find((day) => day.date === date) ?? { date, runs: 0, tokens: 0, costUsd: 0 }
  const counted = {
    date,
    runs: today.runs + runs,
    tokens: today.tokens + tokens,
    costUsd: roundCost(today.costUsd + costUsd),
  }
  return log.includes(today) ? log.map((day) => (day === today ? counted : day)) : [...log, counted]
}
