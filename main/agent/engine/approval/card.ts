import { relative, resolve } from 'node:path'
import { FILE_HEADERS_ONLY, formatPatch, structuredPatch } from 'diff'
import { visibleText } from '../../../../shared/base/visibleText.ts'
import type { ApprovalRequestEvent, ApprovalTerms } from '../../../../shared/run/events.ts'
import type { ApprovalPayload, ApprovalRequest } from '../../../../shared/run/run.ts'
import { isRememberable, refusalScopeText, scopeText } from '../../../services/approvals/keys.ts'
import { assertCommandLength } from '../../../services/safety/refused.ts'
import { classifyCommand } from '../../../services/safety/risk.ts'

const MAX_DETAIL = 8000
/** Two long texts with nothing in common could otherwise hold up the program. */
const MAX_DIFF_MS = 1000

/** The card that asks for a request. Throws for a command that is too long for anybody to read. */
export function cardOf(
  request: ApprovalRequest,
  workspace: string,
  fromSubagent: boolean,
): Omit<ApprovalRequestEvent, 'type' | 'requestId'> & { payload: ApprovalTerms } {
  const { kind, title, payload } = request
  return {
    kind,
    title: visibleText(fromSubagent ? `[subagent] ${title}` : title),
    detail: visibleText(detailOf(request, workspace)),
    payload: { ...payload, ...termsOf(request) },
  }
}

/** What the user reads before they decide: for a write, what it changes; a command and a call always whole. */
function detailOf(
  { kind, detail, payload, sent = {}, reason, isMade }: ApprovalRequest,
  workspace: string,
): string {
  if (kind === 'command') {
    assertCommandLength(payload.command ?? '', MAX_DETAIL)
    return detail
  }
  if (kind === 'mcp')
    return Object.keys(sent).length > 0 ? `${detail}\n\n${JSON.stringify(sent, null, 2)}` : detail
  // A sentence to be remembered or forgotten lies in no file of the user's.
  const isSentence = reason === 'memory' && !payload.path
  const isText = kind === 'write' && !isSentence && !isMade
  const text = (isText && diffOf(payload, workspace)) || detail
  return text.length > MAX_DETAIL ? `${text.slice(0, MAX_DETAIL)}\n… [diff truncated]` : text
}

function termsOf(request: ApprovalRequest): ApprovalTerms {
  const { kind, payload, force = false, reason, isMade } = request
  const onceOnly = force || !isRememberable(request)
  if (kind !== 'command') return { onceOnly, ...(reason && { reason }), ...(isMade && { isMade }) }
  const { command = '' } = payload
  const isDangerous = force || classifyCommand(command).level === 'danger'
  return { onceOnly, isDangerous, scope: onceOnly ? refusalScopeText(command) : scopeText(command) }
}

function diffOf({ path, oldText = '', newText = '' }: ApprovalPayload, workspace: string): string | null {
  const name = path ? relative(workspace, resolve(workspace, path)) || path : '(unknown)'
  const patch = structuredPatch(`a/${name}`, `b/${name}`, oldText, newText, undefined, undefined, {
    context: 3,
    timeout: MAX_DIFF_MS,
  })
  return patch ? formatPatch(patch, FILE_HEADERS_ONLY) : null
}
