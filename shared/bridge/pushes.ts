/*
 * Pairs each subscription with the channel it listens on and the type of what arrives there.
 * Payloads that belong to another area come from that area's types, and the shapes used only by
 * these pushes are declared below the table. The blocked and warning notices share one shape, as
 * do the DNA and playbook events, so the channel tells them apart and not the payload.
 */
import type { McpHealthSnapshot } from '../mcp.ts'
import type { AgentEvent } from '../run/events.ts'
import type { SubagentEvent } from '../run/subagents.ts'
import type { AuditEntry } from '../security.ts'
import type { BrowserEvent } from '../workspace/agentBrowser.ts'
import type { CloneProgress } from '../workspace/git.ts'
import type { PreviewEvent } from '../workspace/preview.ts'
import { push } from './member.ts'
import type { UpdateStatus } from './updates.ts'

/** What the main half tells the page without being asked. */
export const PUSHES = {
  onAgentEvent: push<AgentEvent>('plm:agent-event'),
  onTerminal: push<{ terminalId: string; data: string }>('plm:term:data'),
  onMenu: push<MenuAction>('plm:menu'),
  onCloneProgress: push<CloneProgress>('plm:clone:progress'),
  onPreviewEvent: push<PreviewEvent>('plm:preview:event'),
  onBrowserEvent: push<BrowserEvent>('plm:browser:event'),
  onUpdateStatus: push<UpdateStatus>('plm:update-status'),
  onMcpHealth: push<McpHealthSnapshot>('plm:mcp:health'),
  onTermBlocked: push<CommandNotice>('plm:term:blocked'),
  onTermWarn: push<CommandNotice>('plm:term:warn'),
  onFsBlock: push<{ op: string; path: string; error: string }>('plm:sec:fsBlock'),
  onSecurityEvent: push<AuditEntry>('plm:sec:event'),
  onDnaEvent: push<StoreEvent>('plm:dna:event'),
  onPlaybookEvent: push<StoreEvent>('plm:playbook:event'),
  onSubagentsEvent: push<SubagentEvent>('plm:subagents:event'),
}

export type MenuAction =
  'open-folder' | 'new-session' | 'toggle-terminal' | 'toggle-preview' | 'palette' | 'settings'

/** A command that the terminal guard refused or warned of. */
export interface CommandNotice {
  /**
   * May be absent, so a listener can't count on it to find the terminal.
   */
  terminalId?: string
  cmd: string
  reasons: string[]
}

/**
 * `type` is a plain string and `payload` is unknown, so a listener has to narrow both before it
 * uses them.
 */
interface StoreEvent {
  type: string
  payload?: unknown
}
