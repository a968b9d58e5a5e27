import { isOffered, isThere, runCommand } from '../../commands/run.ts'
import { COMMANDS, type CommandId } from '../../commands/table.ts'
import { useText } from '../../hooks/useT.ts'
import type { Text } from '../../i18n/dictionary.ts'
import { useAppStore } from '../../store/appStore.ts'
import { MenuItem } from './Menu.tsx'

interface CommandItemProps {
  id: CommandId
  /** What this menu alone calls it. */
  label?: Text
}

/** A command in a menu. It is off while it makes no sense, and left out where it leads nowhere. */
export function CommandItem({ id, label = COMMANDS[id].label }: CommandItemProps) {
  const text = useText()
  const shown = useAppStore((s) => isThere(id, s))
  const offered = useAppStore((s) => isOffered(id, s))
  const { icon: Icon } = COMMANDS[id]
  if (!shown) return null
  const run = () => void runCommand(id, useAppStore.getState())
  return (
    <MenuItem icon={<Icon size={14} strokeWidth={1.7} aria-hidden />} onClick={offered ? run : undefined}>
      {text(label)}
    </MenuItem>
  )
}
