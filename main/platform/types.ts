import type { HiddenPage, PageOptions, PageReports } from './hidden/types.ts'
import type { Surroundings } from './surroundings.ts'

export type * from './hidden/types.ts'
export type * from './surroundings.ts'

/** What an operation of the desktop returns when it may fail: it never throws. */
export type Done<Result extends object = object> = ({ ok: true } & Result) | { ok: false; error: string }

export type Log = (level: 'debug' | 'info' | 'warn' | 'error', tag: string, text: string) => void

export interface FileFilter {
  name: string
  extensions: string[]
}

export interface Question {
  title: string
  message: string
  detail?: string
  buttons: string[]
  /** Index of the button that has the focus. */
  defaultId: number
  /** The answer when the box is closed, or when no box can be shown. */
  cancelId: number
}

/** Encrypts short texts with a key of the operating system's own store. Synchronous, like the settings. */
export interface Keystore {
  /** Fetches the key. Awaited once, before the settings are first read; until then nothing is available. */
  load(): Promise<void>
  available(): boolean
  /** The store that holds the key, such as "secret-service"; null when there is none. */
  backend(): string | null
  encrypt(text: string): Buffer
  decrypt(bytes: Buffer): string
}

/** Who sent a request over the bridge. */
export interface Sender {
  /** The sending frame's address; the application's own page is `varova://bundle/…`. */
  url: string
  /** The window's own page, not a frame inside it. */
  topFrame: boolean
}

export type RequestHandler = (sender: Sender, ...args: unknown[]) => unknown

export interface PageAnswer {
  status: number
  headers: Record<string, string>
  body: Buffer | string
}

/** Answers every request to `varova://…`. It gets the whole address, percent escapes untouched. */
export type PageHandler = (url: string) => PageAnswer | Promise<PageAnswer>

export interface Bounds {
  x: number
  y: number
  width: number
  height: number
}

/** The members of the page's bridge object, each with its channel. */
export interface BridgeTable {
  requests: Record<string, string>
  /** Requests that no list of the members shows. */
  quiet: Record<string, string>
  pushes: Record<string, string>
  quietPushes: Record<string, string>
}

export interface WindowOptions {
  width: number
  height: number
  minWidth: number
  minHeight: number
  /** Centred without. */
  position?: { x: number; y: number }
  /** Seen, in a shade of it, until the page has painted; such as "#232A2E". */
  background: string
  bridge: BridgeTable
  /** Keys such as "CmdOrCtrl+Shift+V", each with the action that `menu` is then told. */
  accelerators: Record<string, string>
}

export interface LoadFailure {
  code: number
  description: string
  url: string
}

export interface ConsoleMessage {
  level: 'error' | 'warn' | 'info'
  text: string
  source: string
  line: number
}

/** What happens to a window. Handed over when it is created, so that nothing early is missed. */
export interface WindowEvents {
  /** The user, or `close()`, wants the window closed. False keeps it open. */
  closeAsked(): boolean
  /** The window is gone, however it went. Comes once. */
  closed(): void
  /** Moved or resized, by whomever. Comes in bursts. */
  boundsChanged(bounds: Bounds): void
  firstPaint(): void
  loaded(url: string): void
  /** The page itself could not be loaded; frames inside it don't count. */
  loadFailed(failure: LoadFailure): void
  /**
   * The page's document has ended: it was loaded anew, left for another, or its process died. Answers to it, and what
   * is sent to it, end there.
   */
  pageLeft(): void
  /** The page's process died. The window stays; `load` brings a page back in it. */
  pageGone(reason: string, exitCode: number): void
  /** The page stopped answering (false), or answers again (true). */
  answers(responsive: boolean): void
  console(message: ConsoleMessage): void
  /** The script that builds the bridge failed. */
  bridgeFailed(script: string, error: string): void
  /** A key of `accelerators` was pressed and the page had no use for it. */
  menu(action: string): void
}

export interface WindowStatus {
  bounds: Bounds
  minimized: boolean
  maximized: boolean
  /** False while hidden; a minimised window is visible. */
  visible: boolean
  focused: boolean
}

/** The one window that shows the page. Its operations never fail: on a window that is gone they do nothing. */
export interface MainWindow {
  /** `varova://…`, or any other address. Ends in `loaded` or `loadFailed`. */
  load(url: string): void
  reload(ignoreCache: boolean): void
  /** The address of the page; empty before the first `load`. */
  url(): string
  show(): void
  /** Off the screen until `show`, and out of the lists of windows where the system can do that. Its page works on. */
  hide(): void
  /** To the front, whichever program has it now. */
  focus(): void
  /** Into the middle of the main screen. */
  centre(): void
  minimize(): void
  maximize(): void
  /** From minimised to what it was before; from maximised to its normal size. */
  restore(): void
  /** Asks first (`closeAsked`). */
  close(): void
  /** Closes at once, without asking. */
  destroy(): void
  isDestroyed(): boolean
  status(): Promise<WindowStatus>
  /** The script's value, awaited when it is a promise. Rejects when the script throws or no page is there. */
  evaluate(script: string, asGesture?: boolean): Promise<unknown>
  capturePng(): Promise<Buffer>
}

/** The ways out of the program, in the order in which they are taken. */
export interface QuitSteps {
  /** The quit begins; the window is still open. It closes without a question next, once its page has been left. */
  begins?(): void
  /** The window is closed. The process ends when all of these are through, or after five seconds. */
  stops?(): void | Promise<void>
}

/** The desktop, as the rest of the main half sees it. Headless until the start-up sets the real one. */
export interface Platform extends Surroundings {
  paths: {
    /** The folder in which programs keep their settings. */
    appData(): string
    /** Asked for at each use: the start-up pins the folder after the modules have loaded. */
    userData(): string
    home(): string
    /** Where the user keeps what is theirs alone, for the window and the command line. */
    dotFolder(): string
    downloads(): string
    temp(): string
    /** Folder of a file that ships with the program; a real folder on disk. */
    resources(): string
  }
  /** From now on `paths.userData()` returns this folder. */
  setUserData(folder: string): void
  /** True for the first launch. A later one gets false, and the first is told of it. */
  singleInstance(onSecond: () => void): Promise<boolean>

  /** Answers the page's own address from now on. */
  serve(handler: PageHandler): void
  /** Opens the window. There is one at a time: an earlier one is destroyed. */
  createWindow(options: WindowOptions, events: WindowEvents): MainWindow
  /** The window that is open now. Look it up at each use: it changes after a crash. */
  window(): MainWindow | null
  /** To the page in the main window. Dropped without one; never throws. */
  send(channel: string, payload: unknown): void
  /** One handler a channel; a second registration is an error. */
  handle(channel: string, handler: RequestHandler): void

  onQuit(steps: QuitSteps): void
  /** Ends the program in good order. Closing the window doesn't by itself: who created it decides. */
  quit(): void
  /** Ends the process at once, without the steps of `onQuit`. */
  exit(code: number): void

  keystore: Keystore
  pickFolder(): Promise<string | null>
  saveFile(title: string, suggestedPath: string, filters: FileFilter[]): Promise<string | null>
  /** The index of the chosen button. */
  ask(question: Question): Promise<number>
  errorBox(title: string, text: string): Promise<void>
  openExternal(url: string): Promise<Done>
  openPath(path: string): Promise<Done>
  reveal(path: string): Promise<Done>
  trash(path: string): Promise<Done>
  /** Whether hidden pages can be opened, to look at a page or to print it. */
  canOpenPages(): boolean
  /** They share one browser, which starts with the first, and so their cookies. */
  openPage(options: PageOptions, reports?: PageReports): Promise<HiddenPage>
}
