import { withTimeout } from '../shared/base/async.ts'
import { APP_VERSION } from '../shared/base/version.ts'
import { restoreMutants } from './agent/gates/mutation/restore.ts'
import { serveRenderer } from './app/page/serve.ts'
import { initShortcut } from './app/shortcut.ts'
import { runSteps, type Step } from './app/steps.ts'
import { destroyTray, initTray } from './app/tray.ts'
import { pinStableUserData, refuseWithoutUserData } from './app/userData.ts'
import { createWindow, loadPage } from './app/window/main.ts'
import { createDesktopPlatform } from './platform/desktop.ts'
import { platform, setPlatform } from './platform/index.ts'
import { clearOldParts } from './services/files/part.ts'
import { ensureAppDataRoot } from './services/files/roots.ts'
import { initLog, logLine, logPath, setLogLevel } from './services/log/log.ts'
import { getSettings } from './services/settings/store.ts'
import { showWindow } from './services/showWindow.ts'

/** Before anything else: whatever follows may ask for a folder or write to the log. */
const LOAD: Step[] = [
  ['desktop', () => setPlatform(createDesktopPlatform(logLine))],
  ['user data', pinStableUserData],
  ['folder', refuseWithoutUserData],
  ['log', () => initLog(platform().paths.userData())],
]

/** Settles when the first page has loaded. */
let pageLoaded = () => {}
const firstLoad = new Promise<void>((resolve) => {
  pageLoaded = resolve
})

/** The engine and its packages are most of the program. They are read while the browser starts. */
const answers = () => import('./app/answers.ts')

/** The browser takes a second to start, so it comes first. Its page comes last: what it asks for is ready by then. */
const READY: Step[] = [
  ['page server', () => serveRenderer()],
  ['boot line', () => logLine('info', 'boot', bootLine())],
  ['window', () => createWindow(endPageWork, joinDesktop)],
  ['keystore', () => platform().keystore.load()],
  ['log level', () => setLogLevel(getSettings().logs.level)],
  ['allowed folder', ensureAppDataRoot],
  ['unfinished files', clearOldParts],
  ['mutated files', restoreMutants],
  ['hub', async () => (await answers()).answerPage()],
  ['page', loadPage],
  ['updates', async () => (await answers()).scheduleAutoCheck()],
  ['MCP servers', async () => (await answers()).startServers(firstLoad)],
  ['control API', async () => (await answers()).initApiServer()],
  ['phone', async () => (await answers()).initRemoteServer()],
  ['schedule', async () => (await answers()).initScheduleService()],
]

/** When the window is closed. */
const QUIT: Step[] = [
  ['control API', async () => (await answers()).stopApiServer()],
  ['phone', async () => (await answers()).stopRemoteServer()],
  ['conversations', async () => (await answers()).conversationsSaved()],
  ['agent', async () => withTimeout((await answers()).endAgentWork(), 3_000, 'the run did not end in time')],
  ['schedule', async () => (await answers()).shutdownScheduleService()],
  // Behind the run, which could start others.
  ['MCP servers', async () => (await answers()).stopMcp()],
  ['background processes', async () => (await answers()).stopAll()],
  ['code', async () => (await answers()).stopCode()],
  ['terminals', async () => (await answers()).disposeAll()],
  ['development server', async () => (await answers()).devStop()],
]

await runSteps(LOAD)
if (await platform().singleInstance(() => void showWindow())) {
  process.on('uncaughtException', (error) => logLine('error', 'main', `uncaughtException: ${traceOf(error)}`))
  process.on('unhandledRejection', (reason) =>
    logLine('error', 'main', `unhandledRejection: ${traceOf(reason)}`),
  )
  platform().onQuit({ begins: destroyTray, stops: () => runSteps(QUIT) })
  await runSteps(READY)
} else {
  platform().exit(0)
}

/** What the desktop has for us is read behind the first page, which should not wait for it. */
function joinDesktop(): void {
  pageLoaded()
  void runSteps([
    ['tray', initTray],
    ['shortcut', initShortcut],
  ])
}

async function endPageWork(): Promise<void> {
  const work = await answers()
  work.endPageWork()
}

function bootLine(): string {
  const log = logPath() ?? 'unavailable'
  return `starting VAVEDI v${APP_VERSION} | userData=${platform().paths.userData()} | log=${log}`
}

function traceOf(thrown: unknown): string {
  return thrown instanceof Error ? thrown.stack || thrown.message : String(thrown)
}
