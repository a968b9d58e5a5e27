import { useNumerals, useText } from '../../hooks/useT.ts'
import { SMALLEST } from '../editor/options.ts'
import { SettingNote } from '../ui/settings.tsx'

/** Editors show no smaller letters than their smallest, and a slider that does nothing there has to say so. */
export function ShownSize({ of }: { of: number }) {
  const text = useText()
  const size = useNumerals()(SMALLEST)
  if (of >= SMALLEST) return null
  return <SettingNote>{text({ en: `Shown at ${size} px`, ar: `يظهر بحجم ${size}` })}</SettingNote>
}
