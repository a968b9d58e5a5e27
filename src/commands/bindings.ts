import { pushKeyLayer } from '../lib/keyLayers.ts'
import { keyName } from '../lib/keyName.ts'
import { useAppStore } from '../store/appStore.ts'
import { isThere, runCommand } from './run.ts'
import type { CommandId } from './table.ts'

/** What the user has chosen, by action: "Ctrl+Shift+L". */
export type Bindings = Readonly<Record<string, string>>

interface Action {
  command: CommandId
  /** Until the user chooses others. */
  keys: string
  /** The window hears these keys by itself, also when the user has added others. */
  isStock?: true
}

const actions = {
  'toggle-settings': { command: 'toggleSettings', keys: 'Ctrl+,', isStock: true },
  'new-session': { command: 'newSession', keys: 'Ctrl+N', isStock: true },
  'focus-composer': { command: 'focusComposer', keys: 'Ctrl+Shift+L' },
  'toggle-sidebar': { command: 'toggleSidebar', keys: 'Ctrl+B', isStock: true },
  'toggle-theme': { command: 'nextTheme', keys: 'Ctrl+Alt+T' },
  'stop-run': { command: 'stopRun', keys: 'Ctrl+.' },
} satisfies Record<string, Action>

/** By the names under which the settings keep them. */
export type ActionId = keyof typeof actions

/** The commands whose keys the user can choose. Of two with the same keys, the upper one has them. */
export const REBINDABLE_ACTIONS: Readonly<Record<ActionId, Action>> = actions

/** Those that this window can do. */
export const offeredActions = (): ActionId[] =>
  (Object.keys(actions) as ActionId[]).filter((id) => isThere(actions[id].command, useAppStore.getState()))

/** The keys that the user has chosen. What could not be pressed without writing a letter counts as none. */
export function ownShortcut(bindings: Bindings, id: ActionId): string | undefined {
  const keys = String(bindings[id] ?? '').trim()
  return /^(Ctrl|Alt)\+.|^(Shift\+)?F\d{1,2}$/.test(keys) ? keys : undefined
}

export const effectiveShortcut = (bindings: Bindings, id: ActionId): string =>
  ownShortcut(bindings, id) ?? REBINDABLE_ACTIONS[id].keys

/** Who gets these keys before the window's own commands are asked. What the user has chosen comes before any default. */
export function actionOf(keys: string, bindings: Bindings): ActionId | undefined {
  const offered = offeredActions()
  return (
    offered.find((id) => ownShortcut(bindings, id) === keys) ??
    offered.find((id) => {
      const { keys: usual, isStock } = REBINDABLE_ACTIONS[id]
      return !isStock && usual === keys && !ownShortcut(bindings, id)
    })
  )
}

const CAPS: Readonly<Record<string, string>> = {
  ' ': 'Space',
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
  ArrowUp: 'Up',
  ArrowDown: 'Down',
  Escape: 'Esc',
  Delete: 'Del',
}

const NO_KEYS = new Set([
  '',
  'Control',
  'Shift',
  'Alt',
  'Meta',
  'AltGraph',
  'CapsLock',
  'Dead',
  'Unidentified',
])

/** "Ctrl+Shift+L", or nothing for a press that writes a letter or only holds a key for the next. */
export function keyComboOf(event: KeyboardEvent): string | undefined {
  const key = keyName(event)
  if (NO_KEYS.has(key) || event.getModifierState('AltGraph')) return undefined
  const ctrl = event.ctrlKey || event.metaKey
  if (!ctrl && !event.altKey && !/^F\d{1,2}$/.test(key)) return undefined
  const cap = CAPS[key] ?? (key.length === 1 ? key.toUpperCase() : key)
  return [ctrl && 'Ctrl', event.altKey && 'Alt', event.shiftKey && 'Shift', cap].filter(Boolean).join('+')
}

const runShortcutAction = (id: ActionId): Promise<void> =>
  runCommand(REBINDABLE_ACTIONS[id].command, useAppStore.getState())

/** Below all dialogs and popovers, so it has to be there before the first of them. Gives back the function that ends it. */
export const installShortcutDispatcher = (): (() => void) =>
  pushKeyLayer((event) => {
    const keys = keyComboOf(event)
    const id = keys && actionOf(keys, useAppStore.getState().settings.shortcuts)
    if (!id) return undefined
    // Held down, it comes again and again.
    if (!event.repeat) void runShortcutAction(id)
    return 'take'
  })
