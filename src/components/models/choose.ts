import { effortLevelsFor, nearestLevel } from '../../../shared/models/effort.ts'
import { type RouterModelRow, routerReasons } from '../../../shared/models/routerRows.ts'
import type { ModelRef } from '../../../shared/settings/settings.ts'
import { useAppStore } from '../../store/appStore.ts'
import { isSameModel } from './pickerRows.ts'

/**
 * Makes a model the active one and closes the picker. How hard the last one was to think goes over, as near as this
 * one can; its other parameters were meant for it alone.
 */
export function chooseModel({ provider, model }: ModelRef, live: readonly RouterModelRow[] = []): void {
  const { settings, updateSettings, setModelPicker } = useAppStore.getState()
  if (!isSameModel(settings.model, { provider, model })) {
    const { levels } = effortLevelsFor(provider, model, routerReasons(model, live))
    const level = nearestLevel(levels, settings.model.reasoning)
    updateSettings({ model: { provider, model, ...(level && { reasoning: level.name }) } })
  }
  setModelPicker(false)
}
