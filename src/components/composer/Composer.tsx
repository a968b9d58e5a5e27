import { ComposerInput } from './ComposerInput.tsx'
import { ContinueButton } from './ContinueButton.tsx'
import { DraftImages } from './DraftImages.tsx'
import { KeyHints } from './KeyHints.tsx'
import { ModelChip } from './ModelChip.tsx'
import { QueuedChips } from './QueuedChips.tsx'
import { SendButtons } from './SendButtons.tsx'
import { SendingIndicator } from './SendingIndicator.tsx'

/** Where the user writes. From top to bottom and from start to end. */
export function Composer() {
  return (
    <div className="composer">
      <QueuedChips />
      <ContinueButton />
      <div className="composer-card">
        <ComposerInput />
        <DraftImages />
        <div className="composer-tools">
          <ModelChip />
          <SendingIndicator />
          <SendButtons />
        </div>
      </div>
      <KeyHints />
    </div>
  )
}
