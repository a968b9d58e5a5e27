/*
 * Fills the window with a single page of first choices. Language, folder, safety preset and key go
 * to the store as soon as they are given, so leaving the page undoes none of them. Only the choice
 * of the provider waits: ProviderStep reports for whom something was typed, and `finish` acts on
 * it. The button at the end and Escape both leave through `finish`, whether or not anything was
 * filled in.
 */
import './texts.ts'
import '../settings/texts.ts'
import { Check } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { APP_VERSION } from '../../../shared/base/version.ts'
import type { ProviderId } from '../../../shared/models/providers.ts'
import { useSurfaces } from '../../hooks/surfaces.ts'
import { useT, useText } from '../../hooks/useT.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { useAppStore } from '../../store/appStore.ts'
import { applySafetyPreset, SAFETY_PRESETS } from '../../store/settings/safetyPresets.ts'
import { LANGUAGE_NAMES } from '../settings/LanguageRow.tsx'
import { selectIfNeeded, useProvider } from '../settings/pages/providers/useProvider.ts'
import { Button } from '../ui/Button.tsx'
import { moveFocusWithin } from '../ui/focus.ts'
import { SectionTitle } from '../ui/marks.tsx'
import { SegmentedControl } from '../ui/SegmentedControl.tsx'
import { Brand } from './Brand.tsx'
import { ProviderStep } from './ProviderStep.tsx'
import { QuickStart } from './QuickStart.tsx'

const TAGLINE = { en: 'Plans, builds and proves its work.', ar: 'يخطّط ويبني ويثبت عمله.' }

/** The first start: who answers, what to work on, and how much the agent may do. All of it can be left for later. */
export function Onboarding() {
  const t = useT()
  const text = useText()
  // What the release notes tell of is there when they are.
  const { whatsNew } = useSurfaces().panels
  // The bounds within which Tab is kept.
  const panel = useRef<HTMLDivElement>(null)
  const enter = useRef<HTMLButtonElement>(null)
  // Set by typing a key or an address, not by picking a provider in the list: whoever only looks
  // through the list changes nothing. An emptied field makes it null again.
  const [typedFor, setTypedFor] = useState<ProviderId | null>(null)
  const { enable } = useProvider(typedFor ?? 'anthropic')

  const finish = () => {
    // With nothing typed, the provider and its model stay as they are.
    if (typedFor) {
      // Nobody waits for the provider's own list of models: the first message may be faster.
      void enable(true)
      selectIfNeeded(typedFor)
    }
    // Read at the moment of leaving, not while drawing. A last seen version that is already stored
    // is kept; only null or undefined gives way to the running one.
    const { settings, updateSettings, change } = useAppStore.getState()
    // The release notes begin with the next version.
    updateSettings({ onboardingDone: true, lastSeenVersion: settings.lastSeenVersion ?? APP_VERSION })
    // `onboardingOpen` is no setting but a member of the store itself, so it goes through
    // `change`.
    change({ onboardingOpen: false })
  }
  // This page is not built on Modal and has to claim the keys itself, by the same rules: Escape
  // leaves, and Tab stays within the panel.
  useKeyLayer(true, (event) => {
    if (event.key === 'Escape') {
      finish()
      return 'take'
    }
    if (event.key !== 'Tab' || !panel.current) return undefined
    // From the last stop, Tab is moved to the first one here and taken; between two fields in the
    // middle, the browser does its own move.
    return moveFocusWithin(panel.current, event) ? 'take' : 'leave'
  })
  // The button stands at the end, and the page is to be read from its top.
  useLayoutEffect(() => enter.current?.focus({ preventScroll: true }), [])

  return (
    <div
      ref={panel}
      role="dialog"
      aria-modal="true"
      aria-label={t('onboard.title')}
      data-modal-open="true"
      className="onboard"
    >
      <div className="onboard-page">
        <header className="onboard-head">
          <Brand />
          <Language />
          <p>{text(TAGLINE)}</p>
        </header>
        {whatsNew && (
          <Part title={t('onboard.caps.title')}>
            <p>{t('onboard.caps')}</p>
            <p className="hint">{t('onboard.caps.guide', null, { mod: 'Ctrl' })}</p>
          </Part>
        )}
        <Part title={t('welcome.quick.title')}>
          <QuickStart />
        </Part>
        <Part title={t('onboard.ai.title')}>
          <div className="aurora-panel onboard-panel">
            <p className="onboard-about">{t('onboard.ai.sub')}</p>
            <ProviderStep onTyped={setTypedFor} />
          </div>
        </Part>
        <Part title={t('onboard.ws.title')}>
          <div className="aurora-panel onboard-panel">
            <Folder />
            <hr />
            <Posture />
          </div>
        </Part>
        <footer className="onboard-foot">
          <Button ref={enter} variant="primary" className="enter-btn" onClick={finish}>
            {t('onboard.enter')}
          </Button>
          <p className="hint">{t('onboard.enter.hint')}</p>
        </footer>
      </div>
    </div>
  )
}

/** The window's own switch lies below this page, and whoever reads Arabic needs it before anything else. */
function Language() {
  const t = useT()
  // Subscribed, so the marked segment follows the store once the language has changed.
  const language = useAppStore((s) => s.settings.language)
  return (
    <SegmentedControl
      ariaLabel={t('settings.language')}
      value={language}
      options={Object.entries(LANGUAGE_NAMES).map(([value, label]) => ({ value, label }))}
      onChange={useAppStore.getState().setLang}
    />
  )
}

/**
 * The title serves twice, as the visible heading and as the accessible name of the section.
 */
const Part = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title}>
    <SectionTitle title={title} />
    {children}
  </section>
)

/**
 * Shows the path as soon as the store has a workspace, and until then a note that it can wait. The
 * result of the dialog is not awaited here; it arrives through the subscription.
 */
function Folder() {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  const { openFolderDialog } = useAppStore.getState()
  return (
    <div className="onboard-folder">
      <Button variant="primary" onClick={() => void openFolderDialog()}>
        {t('onboard.folderPick')}
      </Button>
      {workspace ? (
        <>
          <Check size={14} aria-hidden />
          <code dir="ltr" title={workspace}>
            {workspace}
          </code>
        </>
      ) : (
        <span>{t('onboard.ws.later')}</span>
      )}
    </div>
  )
}

/** One click sets all that has to do with trust. */
function Posture() {
  const t = useT()
  // Known only to this page and null at first: no preset is shown as pressed before a click,
  // whatever the settings already say.
  const [chosen, choose] = useState<string | null>(null)
  return (
    <>
      <div>
        <strong>{t('onboard.step.security')}</strong>
        <p className="onboard-about">{t('onboard.security.sub')}</p>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row */}
      <div role="group" aria-label={t('onboard.step.security')} className="postures">
        {SAFETY_PRESETS.map(({ id, labelKey, summary, patch }) => (
          <button
            key={id}
            type="button"
            aria-label={t(labelKey, id)}
            aria-pressed={id === chosen}
            title={summary.join(' · ')}
            onClick={() => {
              choose(id)
              // Takes effect with the click and does not wait for `finish`.
              applySafetyPreset(id)
            }}
          >
            <strong>{t(labelKey, id)}</strong>
            <span>{t(`tb.mode.${patch.permissionMode}`)}</span>
          </button>
        ))}
      </div>
      <p className="onboard-note">{t('onboard.trust.note')}</p>
    </>
  )
}
