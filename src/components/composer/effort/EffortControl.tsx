/*
 * Shows the run's effort on a button and opens the popover where it is changed, together with the
 * level of the model. The popover's code is loaded apart from the button's.
 */
import { Gauge } from 'lucide-react'
import { fields } from '../../../../shared/settings/fields.ts'
import { useField } from '../../../hooks/useField.ts'
import { useT } from '../../../hooks/useT.ts'
import { lazySurface } from '../../ui/lazySurface.tsx'
import { Popover } from '../Popover.tsx'

const EffortPopover = lazySurface<{ close(): void }>(
  async () => (await import('./EffortPopover.tsx')).EffortPopover,
)

/** How hard a run works, and how deep its model thinks. */
export function EffortControl() {
  const t = useT()
  // Only the value is taken here; EffortPopover sets the same field.
  const [effort] = useField(fields.effort)
  return (
    <Popover
      label={t('chat.effort')}
      name={`${t('chat.effort')}: ${t(`chat.effort.${effort}`)}`}
      title={t('chat.effort.hint')}
      className={effort === 'deep' ? 'is-deep' : ''}
      content={EffortPopover}
    >
      <Gauge size={15} aria-hidden />
      <span className="composer-word">
        {t('chat.effort')} <b>{t(`chat.effort.${effort}`)}</b>
      </span>
    </Popover>
  )
}
