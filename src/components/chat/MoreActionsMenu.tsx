import { Ellipsis, FoldVertical, GraduationCap } from 'lucide-react'
import { useViewOpener } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { IconButton } from '../ui/Button.tsx'
import { Menu, MenuItem } from '../ui/Menu.tsx'

/** What can be done with the conversation, besides talking. */
export function MoreActionsMenu() {
  const t = useT()
  const running = useAppStore((s) => s.running)
  const { sendMessage } = useAppStore.getState()
  const openSkills = useViewOpener()('skills')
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
      {openSkills && (
        <MenuItem icon={<GraduationCap size={14} aria-hidden />} onClick={openSkills}>
          {t('chat.skills')}
        </MenuItem>
      )}
      <MenuItem
        icon={<FoldVertical size={14} aria-hidden />}
        onClick={running ? undefined : () => void sendMessage('/compact')}
      >
        {t('chat.compact')}
      </MenuItem>
    </Menu>
  )
}
