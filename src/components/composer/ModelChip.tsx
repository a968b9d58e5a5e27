/*
 * Shows the model from the settings as a button that leads to the picker. With a model such as
 * "a/b" the button reads "b", while the tooltip keeps the provider and the full name.
 */
import { useModelPicker } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'

/** The model in use, and the way to another. */
export function ModelChip({ className = 'composer-model', label = 'comp.model' }) {
  const t = useT()
  const { provider, model } = useAppStore((s) => s.settings.model)
  // Without a picker this is empty, and the button is disabled.
  const choose = useModelPicker()
  return (
    <button
      type="button"
      className={className}
      dir="ltr"
      aria-label={`${t(label)}: ${model}`}
      title={`${provider}/${model}`}
      disabled={!choose}
      onClick={choose}
    >
      {model.split('/').at(-1)}
    </button>
  )
}
