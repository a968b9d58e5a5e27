/*
 * Lays out the area for writing and takes in files that are dropped on it. The parts get no props
 * from here, so their order is all that this component decides about them. The drop handlers sit
 * on the card alone: the queued chips, the pending comments and the key hints lie outside it.
 * While files are held over the card, a note is laid out as its last child.
 */
import { useFileDrop } from '../../hooks/useFileDrop.ts'
import { useT } from '../../hooks/useT.ts'
import { attachFiles } from './attach/attachFiles.ts'
import { ComposerInput } from './ComposerInput.tsx'
import { ContinueButton } from './ContinueButton.tsx'
import { DraftImages } from './DraftImages.tsx'
import { KeyHints } from './KeyHints.tsx'
import { ModeRow } from './ModeRow.tsx'
import { WritingMenu } from './menus/WritingMenu.tsx'
import { OutputPanel } from './OutputPanel.tsx'
import { PendingComments } from './PendingComments.tsx'
import { QueuedChips } from './QueuedChips.tsx'
import { ToolRow } from './ToolRow.tsx'

/** Where the user writes. From top to bottom. At rest: a row above the field, one below it, and a line of hints. */
export function Composer() {
  const t = useT()
  const { isOver, handlers } = useFileDrop((files) => void attachFiles(files))
  return (
    <div className="composer">
      <QueuedChips />
      <PendingComments />
      <div className="composer-card" {...handlers}>
        <WritingMenu />
        <OutputPanel />
        <ModeRow />
        <ContinueButton />
        <ComposerInput />
        <DraftImages />
        <ToolRow />
        {isOver && <div className="composer-drop">{t('chat.drop')}</div>}
      </div>
      <KeyHints />
    </div>
  )
}
