import { relative, resolve } from 'node:path'
import { FILE_HEADERS_ONLY, formatPatch, structuredPatch } from 'diff'
import type { ApprovalPayload, ApprovalRequest } from '../../../../shared/run/run.ts'

const MAX_DETAIL = 8000
/** Two long texts with nothing in common could otherwise hold up the program. */
const MAX_DIFF_MS = 1000

/** What the user reads before they decide: for a write, what it changes. */
export function cardDetail({ kind, detail, payload }: ApprovalRequest, workspace: string): string {
  const text = (kind === 'write' && diffOf(payload, workspace)) || detail
  return text.length > MAX_DETAIL ? `${text.slice(0, MAX_DETAIL)}\n… [diff truncated]` : text
}

function diffOf({ path, oldText = '', newText = '' }: ApprovalPayload, workspace: string): string | null {
  const name = path ? relative(workspace, resolve(workspace, path)) || path : '(unknown)'
  const patch = structuredPatch(`a/${name}`, `b/${name}`, oldText, newText, undefined, undefined, {
    context: 3,
    timeout: MAX_DIFF_MS,
  })
  return patch ? formatPatch(patch, FILE_HEADERS_ONLY) : null
}
