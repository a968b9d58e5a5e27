import { PERMISSION_MODES } from '../../../../shared/runVocabulary.ts'
import { useT } from '../../../i18n/hooks.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { PERMISSION_MODE_ICONS } from '../modes.ts'

/** How much the agent may do without asking. */
export function ModeSwitch() {
  const t = useT()
  const current = useAppStore((s) => s.settings.permissionMode)
  const setMode = useAppStore((s) => s.setMode)
  return (
    <div role="radiogroup" aria-label={t('settings.permissions')} className="mode-switch">
      {PERMISSION_MODES.map((mode) => {
        const Icon = PERMISSION_MODE_ICONS[mode]
        const label = t(`tb.mode.${mode}`)
        return (
          // biome-ignore lint/a11y/useSemanticElements: a radio field can't be drawn as an icon
          <button
            key={mode}
            type="button"
            role="radio"
            aria-checked={mode === current}
            aria-label={label}
            title={`${label} — ${t(`tb.mode.${mode}.desc`)}`}
            onClick={() => setMode(mode)}
          >
            <Icon size={14} aria-hidden />
          </button>
        )
      })}
    </div>
  )
}
