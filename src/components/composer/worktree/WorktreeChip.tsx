/*
 * Draws the chip that tells where the conversation works and opens the worktree menu. Everything
 * it shows comes from the store, so pinning or unpinning redraws it. It is hidden while no folder
 * is open, and the menu's code is loaded separately.
 */
import { ChevronDown, FolderTree, GitBranch } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { pickLang } from '../../../i18n/translator.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { lazySurface } from '../../ui/lazySurface.tsx'
import { Popover } from '../Popover.tsx'

const WorktreeMenu = lazySurface(async () => (await import('./WorktreeMenu.tsx')).WorktreeMenu)

/** Where this conversation works: in the open folder, or on a branch of its own beside it. */
export function WorktreeChip() {
  const t = useT()
  const language = useAppStore((s) => s.settings.language)
  const workspace = useAppStore((s) => s.workspace)
  // Undefined without a session as well as without a pin; both show the main tree.
  const pinned = useAppStore((s) => s.session?.worktree)
  if (!workspace) return null
  const where = pickLang(language, { en: 'Running in worktree', ar: 'تعمل داخل شجرة العمل' })
  const Icon = pinned ? GitBranch : FolderTree
  return (
    <Popover
      label={t('wt.menu')}
      name={pinned ? `${where}: \u2066${pinned.name} (${pinned.branch})\u2069` : t('wt.chipMain')}
      className={pinned ? 'worktree-chip is-pinned' : 'worktree-chip'}
      content={WorktreeMenu}
    >
      <Icon size={13} aria-hidden />
      {pinned ? (
        <bdi dir="ltr">{pinned.name}</bdi>
      ) : (
        <span className="composer-word">{t('wt.chipMain')}</span>
      )}
      <ChevronDown size={12} aria-hidden />
    </Popover>
  )
}
