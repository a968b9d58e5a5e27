import type { MenuAction } from '../../shared/bridge/pushes.ts'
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

/** The command of a message that begins with "/word". The engine decides what any other word means. */
export function typedCommand(text: string): { id: CommandId; argument: string } | undefined {
  const [typed = '', word = ''] = text.match(/^\/(\S+)/) ?? []
  const id = word && IDS.find((one) => COMMANDS[one].slash === word.toLowerCase())
  return id ? { id, argument: text.slice(typed.length).trim() } : undefined
}

export function pressedCommand(event: KeyboardEvent): CommandId | undefined {
  if (!event.ctrlKey && !event.metaKey) return undefined
  const key = latinKey(event)
  return IDS.find((id) => fits(COMMANDS[id].keys, key, event.shiftKey))
}

function fits(keys: Keys | undefined, pressed: string, shift: boolean): boolean {
  if (!keys || (keys.shift !== undefined && keys.shift !== shift)) return false
  return keys.key === (keys.small ? pressed : pressed.toLowerCase())
}

/** What the key writes; its place on the keyboard counts while that writes Arabic or another script. */
function latinKey({ key, code, shiftKey }: KeyboardEvent): string {
  if (/^[ -~]+$/.test(key) || !code.startsWith('Key')) return key
  const letter = code.slice('Key'.length)
  return shiftKey ? letter : letter.toLowerCase()
}
