import { useShallow } from 'zustand/react/shallow'
import { changeOf, type Field, readField } from '../../shared/settings/field.ts'
import type { Reader } from '../../shared/settings/readers.ts'
import { useAppStore } from '../store/appStore.ts'

/** The setting as it is meant, and the way to change it. `soon` is for what changes with every letter or movement. */
export function useField<Value>(
  of: Field<Reader<Value>>,
  { soon = false } = {},
): [value: Value, write: (value: NonNullable<Value>) => void] {
  const value = useAppStore(useShallow(({ settings }) => readField(of, settings)))
  const write = (next: unknown) => {
    // Read anew: another change may have come since the page was drawn.
    const { settings, updateSettings, updateSettingsSoon } = useAppStore.getState()
    const update = soon ? updateSettingsSoon : updateSettings
    update(changeOf(of, settings, next))
  }
  return [value, write]
}
