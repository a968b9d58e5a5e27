/*
 * Lays out the row of tools in the composer, in the order in which they are read and reached by
 * the keyboard. The tools get no props here and find their own state; MentionCount, for one, reads
 * the file tree from the store.
 */
import { File } from 'lucide-react'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { AttachMenu } from './attach/AttachMenu.tsx'
import { ContextOrb } from './context/ContextOrb.tsx'
import { EffortControl } from './effort/EffortControl.tsx'
import { ModelChip } from './ModelChip.tsx'
import { mentionable } from './menus/mentions.ts'
import { SendButtons } from './SendButtons.tsx'
import { VoiceButton } from './voice/VoiceButton.tsx'

export function ToolRow() {
  return (
    <div className="composer-tools">
      <AttachMenu />
      <EffortControl />
      <VoiceButton />
      <ContextOrb />
      <MentionCount />
      <ModelChip />
      <SendButtons />
    </div>
  )
}

/** How many files and folders "@" has to offer. */
function MentionCount() {
  const t = useT()
  const digits = useNumerals()
  // The selector returns a number, not the list, so a change of the tree that leaves the count
  // alone does not draw this again.
  const count = useAppStore((s) => mentionable(s.fileTree).length)
  if (count === 0) return null
  return (
    <span className="mention-count" title={t('comp.mentions')}>
      <File size={12} aria-hidden />
      {digits(count)}
    </span>
  )
}
