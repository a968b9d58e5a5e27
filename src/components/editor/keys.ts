import { editor, KeyCode, KeyMod } from 'monaco-editor/editor'
import type { Keys } from '../../commands/command.ts'
import { COMMANDS } from '../../commands/table.ts'

/** Keys of the window do in the editor what they do elsewhere. It has uses of its own for many of them. */
export function freeWindowKeys(): void {
  const taken = Object.values(COMMANDS).flatMap(({ keys }) => (keys ? codesOf(keys) : []))
  editor.addKeybindingRules(taken.map((keybinding) => ({ keybinding, command: null })))
}

/** As the editor counts them: with Control and with Command, because the window hears both. */
function codesOf({ key, shift, small }: Keys): number[] {
  const code = CODES[key] ?? KeyCode[`Key${key.toUpperCase()}` as keyof typeof KeyCode]
  const plain = shift ? [] : [code]
  const shifted = shift === false || small ? [] : [KeyMod.Shift | code]
  return [...plain, ...shifted].flatMap((pressed) => [KeyMod.CtrlCmd | pressed, KeyMod.WinCtrl | pressed])
}

const CODES: Record<string, KeyCode> = { '`': KeyCode.Backquote, ',': KeyCode.Comma }
