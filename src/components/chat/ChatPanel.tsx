import { ApprovalCard } from '../approval/ApprovalCard.tsx'
import { Composer } from '../composer/Composer.tsx'
import { ChatFrame } from './ChatFrame.tsx'
import { ChatHeader } from './ChatHeader.tsx'
import { Transcript } from './transcript/Transcript.tsx'

/** The chat column. Each region knows by itself when it shows. */
export function ChatPanel() {
  return (
    <ChatFrame>
      <ChatHeader />
      <Transcript />
      <ApprovalCard />
      <Composer />
    </ChatFrame>
  )
}
