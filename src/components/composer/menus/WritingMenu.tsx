/*
 * Decides from the draft which menu floats above the field, if any, and loads that menu's code
 * when it is first needed.
 */
import { isSlashToken } from '../../../commands/find.ts'
import { useDraft } from '../../../store/conversation/draft.ts'
import { lazySurface } from '../../ui/lazySurface.tsx'
import { mentionToken } from './mentions.ts'

const SlashMenu = lazySurface(async () => (await import('./SlashMenu.tsx')).SlashMenu)
const MentionMenu = lazySurface(async () => (await import('./MentionMenu.tsx')).MentionMenu)

/** What helps to finish the word that is being typed: commands after "/", files after "@". */
export function WritingMenu() {
  // Selects the menu and not the text, so further letters of the same word do not render this
  // again.
  const Menu = useDraft(({ text, closedFor }) => {
    if (text === closedFor) return null
    if (text && isSlashToken(text)) return SlashMenu
    // A bare "@" gives an empty string, which still opens the menu; only undefined means no token.
    return mentionToken(text) === undefined ? null : MentionMenu
  })
  return (
    Menu && (
      <div className="composer-float">
        <Menu />
      </div>
    )
  )
}
