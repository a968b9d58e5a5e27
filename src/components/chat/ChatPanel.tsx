/*
 * Stacks the regions of the chat column inside ChatFrame, from the header down to the composer. No
 * props pass through here, so the order of the elements is all that this component decides.
 */
import { ApprovalCard } from '../approval/ApprovalCard.tsx'
import { Composer } from '../composer/Composer.tsx'
import { ChatFrame } from './ChatFrame.tsx'
import { ChatHeader } from './ChatHeader.tsx'
import { PlanDock } from './docks/PlanDock.tsx'
import { RunDetails } from './RunDetails.tsx'
import { PhaseStrip } from './run/PhaseStrip.tsx'
import { RecoveryLine } from './run/RecoveryLine.tsx'
import { ResumeChip } from './run/ResumeChip.tsx'
import { FlowSuggestion, WorkflowSuggestion } from './suggestions/Suggestions.tsx'
import { Transcript } from './transcript/Transcript.tsx'

/** The chat column. Each region knows by itself when it shows. */
export function ChatPanel() {
  // No region needs a condition here: RunDetails, for one, returns null by itself.
  return (
    <ChatFrame>
      <ChatHeader />
      <RunDetails />
      <PhaseStrip />
      <ResumeChip />
      <RecoveryLine />
      <Transcript />
      <WorkflowSuggestion />
      <PlanDock />
      <ApprovalCard />
      <FlowSuggestion />
      <Composer />
    </ChatFrame>
  )
}
