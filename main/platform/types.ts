/** What an operation of the desktop answers when it may fail: it never throws. */
export type Done = { ok: true } | { ok: false; error: string }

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

/** The desktop, as the rest of the main half sees it. Headless until the start-up sets the real one. */
export interface Platform {
  paths: {
    /** Asked for at each use: the start-up pins the folder after the modules have loaded. */
    userData(): string
    home(): string
    downloads(): string
    temp(): string
    /** Folder of a file that ships with the program; a real folder on disk. */
    resources(): string
  }
  /** To the page in the main window. Dropped without one; never throws. */
  send(channel: string, payload: unknown): void
  /** One handler a channel; a second registration is an error. */
  handle(channel: string, handler: RequestHandler): void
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
}
