import type { LucideIcon } from 'lucide-react'
import type { Text } from '../i18n/dictionary.ts'
// Types are all that the table takes from the store: that asks it what a typed word means, so it stands below.
import type { AppStore } from '../store/appStore.ts'
import type { Surface } from '../store/state/view.ts'
import { tell } from '../store/tell.ts'

/** Something that the user can tell the program to do. */
export interface Command {
  /** What every list calls it. */
  label: Text
  icon: LucideIcon
  /** Works in the whole window. The caps "Ctrl+Shift+F" are written from it. */
  keys?: Keys
  /** Typed as "/word". What follows it is the argument. */
  slash?: string
  /** The pictures beside a typed word go with it. Other commands leave them where they are. */
  takesImages?: true
  /** Not offered while the window has no such view, panel or dialog. */
  opens?: Surface
  /** False when it makes no sense now, such as compacting during a run. */
  when?(store: AppStore): boolean
  run: Run
}

/** Gets the store as it is at that moment. After an await, `store.now()` has the values. */
export type Run = (store: AppStore, argument: string, images: string[], offers: Offers) => unknown

/** Whether a typed word does something now. For a command that speaks of the others. */
export type Offers = (word: string) => boolean

/** Pressed with Control or Command. */
export interface Keys {
  key: string
  /** Held, or not held. Without a word on it, both will do. */
  shift?: boolean
  /** Only the small letter: with Shift or Caps Lock, the key means something else. */
  small?: true
}

/** What needs more than a line: in a file of its own, fetched when it is first run. It exports `run`, or this name. */
export const later =
  <Name extends string = 'run'>(load: () => Promise<Record<Name, Run>>, name = 'run' as Name): Run =>
  async (...call) =>
    (await load())[name](...call)

/** What needs an open folder. Without one, the user is told. */
export const inFolder =
  (run: Run): Run =>
  (store, ...call) =>
    store.workspace ? run(store, ...call) : tell(store.now, 'Open a folder first', 'افتح مجلداً أولاً')
