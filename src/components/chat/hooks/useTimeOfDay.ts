import { useNumerals } from '../../../hooks/useT.ts'
import { formatTimeOfDay } from '../../../lib/format/timeOfDay.ts'
import { useAppStore } from '../../../store/appStore.ts'

/** Writes the time of a row in the user's language and digits. */
export function useTimeOfDay(): (at: number) => string {
  const language = useAppStore((s) => s.settings.language)
  const digits = useNumerals()
  return (at) => digits(formatTimeOfDay(at, language))
}
