import type { MenuAction } from '../../shared/bridge/pushes.ts'
import { keyName } from '../lib/keyName.ts'
import { MOD_KEY } from '../lib/platform.ts'
import type { Keys } from './command.ts'
import { COMMANDS, type CommandId } from './table.ts'

/** The window's own menu. It hears the keys that the page has no use for. */
export const MENU: Readonly<Record<MenuAction, CommandId>> = {
  'open-folder': 'openFolder',
  'new-session': 'newSession',
  'toggle-terminal': 'toggleTerminal',
  'toggle-preview': 'togglePreview',
  palette: 'openPalette',
  settings: 'openSettings',
}

const IDS = Object.keys(COMMANDS) as CommandId[]

/** A command that the user has written, with what follows its word. */
export interface Typed {
  id: CommandId
  argument: string
}

/** The command of a message that begins with "/word". The engine decides what any other word means. */
export function commandOf(text: string): Typed | undefined {
  const [typed = '', word = ''] = text.match(/^\/(\S+)/) ?? []
  const id = word && IDS.find((one) => COMMANDS[one].slash === word.toLowerCase())
  return id ? { id, argument: text.slice(typed.length).trim() } : undefined
}

/** Whether a command word is being typed, and nothing behind it yet. */
export const isSlashToken = (text: string): boolean => /^\/\S*$/.test(text)

export function pressedCommand(event: KeyboardEvent): CommandId | undefined {
  if (!event.ctrlKey && !event.metaKey) return undefined
  // With AltGr, some systems report Control too, and the key writes a sign.
  if (event.getModifierState('AltGraph')) return undefined
  const key = keyName(event)
  return IDS.find((id) => fits(COMMANDS[id].keys, key, event.shiftKey))
}

/** The command's keys as they stand on their caps: "Ctrl+Shift+F". */
export function capsOf(id: CommandId): string | undefined {
  const { keys } = COMMANDS[id]
  return keys && [MOD_KEY, ...(keys.shift ? ['Shift'] : []), keys.key.toUpperCase()].join('+')
}

function fits(keys: Keys | undefined, pressed: string, shift: boolean): boolean {
  if (!keys || (keys.shift !== undefined && keys.shift !== shift)) return false
  return keys.key === (keys.small ? pressed : pressed.toLowerCase())
}
