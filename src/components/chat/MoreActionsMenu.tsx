import { Ellipsis, FoldVertical, GraduationCap } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useT } from '../../i18n/hooks.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { useAppStore } from '../../store/appStore.ts'
import { useViewOpener } from '../shell/surfaces.ts'
import { IconButton } from '../ui/Button.tsx'

/** What can be done with the conversation, besides talking. An item without an action is off. */
function useItems() {
  const running = useAppStore((s) => s.running)
  const { sendMessage } = useAppStore.getState()
  const openSkills = useViewOpener()('skills')
  return [
    ...(openSkills ? [{ text: 'chat.skills', icon: GraduationCap, run: openSkills }] : []),
    {
      text: 'chat.compact',
      icon: FoldVertical,
      run: running ? undefined : () => void sendMessage('/compact'),
    },
  ]
}

export function MoreActionsMenu() {
  const t = useT()
  const items = useItems()
  const [isOpen, setIsOpen] = useState(false)
  const menu = useRef<HTMLDivElement>(null)

  useKeyLayer(isOpen, ({ key }) => {
    if (key !== 'Escape') return undefined
    setIsOpen(false)
    return 'take'
  })
  useEffect(() => {
    if (!isOpen) return
    const close = ({ target }: Event) => {
      if (!menu.current?.contains(target as Node)) setIsOpen(false)
    }
    addEventListener('pointerdown', close)
    return () => removeEventListener('pointerdown', close)
  }, [isOpen])

  return (
    <div className="chat-more" ref={menu}>
      <IconButton
        active={isOpen}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        aria-label={t('chat.more')}
        title={t('chat.more')}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Ellipsis size={15} aria-hidden />
      </IconButton>
      {isOpen && (
        <div role="menu" aria-label={t('chat.more')} className="chat-menu">
          {items.map(({ text, icon: Icon, run }) => (
            <button
              key={text}
              type="button"
              role="menuitem"
              disabled={!run}
              onClick={() => {
                setIsOpen(false)
                run?.()
              }}
            >
              <Icon size={14} aria-hidden />
              {t(text)}
            </button>
          ))}
        </div>
      )}
    </div>
  )
}
