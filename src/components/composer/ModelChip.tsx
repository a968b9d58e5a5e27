import { useModelPicker } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'

export function ModelChip() {
  const t = useT()
  const { provider, model } = useAppStore((s) => s.settings.model)
  const choose = useModelPicker()
  return (
    <button
      type="button"
      className="composer-model"
      dir="ltr"
      aria-label={t('comp.model')}
      title={`${provider}/${model}`}
      disabled={!choose}
      onClick={choose}
    >
      {model.split('/').at(-1)}
    </button>
  )
}
