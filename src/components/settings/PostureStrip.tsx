import { Rocket, Scale, ShieldCheck } from 'lucide-react'
import { useState } from 'react'
import type { AppSettings } from '../../../shared/settings/settings.ts'
import { useT, useText } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import {
  applySafetyPreset,
  SAFETY_PRESETS,
  type SafetyPreset,
  settingsMatchPatch,
  withoutPresets,
} from '../../store/settings/safetyPresets.ts'
import { moveByArrow } from '../ui/arrowKeys.ts'
import { Button } from '../ui/Button.tsx'
import { classes } from '../ui/classes.ts'
import { FROM_NEXT_RUN } from './fromNextRun.ts'

const ICONS: Readonly<Record<string, typeof Scale>> = { safe: ShieldCheck, balanced: Scale, indy: Rocket }

/** What opens a gate comes first, in the colour of a warning. */
const CAREFUL = ['danger gate SKIPPED', 'terminal guard=off', 'network unrestricted']

const UNDO = { en: 'Undo', ar: 'تراجع' }

/** The three postures of trust over all pages. Each says what it does before it is chosen, and can be taken back. */
export function PostureStrip() {
  const t = useT()
  const text = useText()
  const settings = useAppStore((s) => s.settings)
  const running = useAppStore((s) => s.running)
  const [looked, setLooked] = useState<SafetyPreset | null>(null)
  const [replaced, setReplaced] = useState<{ before: AppSettings; applied: SafetyPreset[] } | null>(null)
  const active = SAFETY_PRESETS.find(({ patch }) => settingsMatchPatch(settings, patch))

  const choose = (preset: SafetyPreset) => {
    if (!applySafetyPreset(preset.id)) return
    // Trying one posture after another leads back to the user's own mix, not to the posture before.
    const { before, applied } = (active && replaced) || { before: settings, applied: [] }
    setReplaced({ before, applied: [...applied, preset] })
    useAppStore.getState().notify(t('set.presets.applied', null, { name: t(preset.labelKey) }))
  }
  const undo = () => {
    if (!replaced) return
    useAppStore.getState().updateSettings(withoutPresets(replaced.applied, replaced.before, settings))
    setReplaced(null)
  }

  return (
    <div className="posture">
      <span className="posture-title">{t('set.posture.title')}</span>
      {/* The arrows only move the focus: nobody shall pass through full access on the way to something else. */}
      <div
        role="radiogroup"
        aria-label={t('set.presets.title')}
        className="stamp-seg"
        onKeyDown={(event) => moveByArrow(event)}
      >
        {SAFETY_PRESETS.map((preset) => {
          const { id, labelKey, summary } = preset
          const Icon = ICONS[id] ?? Scale
          return (
            // biome-ignore lint/a11y/useSemanticElements: a radio field can't be drawn as a segment
            <button
              key={id}
              type="button"
              role="radio"
              aria-checked={preset === active}
              title={summary.join(' · ')}
              tabIndex={preset === (active ?? SAFETY_PRESETS[0]) ? 0 : -1}
              className={classes(preset === active && 'is-active')}
              onPointerEnter={() => setLooked(preset)}
              onPointerLeave={() => setLooked(null)}
              onFocus={() => setLooked(preset)}
              onBlur={() => setLooked(null)}
              onClick={() => choose(preset)}
            >
              <Icon size={13} aria-hidden />
              {t(labelKey)}
            </button>
          )
        })}
      </div>
      {!active && <span className="posture-mix">{t('set.posture.custom')}</span>}
      {looked ? (
        <PostureSummary preset={looked} />
      ) : (
        <p className="posture-line">{text(running ? FROM_NEXT_RUN : 'set.presets.sub')}</p>
      )}
      {replaced && (
        <Button variant="ghost" onClick={undo}>
          {text(UNDO)}
        </Button>
      )}
    </div>
  )
}

/** Names and values of the settings, as the file has them in both languages. */
function PostureSummary({ preset }: { preset: SafetyPreset }) {
  const careful = preset.summary.filter((item) => CAREFUL.includes(item))
  const others = preset.summary.filter((item) => !CAREFUL.includes(item))
  return (
    <p className="posture-line posture-summary" dir="ltr">
      {careful.map((item) => (
        <strong key={item}>{item} · </strong>
      ))}
      {others.join(' · ')}
    </p>
  )
}
