/*
 * Builds the overflow menu of one skill and hands each choice to a callback from the parent. An
 * entry in the table carries the name of its callback, so the component looks the handler up by
 * that name and holds no logic of its own. The scope picks the table: a builtin skill gets inspect
 * and duplicate, the latter under another label, while the others get the whole list.
 */
import { Copy, Ellipsis, Eye, Pencil, Trash2 } from 'lucide-react'
import type { SkillScope } from '../../../../shared/learned/skills.ts'
import { useT } from '../../../hooks/useT.ts'
import { IconButton } from '../../ui/Button.tsx'
import { Menu, MenuItem } from '../../ui/Menu.tsx'

export interface SkillActions {
  onInspect: () => void
  onEdit: () => void
  onDuplicate: () => void
  onDelete: () => void
}

/**
 * The order matters beyond display: BUILTIN_ITEMS takes entries 0 and 2 by position, so moving a
 * row here changes what a builtin skill offers.
 */
const ITEMS = [
  { act: 'onInspect', label: 'skills.action.inspect', Icon: Eye },
  { act: 'onEdit', label: 'skills.action.edit', Icon: Pencil },
  { act: 'onDuplicate', label: 'skills.action.duplicate', Icon: Copy },
  { act: 'onDelete', label: 'skills.delete', Icon: Trash2 },
] as const

/** What ships with the program can be looked at and copied. */
const BUILTIN_ITEMS = [ITEMS[0], { ...ITEMS[2], label: 'skills.fork' }]

export function SkillActionsMenu({ scope, ...actions }: SkillActions & { scope: SkillScope }) {
  const t = useT()
  const more = t('skills.more')
  return (
    <Menu
      label={more}
      button={(isOpen, toggle) => (
        <IconButton
          aria-label={more}
          title={more}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={toggle}
        >
          <Ellipsis size={15} aria-hidden />
        </IconButton>
      )}
    >
      {(scope === 'builtin' ? BUILTIN_ITEMS : ITEMS).map(({ act, label, Icon }) => (
        <MenuItem key={label} icon={<Icon size={14} aria-hidden />} onClick={actions[act]}>
          {t(label)}
        </MenuItem>
      ))}
    </Menu>
  )
}
