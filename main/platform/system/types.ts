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
}

/** Holds one short text for this user. */
export interface SecretStore {
  name: string
  /** Null when nothing has been stored yet. Rejects when the store can't be read: nothing may be written then. */
  read(): Promise<string | null>
  write(secret: string): Promise<void>
}
