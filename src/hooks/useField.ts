import { useShallow } from 'zustand/react/shallow'
import { changeOf, type Field, readField } from '../../shared/settings/field.ts'
import type { Reader } from '../../shared/settings/readers.ts'
import { useAppStore } from '../store/appStore.ts'

/** The setting as it is meant, and the way to change it. */
export function useField<Value>(
  of: Field<Reader<Value>>,
): [value: Value, write: (value: NonNullable<Value>) => void] {
  const value = useAppStore(useShallow(({ settings }) => readField(of, settings)))
  const write = (next: unknown) => {
    // Read anew: another change may have come since the page was drawn.
    const { settings, updateSettings } = useAppStore.getState()
    updateSettings(changeOf(of, settings, next))
  }
  return [value, write]
}
