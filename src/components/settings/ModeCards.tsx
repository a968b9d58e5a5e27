/*
 * Offers one button for each option of the permission mode and marks the stored one as pressed.
 * The options come from the field's own reader, so a new mode gets a card by itself, but it also
 * needs texts under tb.mode, one for its name and one ending in .desc.
 */
import { Check } from 'lucide-react'
import { fields as f } from '../../../shared/settings/fields.ts'
import { useField } from '../../hooks/useField.ts'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { classes } from '../ui/classes.ts'
import { Stamp } from '../ui/marks.tsx'

/** How much the agent may do without asking. */
export function ModeCards() {
  const t = useT()
  const [chosen] = useField(f.permissionMode)
  // Reading goes through the field, writing through the store's setMode, and not through the
  // setter that useField hands out as well.
  const choose = useAppStore((s) => s.setMode)
  return (
    <div className="mode-cards">
      {f.permissionMode.reader.options.map((mode) => (
        <button
          key={mode}
          type="button"
          className={classes('mode-card', mode === 'fullAccess' && 'is-careful')}
          aria-pressed={mode === chosen}
          onClick={() => choose(mode)}
        >
          <strong>{t(`tb.mode.${mode}`)}</strong>
          {mode === chosen ? <Check size={14} aria-hidden /> : <Stamp>{mode}</Stamp>}
          <span>{t(`tb.mode.${mode}.desc`)}</span>
        </button>
      ))}
    </div>
  )
}
