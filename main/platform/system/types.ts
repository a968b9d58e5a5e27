import type { Display, Surroundings } from '../surroundings.ts'
import type { Done, FileFilter, Question } from '../types.ts'

/** What an operating system offers by way of its own programs. Any of it may reject; the caller falls back. */
export interface System {
  pickFolder(): Promise<string | null>
  saveFile(title: string, suggestedPath: string, filters: FileFilter[]): Promise<string | null>
  ask(question: Question): Promise<number>
  errorBox(title: string, text: string): Promise<void>
  /** With the program that the user has chosen for it. */
  open(pathOrUrl: string): Promise<Done>
  reveal(path: string): Promise<Done>
  trash(path: string): Promise<Done>
  secrets: SecretStore
  /** Read when it is first used: the first page should not wait for its packages. */
  surroundings(): Promise<SystemSurroundings>
}

/** Holds one short text for this user. */
export interface SecretStore {
  name: string
  /** Null when nothing has been stored yet. Rejects when the store can't be read: nothing may be written then. */
  read(): Promise<string | null>
  write(secret: string): Promise<void>
}

/** What the system has around a window. All of it settles within seconds; it may reject. */
export interface SystemSurroundings
  extends Pick<
    Surroundings,
    'notify' | 'notificationState' | 'tray' | 'globalShortcut' | 'clipboard' | 'launch'
  > {
  /** A PNG of what this display shows, pixel by pixel. */
  capture(display: Display): Promise<Buffer>
  /** What these processes take of the memory. */
  memoryOf(pids: number[]): Promise<number>
  /** Takes the window of a process off the screen and out of the lists of windows. False where there is no way. */
  hideWindow(pid: number): Promise<boolean>
  /** Brings it back, and to the front. False where only the browser can. */
  showWindow(pid: number): Promise<boolean>
}
