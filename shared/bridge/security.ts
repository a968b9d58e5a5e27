/*
 * Declares the typed calls for approval rules, the security status, the audit log, and the
 * clearing and export of stored data.
 */
import type { ApprovalRuleListing, AuditEntry, SecurityStatus } from '../security.ts'
import { type Reply, request } from './member.ts'

/**
 * Results differ in shape: revoking gives a bare number and `secAuditClear` just a count, while
 * the four `secClear` calls carry an `ok` to read first. Of these, the ones for sessions and
 * memory can add an `error`.
 */
export const SECURITY = {
  approvalsList: request<(workspace?: string) => ApprovalRuleListing>('plm:approvals:list'),
  approvalsRevoke: request<(workspace: string, key: string) => number>('plm:approvals:revoke'),
  secStatus: request<() => SecurityStatus>('plm:sec:status'),
  secAuditRecent: request<(limit?: number) => AuditEntry[]>('plm:sec:auditRecent'),
  secAuditClear: request<() => { cleared: number }>('plm:sec:auditClear'),
  secClearSessions: request<() => { ok: boolean; removed: number; error?: string }>('plm:sec:clearSessions'),
  secClearMemory:
    request<(workspace: string) => { ok: boolean; cleared: boolean; error?: string }>('plm:sec:clearMemory'),
  secClearMcpApprovals:
    request<() => { ok: boolean; cleared: number; note?: string }>('plm:sec:clearMcpApprovals'),
  secClearApprovals: request<() => { ok: boolean; cleared: number }>('plm:sec:clearApprovals'),
  secExportData: request<() => Reply<{ path: string }>>('plm:sec:exportData'),
}
