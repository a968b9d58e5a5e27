/*
 * Lays out the appearance settings as cards of rows, most of them bound to a field descriptor that
 * reads and writes its own setting. The component itself subscribes only to the two font sizes,
 * which it passes to the samples beside their sliders. Its one action puts the look stored under
 * `ui` back to fixed defaults, and can be started from the page's head or from the last row.
 */
import { RotateCcw } from 'lucide-react'
import { fields as f } from '../../../../shared/settings/fields.ts'
import { useT } from '../../../hooks/useT.ts'
import { showToast } from '../../../lib/toasts.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { SettingNote } from '../../ui/settings.tsx'
import { AppearancePreview } from '../AppearancePreview.tsx'
import { ActionRow, ChoiceRow, SettingCard, SliderRow, SwitchRow } from '../kit/rows.tsx'
import { Sample } from '../kit/Sample.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'
import { LanguageRow } from '../LanguageRow.tsx'
import { ShownSize } from '../ShownSize.tsx'
import { ThemeCards } from '../ThemeCards.tsx'

/**
 * These become the new `ui` object on a reset, so a look setting added under `ui` needs its
 * default here too. The font sizes are stored outside `ui` and are not part of it.
 */
const APPEARANCE_DEFAULTS = {
  reduceMotion: false,
  compact: false,
  glassLevel: 'medium',
  ambientGlow: true,
  chatWidth: 'cozy',
  motionSpeed: 1,
  specularEdges: true,
}

/**
 * Carries both languages itself instead of naming a dictionary key. As the row's `hint` it takes
 * precedence over the text found under the row's own key.
 */
const GLASS_HINT = {
  en: 'How much of the page shines through behind dialogs',
  ar: 'مقدار ما يظهر من الصفحة خلف النوافذ',
}

export function AppearanceSettings() {
  const t = useT()
  // Subscribed through selectors, so each sample is drawn again at the new size when its setting
  // changes in the store.
  const codeSize = useAppStore((s) => s.settings.fontSize)
  const terminalSize = useAppStore((s) => s.settings.terminalFontSize)

  const reset = () => {
    // Read at the moment of the click, so the width kept below is the current one and the
    // component need not subscribe to it.
    const { settings, updateSettings } = useAppStore.getState()
    // The sidebar's width is no look: it stays as it was dragged.
    const sidebarWidth = settings.ui?.sidebarWidth
    // The width is added only when it is a number: 280 gives the defaults plus `sidebarWidth:
    // 280`, while undefined makes the condition false, and spreading false adds no key at all.
    updateSettings({
      ui: { ...APPEARANCE_DEFAULTS, ...(typeof sidebarWidth === 'number' && { sidebarWidth }) },
    })
    showToast({ severity: 'success', title: t('settings.appearance.reset.done') })
  }

  // Both reset buttons call the same function and act on the first click, without a confirmation.
  return (
    <SettingsSection id="appearance" onReset={reset}>
      <AppearancePreview />
      <SettingCard>
        <LanguageRow />
      </SettingCard>
      <SettingCard title="settings.appearance.glassGroup">
        <ThemeCards follow="settings.theme.follow" picture="window" />
        <SettingNote>{t('settings.appearance.theme.hint')}</SettingNote>
        <ChoiceRow of={f.glass} k="settings.appearance.glass" hint={GLASS_HINT} />
        <SwitchRow of={f.ambientGlow} k="settings.appearance.ambient" />
        <SwitchRow of={f.specularEdges} k="set.appear.specular" hint="set.appear.specularHint.v1131" />
      </SettingCard>
      <SettingCard title="settings.appearance.typography">
        <SliderRow of={f.fontSize} k="settings.fontSize" unit="px" />
        <ShownSize of={codeSize} />
        <Sample size={codeSize}>
          <b>const</b> <i>agent</i> = <em>createAgent</em>({'{ model, mode }'})
        </Sample>
        <SliderRow of={f.terminalFontSize} k="settings.termFontSize" unit="px" />
        <Sample size={terminalSize}>
          <em>❯</em> varova "explain this repo" --mode plan <small>· ok, 0 errors</small>
        </Sample>
      </SettingCard>
      <SettingCard title="settings.appearance.layout">
        <SwitchRow of={f.compact} k="settings.ui.compact" />
        <ChoiceRow of={f.chatWidth} k="settings.appearance.chatWidth" />
      </SettingCard>
      <SettingCard title="settings.appearance.motion">
        <SwitchRow of={f.reduceMotion} k="settings.ui.reduceMotion" />
        <ChoiceRow
          of={f.motionSpeed}
          k="settings.appearance.motionSpeed"
          labels={{ 0.5: '0.5×', 1: '1×', 1.5: '1.5×' }}
        />
      </SettingCard>
      <SettingCard>
        <ActionRow
          k="settings.appearance.reset"
          hint="settings.appearance.reset.hint.v1131"
          icon={<RotateCcw size={14} aria-hidden />}
          action="settings.appearance.reset.cta"
          onClick={reset}
        />
      </SettingCard>
    </SettingsSection>
  )
}
