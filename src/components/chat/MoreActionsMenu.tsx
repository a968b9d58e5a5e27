/*
 * Draws a button that opens a menu of commands for the conversation. Each pair in ACTIONS becomes
 * one CommandItem, and Menu hands its open state and toggle to the function that draws the button,
 * so none of it is kept here.
 */
import { Ellipsis } from 'lucide-react'
import type { CommandId } from '../../commands/table.ts'
import { useT } from '../../hooks/useT.ts'
import type { Text } from '../../i18n/dictionary.ts'
import { IconButton } from '../ui/Button.tsx'
import { CommandItem } from '../ui/CommandItem.tsx'
import { Menu } from '../ui/Menu.tsx'

/** In the menu's order, each with what it is called here. */
const ACTIONS = {
  recap: 'chat.recap',
  exportPage: 'chat.export.html',
  reviewRun: 'chat.reviewRun',
  'view:skills': 'chat.skills',
  compact: 'chat.compact',
} satisfies { [Id in CommandId]?: Text }

/** What can be done with the conversation, besides talking. */
export function MoreActionsMenu() {
  // Object.entries widens the ids to plain strings, hence the cast below; `satisfies` has already
  // checked them in the table.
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
      {Object.entries(ACTIONS).map(([id, label]) => (
        <CommandItem key={id} id={id as CommandId} label={label} />
      ))}
    </Menu>
  )
}
