import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { firstPolicyMatch, loadProjectPolicy } from '../../../services/safety/projectPolicy.ts'
import { assertCommandSafe } from '../../../services/safety/refused.ts'
import { classifyCommand } from '../../../services/safety/risk.ts'
import { getSettings } from '../../../services/settings/store.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import { taintWarning } from '../../toolkit/taintWarning.ts'
import { networkWarning } from './networkHosts.ts'

/** The heading of the card, by how the command is rated. */
export interface CommandTitles {
  safe: string
  warn: string
  danger: string
}

/**
 * Asks for a command. What the safety guard or the project's policy refuses is thrown before anybody is asked.
 * A dangerous command, one that untrusted content may have asked for, and one that reaches an unlisted host go to the
 * user in every permission mode.
 */
export async function approveCommand(
  command: string,
  cwd: string,
  titles: CommandTitles,
  ctx: ToolContext,
): Promise<boolean> {
  assertCommandSafe(command)
  const denied = firstPolicyMatch(command, loadProjectPolicy(ctx.workspace)?.deny ?? [])
  if (denied !== undefined) {
    throw new Error(`Blocked by project policy (.varova/policy.json): ${denied}`)
  }

  const { level, reasons } = classifyCommand(command)
  const taint = taintWarning(command, ctx)
  const network = networkWarning(command, readNetworkAllowlist())
  const detail = [
    reasons.length > 0 && `[risk: ${level.toUpperCase()} — ${reasons.join('; ')}]`,
    taint,
    network,
    // Last: whatever a long command says, the notes have been read before.
    cwd === ctx.workspace ? command : `[cwd: ${cwd}]\n${command}`,
  ]
  return ctx.approve({
    kind: 'command',
    title: titles[taint ? 'danger' : level],
    detail: detail.filter(Boolean).join('\n\n'),
    payload: { command, cwd },
    force: (level === 'danger' && !allowDangerousCommandsSetting()) || taint !== null || network !== null,
  })
}

const allowDangerousCommandsSetting = (): boolean => readField(fields.allowDangerousCommands, getSettings())

/** The hosts that commands may reach unasked; empty means that the user keeps no such list. */
const readNetworkAllowlist = (): string[] => readField(fields.networkAllowlist, getSettings())
