import { sendWindowEvent } from '../lib/windowEvents.ts'
import { type AppStore, useAppStore } from '../store/appStore.ts'
import { DEMO_USAGE, DEMO_WORKSPACE, demoSession } from './demoSession.ts'

/*
 * Prepared screens for tours and pictures, named by the page's address: `onboard-3`, `newproject`, `clone`, `ws` for the
 * conversation alone, and `ws-…` with a file open and one of these.
 */

const withoutChat = () => useAppStore.setState({ chatOpen: false })
const withView = (rail: string) => () => useAppStore.setState({ rail })
const withSettings = (section: string) => (store: AppStore) => store.setSettings(true, section)

const SCREENS: Readonly<Record<string, (store: AppStore) => unknown>> = {
  'ws-editor': withoutChat,
  'ws-terminal'(store) {
    withoutChat()
    return store.toggleTerminal()
  },
  'ws-palette': (store) => store.setPalette(true),
  'ws-settings': withSettings('general'),
  'ws-settings-providers': withSettings('providers'),
  'ws-settings-models': withSettings('models'),
  'ws-settings-apiserver': withSettings('apiServer'),
  'ws-settings-agent': withSettings('agent'),
  'ws-settings-preview': withSettings('preview'),
  'ws-usage': withView('usage'),
  'ws-git': withView('git'),
  'ws-sessions': withView('sessions'),
  'ws-mcp': withView('mcp'),
  'ws-search': () => sendWindowEvent('varova:open-search'),
  'ws-shortcuts': (store) => store.setShortcuts(true),
  'ws-preview'(store) {
    withoutChat()
    return store.startStaticPreview(DEMO_WORKSPACE)
  },
}

/** Comes up as always, and then goes to the screen. Nothing of it is saved but the folder, as with any other. */
export async function showDemo(screen: string, language: string, mount: () => void): Promise<void> {
  const isOnboarding = screen.startsWith('onboard')
  const isWorkspace = /^ws(-|$)/.test(screen)
  const openDialog = () =>
    useAppStore.setState({
      ...(screen === 'newproject' && { newProjectOpen: true }),
      ...(screen === 'clone' && { cloneOpen: true }),
    })
  changeSettings({
    language,
    onboardingDone: !isOnboarding,
    ...(isWorkspace && { recentPaths: [] }),
  })
  useAppStore.setState({ booted: true })
  if (isOnboarding) {
    localStorage.setItem('varova.onboarding.step', String(stepOf(screen)))
    useAppStore.setState({ onboardingOpen: true })
  } else openDialog()
  mount()

  await useAppStore.getState().init()
  if (isOnboarding) return
  // A home that was never used would ask its newcomer first.
  changeSettings({ onboardingDone: true })
  useAppStore.setState({ onboardingOpen: false })
  openDialog()
  if (isWorkspace) await loadDemoSession(screen)
}

/** On the page alone. */
const changeSettings = (changes: Partial<AppStore['settings']>) =>
  useAppStore.setState(({ settings }) => ({ settings: { ...settings, ...changes } }))

/** "onboard-3" is the third of five. */
const stepOf = (screen: string): number =>
  Math.min(5, Math.max(1, Number.parseInt(screen.split('-')[1] ?? '1', 10) || 1))

async function loadDemoSession(screen: string): Promise<void> {
  const store = useAppStore.getState()
  await pause(400)
  await store.openWorkspace(DEMO_WORKSPACE)
  // Whatever a fresh folder brings is there by then.
  await pause(2600)
  const demo = { session: demoSession(Date.now()), sessionUsage: DEMO_USAGE }
  useAppStore.setState(demo)
  if (screen !== 'ws') {
    await store.openFile(`${DEMO_WORKSPACE}/src/signup.ts`).catch(() => {})
    await pause(900)
  }
  await SCREENS[screen]?.(useAppStore.getState())
  // The new conversation of the folder may still come and take its place.
  for (let check = 0; check < 3; check += 1) {
    await pause(700)
    if (!useAppStore.getState().session?.messages.length) useAppStore.setState(demo)
  }
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
