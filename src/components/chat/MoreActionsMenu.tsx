import { Ellipsis } from 'lucide-react'
import type { CommandId } from '../../commands/table.ts'
import { useT } from '../../hooks/useT.ts'
import { IconButton } from '../ui/Button.tsx'
import { CommandItem } from '../ui/CommandItem.tsx'
import { Menu } from '../ui/Menu.tsx'

const ACTIONS: readonly CommandId[] = ['openSkills', 'compact']

/** What can be done with the conversation, besides talking. */
export function MoreActionsMenu() {
  const t = useT()
  return (
    <Menu
      label={t('chat.more')}
      button={(isOpen, toggle) => (
        <IconButton
          active={isOpen}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          aria-label={t('chat.more')}
          title={t('chat.more')}
          onClick={toggle}
        >
          <Ellipsis size={15} aria-hidden />
        </IconButton>
      )}
    >
      {ACTIONS.map((id) => (
        <CommandItem key={id} id={id} />
      ))}
    </Menu>
  )
}
