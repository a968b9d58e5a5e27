/*
 * Puts the plus button into the composer and hands Popover the menu it unfolds. The menu's module
 * is imported lazily, so it is not loaded together with this one.
 */
import { Plus } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { lazySurface } from '../../ui/lazySurface.tsx'
import { Popover } from '../Popover.tsx'

const AttachPopover = lazySurface(async () => (await import('./AttachPopover.tsx')).AttachPopover)

/** What can be added to the message. */
export function AttachMenu() {
  const t = useT()
  return (
    <Popover label={t('chat.attach.menu')} content={AttachPopover}>
      <Plus size={16} aria-hidden />
    </Popover>
  )
}
