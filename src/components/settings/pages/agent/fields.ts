import { isRecord } from '../../../../../shared/base/isRecord.ts'
import type { Bilingual } from '../../../../../shared/run/vocabulary.ts'
import { type Field, field } from '../../../../../shared/settings/field.ts'
import { fields as f } from '../../../../../shared/settings/fields.ts'
import { type Choice, onlyTrue, type Reader, within } from '../../../../../shared/settings/readers.ts'
import type { AgentSettings, ModelRef } from '../../../../../shared/settings/settings.ts'

/** How the agent works until somebody changes it here. The first change stores what is still missing of it. */
export const AGENT_DEFAULTS: AgentSettings = {
  maxTurns: 40,
  promptCaching: true,
  parallelToolCalls: true,
  maxRetries: 2,
  autoCompact: true,
  compactThreshold: 120_000,
  autoVerify: true,
  allowDangerousCommands: false,
  allowModelFailover: false,
  taskBudgetUsd: 2,
  toolProfile: 'balanced',
}
const filling = { defaults: AGENT_DEFAULTS }
const onPage = <R>(of: Field<R>): Field<R> => ({ ...of, ...filling })

const PROFILES = ['essential', 'balanced', 'full'] as const
type Profile = (typeof PROFILES)[number]
const profile: Choice<Profile, Profile> = {
  options: PROFILES,
  read: (stored) => PROFILES.find((one) => one === stored) ?? 'balanced',
}

/** The models of single steps, by the names of the steps. */
const roles: Reader<Readonly<Record<string, ModelRef | undefined>>> = {
  read(stored) {
    const entries = Object.entries(isRecord(stored) ? stored : {})
    return Object.fromEntries(entries.filter((entry): entry is [string, ModelRef] => isModelRef(entry[1])))
  },
}
const isModelRef = (value: unknown) =>
  isRecord(value) && typeof value.provider === 'string' && typeof value.model === 'string'

/** What the page sets. Its steppers offer less than the engine takes: a number from the file stays as it is. */
export const rows = {
  maxTurns: field('agent.maxTurns', within(10, 100, { missing: 40, asStored: true }), filling),
  maxRetries: onPage(f.maxRetries),
  taskBudgetUsd: field('agent.taskBudgetUsd', within(0, 1000, { missing: 0, asStored: true }), filling),
  autoVerify: onPage(f.autoVerify),
  promptCaching: onPage(f.promptCaching),
  parallelToolCalls: onPage(f.parallelToolCalls),
  embeddings: field('embeddings.enabled', onlyTrue),
  toolProfile: field('agent.toolProfile', profile, filling),
  autoCompact: onPage(f.autoCompact),
  compactThreshold: field(
    'agent.compactThreshold',
    within(20_000, 400_000, { step: 10_000, missing: 120_000, asStored: true }),
    filling,
  ),
  modelRoles: field('agent.modelRoles', roles, filling),
  verifierMode: onPage(f.verifierMode),
  networkAllowlist: onPage(f.networkAllowlist),
  dangerGateSkipped: onPage(f.allowDangerousCommands),
}

/**
 * What has to be said after a change that stored limits which nobody had chosen: from now on, runs end and ask sooner.
 */
export function limitsFilledIn(before: AgentSettings, now: AgentSettings): Bilingual | null {
  const isFilledIn = (member: 'maxTurns' | 'taskBudgetUsd') =>
    before[member] === undefined && now[member] === AGENT_DEFAULTS[member]
  const { maxTurns, taskBudgetUsd } = AGENT_DEFAULTS
  const [turns, budget] = [isFilledIn('maxTurns'), isFilledIn('taskBudgetUsd')]
  if (turns && budget)
    return {
      en: `Runs now end after ${maxTurns} turns and ask at $${taskBudgetUsd}`,
      ar: `ينتهي التشغيل الآن بعد ${maxTurns} خطوة ويسأل عند ${taskBudgetUsd}$`,
    }
  if (turns)
    return { en: `Runs now end after ${maxTurns} turns`, ar: `ينتهي التشغيل الآن بعد ${maxTurns} خطوة` }
  if (budget)
    return { en: `Runs now ask at $${taskBudgetUsd}`, ar: `يسأل التشغيل الآن عند ${taskBudgetUsd}$` }
  return null
}
