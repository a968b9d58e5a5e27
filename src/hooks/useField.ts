import { changeOf, type Field, storedOf } from '../lib/settings/field.ts'
import type { Reader } from '../lib/settings/readers.ts'
import { useAppStore } from '../store/appStore.ts'

/** The setting as a page shows it, and the way to change it. */
export function useField<Shown>(
  of: Field<Reader<Shown>>,
): [shown: Shown, write: (value: NonNullable<Shown>) => void] {
  const shown = useAppStore(({ settings }) => of.reader.show(storedOf(of, settings), settings))
  const write = (value: unknown) => {
    // Read anew: another change may have come since the page was drawn.
    const { settings, updateSettings } = useAppStore.getState()
    updateSettings(changeOf(of, settings, value))
  }
  return [shown, write]
}
