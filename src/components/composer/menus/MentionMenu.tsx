/*
 * Offers the files and folders that match the letters behind "@". The draft gives the letters and
 * the store the tree; the chosen path is written back into the draft, and ChoiceMenu handles keys
 * and pointer.
 */
import { File, Folder } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { setDraftText, useDraft } from '../../../store/conversation/draft.ts'
import { focusEnd } from '../field.ts'
import { ChoiceMenu } from './ChoiceMenu.tsx'
import { matchingMentions, mentionable, mentionToken, withMention } from './mentions.ts'

/** The files of the folder, after "@". */
export function MentionMenu() {
  const t = useT()
  const text = useDraft((s) => s.text)
  // mentionable hands back the same array for the same tree, so other store changes do not render
  // the menu again.
  const entries = useAppStore((s) => mentionable(s.fileTree))
  const choices = matchingMentions(entries, mentionToken(text) ?? '').map((entry) => {
    const Icon = entry.isFolder ? Folder : File
    return {
      id: entry.path,
      row: (
        <>
          <Icon size={13} aria-hidden />
          <bdi dir="ltr">{entry.path}</bdi>
        </>
      ),
      choose() {
        // The blank that withMention puts behind the path ends the token, and with it this menu.
        setDraftText(withMention(text, entry))
        focusEnd()
      },
    }
  })
  return <ChoiceMenu label={t('comp.mentions')} choices={choices} />
}
