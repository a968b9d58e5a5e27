import type { LucideIcon } from 'lucide-react'
import type { Text } from '../i18n/dictionary.ts'
// Types are all that commands take from the store: it asks them what a typed word means, so they stand below it.
import type { AppStore } from '../store/appStore.ts'

/** Something that the user can tell the program to do. */
export interface Command {
  /** What every list calls it. */
  label: Text
  icon: LucideIcon
  /** Works in the whole window. */
  keys?: Keys
  /** Typed as "/word". What follows it is the argument. */
  slash?: string
  /** The view, panel or dialog that it opens. Where the window has none, the command is not offered. */
  opens?: Surface
  /** False while it makes no sense, such as compacting during a run. */
  when?(store: AppStore): boolean
  run(store: AppStore, argument: string): unknown
}

/** Pressed with Control or Command. */
export interface Keys {
  key: string
  /** Held, or not held. Without a word on it, both will do. */
  shift?: boolean
  /** Only the small letter: with Shift or Caps Lock, the key means something else. */
  small?: true
}

type Surface =
  | 'modelPicker'
  | 'palette'
  | 'preview'
  | 'search'
  | 'settings'
  | 'shortcuts'
  | 'skills'
  | 'terminal'
  | 'workspace'
