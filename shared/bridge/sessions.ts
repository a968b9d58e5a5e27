import type { SessionMeta, SessionRecord } from '../session.ts'
import type { CheckpointEntry, CheckpointManifest, CheckpointRestoreResult } from '../workspace/git.ts'
import { type Reply, request } from './member.ts'

/** Saved conversations, and checkpoints of the workspace. */
export const SESSIONS = {
  /** The newest 300, unless it is asked for more. */
  listSessions: request<(limit?: number) => SessionMeta[]>('plm:sessions:list'),
  loadSession: request<(id: string) => SessionRecord | null>('plm:sessions:load'),
  saveSession: request<(data: SessionRecord) => SessionMeta>('plm:sessions:save'),
  deleteSession: request<(id: string) => boolean>('plm:sessions:delete'),
  cpCreate: request<(root: string, label?: string) => CheckpointManifest>('plm:cp:create'),
  cpList: request<(root: string) => CheckpointEntry[]>('plm:cp:list'),
  cpRestore: request<(root: string, id: string) => CheckpointRestoreResult>('plm:cp:restore'),
  sessionFork: request<(id: string) => Reply<{ sessionId: string }>>('plm:sessions:fork'),
  sessionExport: request<(id: string) => Reply<{ path: string; markdown: string }>>('plm:sessions:export'),
  sessionExportHtml:
    request<(id: string) => Reply<{ path: string }> | { ok: false; canceled: true }>('plm:session:export'),
  transcribeAudio:
    request<(base64: string, mimeType: string) => Reply<{ text: string }>>('plm:session:transcribe'),
}
