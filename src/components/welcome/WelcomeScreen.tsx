/*
 * Builds the start page from parts that take no props: a greeting, the ways to begin with the
 * model and permission steps, the recent folders, one main button and a footer. Each part reads
 * the store for itself, so the page above them passes nothing down. Actions are taken from the
 * store's current state and called on click. The first import is there for its side effect, which
 * adds text tables to the dictionary.
 */
import './texts.ts'
import { ChevronRight, Cpu, FolderOpen, type LucideIcon, ShieldCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { useModelPicker, useSurfaces } from '../../hooks/surfaces.ts'
import { useT, useText } from '../../hooks/useT.ts'
import { shortProviderLabel } from '../../lib/format/provider.ts'
import { leafName } from '../../lib/paths.ts'
import { MOD_KEY } from '../../lib/platform.ts'
import { useAppStore } from '../../store/appStore.ts'
import lanternNight from '../icons/lanternNight.svg'
import { BrandMark } from '../ui/BrandMark.tsx'
import { Button } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'
import { Kbd, SectionTitle, Stamp } from '../ui/marks.tsx'
import { Brand } from './Brand.tsx'
import { WELCOME_CHIPS } from './capabilities.ts'
import { QuickStart } from './QuickStart.tsx'

/** What stands in place of the work while no folder is open. */
export function WelcomeScreen() {
  const t = useT()
  return (
    <main className="welcome">
      <div className="welcome-page">
        <Head />
        <section aria-label={t('welcome.quick.title')}>
          <SectionTitle title={t('welcome.quick.title')} />
          <QuickStart />
          <SetUp />
        </section>
        <Recent />
        <Enter />
        <Foot />
      </div>
    </main>
  )
}

function Head() {
  const t = useT()
  // A chip's hint may be a key or a pair of texts, so it goes through text; its label is a plain
  // key and goes through t.
  const text = useText()
  return (
    <header className="welcome-head">
      <Brand />
      <h1>{t('welcome.title')}</h1>
      <p>{t('welcome.sub')}</p>
      <div className="welcome-chips">
        {WELCOME_CHIPS.map(({ label, hint }) => (
          <Stamp key={label} title={text(hint)}>
            {t(label)}
          </Stamp>
        ))}
      </div>
    </header>
  )
}

/** Who answers, and how much it may do. */
function SetUp() {
  const t = useT()
  const { panels } = useSurfaces()
  // Selects the whole settings object, so both steps follow a change of model or mode at once.
  const { model, permissionMode } = useAppStore((s) => s.settings)
  const pickModel = useModelPicker()
  // Read without subscribing: an action is called, not drawn, so no redraw has to follow it.
  const { setSettings } = useAppStore.getState()
  return (
    <div className="welcome-steps">
      <Step icon={Cpu} title={t('welcome.wt.model')} onClick={pickModel}>
        <bdi dir="ltr">
          {shortProviderLabel(model.provider)} · <code>{model.model}</code>
        </bdi>
      </Step>
      <Step
        icon={ShieldCheck}
        title={t('onboard.step.security')}
        onClick={panels.settings && (() => setSettings(true, 'security'))}
      >
        {t(`tb.mode.${permissionMode}`, permissionMode)}
      </Step>
    </div>
  )
}

interface StepProps {
  icon: LucideIcon
  title: string
  /**
   * Has to be passed even when it is undefined, so a caller can't forget it by accident. Without a
   * handler, Step disables its button and leaves out the arrow, as happens to the security step
   * when there is no settings panel.
   */
  onClick: (() => void) | undefined
  children: ReactNode
}

const Step = ({ icon: Icon, title, onClick, children }: StepProps) => (
  <button type="button" className="aurora-panel welcome-step" disabled={!onClick} onClick={onClick}>
    <Icon size={16} strokeWidth={1.7} aria-hidden />
    <strong>{title}</strong>
    <span>{children}</span>
    {onClick && <ChevronRight size={14} className="points" aria-hidden />}
  </button>
)

/**
 * The stored list may be longer than what is drawn: of seven paths, the slice keeps the first six.
 */
const SHOWN = 6

/**
 * Keeps the stored order and does no sorting. The path is the key of its row, so the list must not
 * hold the same path twice. An empty list gets an empty state with its own button for choosing a
 * folder.
 */
function Recent() {
  const t = useT()
  const paths = useAppStore((s) => s.settings.recentPaths)
  const { openWorkspace, openFolderDialog } = useAppStore.getState()
  return (
    <section aria-label={t('welcome.recent')}>
      <SectionTitle title={t('welcome.recent')}>
        <span className="hint">{t('ck.recent.sub')}</span>
      </SectionTitle>
      {paths.length === 0 ? (
        <EmptyState
          icon={<img src={lanternNight} width={168} height={116} alt="" />}
          title={t('welcome.noRecent')}
          sub={t('ck.recent.empty.sub')}
        >
          <Button onClick={() => void openFolderDialog()}>
            <FolderOpen size={14} aria-hidden />
            {t('welcome.open')}
          </Button>
        </EmptyState>
      ) : (
        <ul className="welcome-recent">
          {paths.slice(0, SHOWN).map((path) => (
            <li key={path}>
              <button
                type="button"
                className="aurora-panel"
                title={path}
                onClick={() => void openWorkspace(path)}
              >
                <FolderOpen size={17} strokeWidth={1.7} aria-hidden />
                <strong dir="auto">{leafName(path)}</strong>
                <code dir="ltr">{path}</code>
                <span>{t('welcome.recent.open')}</span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

/** Back to the latest project, else to a first one. */
function Enter() {
  const t = useT()
  // Undefined when the list is empty, and that decides both the tooltip and the click. With '/a'
  // and '/b' stored, the button opens '/a'; with nothing stored, it asks for a folder.
  const latest = useAppStore((s) => s.settings.recentPaths[0])
  const { openWorkspace, openFolderDialog } = useAppStore.getState()
  return (
    <Button
      variant="primary"
      className="enter-btn"
      title={latest && t('welcome.launchHint')}
      onClick={() => void (latest ? openWorkspace(latest) : openFolderDialog())}
    >
      {t('onboard.enter')}
    </Button>
  )
}

function Foot() {
  const t = useT()
  // The shortcut hint is also a button for the palette, so it is drawn just where that panel
  // exists. The note beside it stays either way.
  const { panels } = useSurfaces()
  const { setPalette } = useAppStore.getState()
  return (
    <footer className="welcome-foot">
      {panels.palette && (
        <button type="button" onClick={() => setPalette(true)}>
          <Kbd>{MOD_KEY} K</Kbd>
          {t('welcome.hint.palette')}
        </button>
      )}
      <span>
        <BrandMark size={14} />
        {t('welcome.local')}
      </span>
    </footer>
  )
}
