/*
 * Lays out the title bar: the workspace on the left, the search field in the middle, run state,
 * model, mode and preferences after it, and the window buttons last. The parts share no props;
 * each reads the store for itself and writes through its actions. What the window offers decides
 * what appears: a button whose surface is missing is either left out or disabled.
 */
import { Focus, Moon, Search, Settings, Sun } from 'lucide-react'
import { APP_VERSION } from '../../../../shared/base/version.ts'
import { capsOf } from '../../../commands/find.ts'
import { useModelPicker, useSurfaces, useViewOpener } from '../../../hooks/surfaces.ts'
import { useT } from '../../../hooks/useT.ts'
import { shortProviderLabel } from '../../../lib/format/provider.ts'
import { leafName } from '../../../lib/paths.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ToastStack } from '../../toast/ToastStack.tsx'
import { BrandMark } from '../../ui/BrandMark.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { Kbd } from '../../ui/marks.tsx'
import { ModeSwitch } from './ModeSwitch.tsx'
import { RunPill } from './RunPill.tsx'
import { WindowControls } from './WindowControls.tsx'

/** The window's title bar. Where it holds no control, it moves the window. */
export function TopBar() {
  // Without a palette the middle stays as an empty element, so the layout keeps its three parts.
  const { panels } = useSurfaces()
  return (
    <>
      <ToastStack />
      <header className="topbar">
        <Breadcrumb />
        <div className="topbar-middle">{panels.palette && <SearchField />}</div>
        <div className="topbar-group">
          <RunPill />
          <ModelButton />
          <ModeSwitch />
          <Preferences />
        </div>
        <WindowControls />
      </header>
    </>
  )
}

function Breadcrumb() {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  // Undefined when the window has no such view; the button is then disabled but still names the
  // workspace. With no folder open, it shows the app's name instead.
  const openWorkspace = useViewOpener()('workspace')
  return (
    <button
      type="button"
      className="crumb"
      title={workspace || t('home.footerHint')}
      aria-label={t('tb.breadcrumb')}
      disabled={!openWorkspace}
      onClick={openWorkspace}
    >
      <BrandMark size={19} />
      <span className="crumb-name" dir="auto">
        {workspace ? leafName(workspace) : t('app.name')}
      </span>
      <span className="crumb-version" dir="ltr">
        v{APP_VERSION}
      </span>
    </button>
  )
}

/**
 * Looks like a field but is a button: typing happens in the palette that it opens. The key shown
 * is that of `togglePalette`, while a click only ever opens.
 */
function SearchField() {
  const t = useT()
  const setPalette = useAppStore((s) => s.setPalette)
  const text = t('tb.searchPh')
  return (
    <button
      type="button"
      className="topbar-search"
      title={text}
      aria-label={text}
      onClick={() => setPalette(true)}
    >
      <Search size={14} aria-hidden />
      <span>{text}</span>
      <Kbd>{capsOf('togglePalette')}</Kbd>
    </button>
  )
}

function ModelButton() {
  const t = useT()
  const { provider, model } = useAppStore((s) => s.settings.model)
  // Without a picker the button is disabled and loses its title and label, yet still tells
  // provider and model.
  const pick = useModelPicker()
  return (
    <button
      type="button"
      className="model-btn"
      title={pick && t('palette.changeModel')}
      aria-label={pick && `${t('palette.changeModel')}: ${model}`}
      disabled={!pick}
      onClick={pick}
    >
      <i className="dot dot-acc" />
      <span>{shortProviderLabel(provider)}</span>
      <code dir="ltr">{model}</code>
    </button>
  )
}

/** Focus mode, theme, language and the settings. */
function Preferences() {
  const t = useT()
  const { panels } = useSurfaces()
  const theme = useAppStore((s) => s.settings.theme)
  const language = useAppStore((s) => s.settings.language)
  const focusMode = useAppStore((s) => s.focusMode)
  // Actions are read without subscribing, since they are only called and never drawn. The values
  // above are subscribed to, so that the buttons follow them.
  const { setFocusMode, cycleTheme, setLang, setSettings } = useAppStore.getState()
  // The button names the language it leads to, not the present one: in English it shows the Arabic
  // letter, otherwise EN.
  const other = language === 'en' ? 'ar' : 'en'
  // Any theme but `light` gets the moon, `follow` included, whatever the system prefers.
  const ThemeIcon = theme === 'light' ? Sun : Moon
  return (
    <>
      {panels.chat && (
        <IconButton
          active={focusMode}
          aria-pressed={focusMode}
          aria-label={t('focus.toggle')}
          title={`${t('focus.toggle')} — ${t('focus.hint')}`}
          onClick={() => setFocusMode(!focusMode)}
        >
          <Focus size={16} aria-hidden />
        </IconButton>
      )}
      <IconButton aria-label={t('settings.theme')} title={t('settings.theme')} onClick={cycleTheme}>
        <ThemeIcon size={16} aria-hidden />
      </IconButton>
      <IconButton
        className="lang-btn"
        aria-label={t('palette.lang')}
        title={t('palette.lang')}
        onClick={() => setLang(other)}
      >
        {other === 'ar' ? 'ع' : 'EN'}
      </IconButton>
      {panels.settings && (
        <IconButton
          aria-label={t('rail.settings')}
          title={t('rail.settings')}
          onClick={() => setSettings(true)}
        >
          <Settings size={16} aria-hidden />
        </IconButton>
      )}
    </>
  )
}
