import { join } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { MCPServerConfig, McpDecisions, McpToolInfo } from '../../../../shared/mcp.ts'
import { HIGH_RISK_CODES } from '../../../../shared/mcpScan.ts'
import { platform } from '../../../platform/index.ts'
import { jsonStore } from '../../../services/files/jsonStore.ts'
import { logLine } from '../../../services/log/log.ts'

/*
 * What the user has decided about servers and their tools.
 */

interface GateState {
  /** By `approvalKey`. */
  approvals: McpDecisions['approvals']
  disabledTools: McpDecisions['disabledTools']
  autoQuarantine: boolean
  quarantined: Record<string, true>
}

const file = jsonStore<GateState>(
  () => join(platform().paths.userData(), 'mcp-v2.json'),
  (raw) => (isRecord(raw) ? parseState(raw) : null),
  () => parseState({}),
)

function parseState({ approvals, disabledTools, autoQuarantine, quarantined }: Record<string, unknown>) {
  const members = (value: unknown) => Object.entries(isRecord(value) ? value : {})
  return {
    approvals: Object.fromEntries(members(approvals)),
    disabledTools: Object.fromEntries(members(disabledTools).filter(([, tools]) => Array.isArray(tools))),
    autoQuarantine: autoQuarantine === true,
    quarantined: Object.fromEntries(members(quarantined).filter(([, held]) => held === true)),
  } as GateState
}

let state: GateState | undefined

function current(): GateState {
  state ??= file.read()
  return state
}

function change(patch: Partial<GateState>): void {
  const next = { ...current(), ...patch }
  state = next
  try {
    file.change(() => next)
  } catch (error) {
    // It holds until the program ends, and the next change writes all of it.
    logLine('warn', 'mcp', `decisions could not be stored: ${messageOf(error)}`)
  }
}

export function publicState(): McpDecisions {
  const { approvals, disabledTools, autoQuarantine, quarantined } = current()
  return structuredClone({ autoQuarantine, quarantined: Object.keys(quarantined), approvals, disabledTools })
}

export const isQuarantined = (serverId: string): boolean => current().quarantined[serverId] === true

let quarantineChanged: (serverId: string) => void = () => {}

export function onQuarantine(listener: (serverId: string) => void): void {
  quarantineChanged = listener
}

/** Holds a server back from runs, or releases it. */
export function setQuarantined(serverId: string, isHeld: boolean): void {
  const { [serverId]: _, ...others } = current().quarantined
  change({ quarantined: isHeld ? { ...others, [serverId]: true } : others })
  quarantineChanged(serverId)
}

export const setAutoQuarantine = (autoQuarantine: boolean): void => change({ autoQuarantine })

/** Holds a server back when the scan has found something grave in its tools. */
export function checkAutoQuarantine({ id }: MCPServerConfig, tools: readonly McpToolInfo[]): void {
  if (!current().autoQuarantine || isQuarantined(id)) return
  const isGrave = tools.some(({ suspicious = [] }) => suspicious.some((code) => HIGH_RISK_CODES.has(code)))
  if (isGrave) setQuarantined(id, true)
}

/** The tools that the user has switched off. */
export const disabledToolsOf = (serverId: string): ReadonlySet<string> =>
  new Set(current().disabledTools[serverId])

/** Switches a tool on or off. Returns all that are off now. */
export function setToolEnabled(serverId: string, tool: string, isEnabled: boolean): string[] {
  const off = new Set(disabledToolsOf(serverId))
  if (isEnabled) off.delete(tool)
  else off.add(tool)
  const { [serverId]: _, ...others } = current().disabledTools
  change({ disabledTools: off.size > 0 ? { ...others, [serverId]: [...off] } : others })
  return [...off]
}

export const approvalKey = (serverId: string, tool: string): string => `${serverId}::${tool}`

/** Whether the user has said no to a tool for good. */
export const isDenied = (serverId: string, tool: string): boolean =>
  current().approvals[approvalKey(serverId, tool)] === 'deny'

/** Remembers a decision about a tool, or forgets it when there is none. */
export function setApproval(serverId: string, tool: string, decision?: 'always' | 'deny'): void {
  const { [approvalKey(serverId, tool)]: _, ...others } = current().approvals
  change({ approvals: decision ? { ...others, [approvalKey(serverId, tool)]: decision } : others })
}

/** The user has looked at definitions that had changed. */
export function rememberReview(serverId: string, tools: readonly string[], isAccepted: boolean): void {
  const keys = new Set(tools.map((tool) => approvalKey(serverId, tool)))
  const approvals = Object.entries(current().approvals)
  change({
    approvals: isAccepted
      ? Object.fromEntries(approvals.filter(([key, decision]) => !(keys.has(key) && decision === 'deny')))
      : Object.fromEntries([...approvals, ...[...keys].map((key) => [key, 'deny'] as const)]),
  })
}
