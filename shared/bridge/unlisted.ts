import type { FlowCorrection } from '../learned/flows.ts'
import type { LibraryScanHealth } from '../learned/library.ts'
import type { SessionMeta } from '../session.ts'
import { type Reply, request } from './member.ts'

/** Channels that the main half answers although the bridge offers no member for them. */
export const UNLISTED = {
  agentQueueSend:
    request<(sessionId: string, text: string) => { ok: true; n: number }>('plm:agent:queue-send'),
  sessionRename:
    request<(id: string, title: string) => Reply<{ session: SessionMeta }>>('plm:session:rename'),
  flowsCorrections: request<() => FlowCorrection[]>('plm:flows:corrections'),
  libraryHealth: request<() => LibraryScanHealth>('plm:library:health'),
  isolationHealth: request<(record?: unknown) => IsolationHealth>('plm:isolation:health'),
  mcpOauthSignin: request<(id: string, url: string) => unknown>('plm:mcp:oauth:signin'),
  mcpOauthStatus: request<(id: string) => unknown>('plm:mcp:oauth:status'),
  mcpOauthSignout: request<(id: string) => { ok: true }>('plm:mcp:oauth:signout'),
}

/** Whether commands can run in the isolation that the settings name. */
export interface IsolationHealth {
  profile: string
  available: boolean
  /** In one line, for people and for the model. */
  detail: string
  /** How to mend it. */
  hint?: string
}
