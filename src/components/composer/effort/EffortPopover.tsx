import './texts.ts'
import { NO_EFFORT_SENT, nearestLevel } from '../../../../shared/models/effort.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { useEffortLevels } from '../../../hooks/useEffortLevels.ts'
import { useField } from '../../../hooks/useField.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Rail } from './Rail.tsx'

/** The model is asked for nothing, and thinks as its provider lets it. */
const AUTO = { name: 'auto', en: 'Auto', ar: 'تلقائي' } as const

/** Two settings that are easily taken for one: what the run may spend, and how deep this model thinks. */
export function EffortPopover() {
  const t = useT()
  const [effort, setEffort] = useField(fields.effort)
  return (
    <>
      <header className="pop-head">
        <b>{t('chat.effort')}</b>
        <span>{t(`chat.effort.${effort}`)}</span>
      </header>
      <Rail
        label={t('chat.effort')}
        value={effort}
        stops={(['standard', 'deep'] as const).map((value) => ({ value, label: t(`chat.effort.${value}`) }))}
        onChange={setEffort}
      />
      <p className="hint">{t('chat.effort.hint')}</p>
      <ModelLevel />
    </>
  )
}

/** Not there for a model that has no levels. */
function ModelLevel() {
  const t = useT()
  const text = useText()
  const { provider, model, reasoning } = useAppStore((s) => s.settings.model)
  const { levels, source, param } = useEffortLevels(provider, model)
  if (levels.length === 0) return null
  const level = nearestLevel(levels, reasoning) ?? AUTO
  return (
    <>
      <header className="pop-head">
        <b>{t('mp.reasoning')}</b>
        <span>{text(level)}</span>
      </header>
      <Rail
        label={t('mp.reasoning')}
        value={level.name}
        stops={[AUTO, ...levels].map((one) => ({ value: one.name, label: text(one), title: one.name }))}
        onChange={(name) => useAppStore.getState().setReasoning(name === AUTO.name ? null : name)}
      />
      <p className="hint">{level === AUTO ? text(NO_EFFORT_SENT) : t('mp.reasoningHint')}</p>
      <code className="pop-source" dir="ltr">
        {[source, param, model].join(' · ')}
      </code>
    </>
  )
}
