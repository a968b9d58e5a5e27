import { isRecord } from '../../../shared/base/isRecord.ts'
import { readField, readFields } from '../../../shared/settings/field.ts'
import { agentFields } from '../../../shared/settings/fields.ts'
import { limit, numberIn, switchedOn } from '../../../shared/settings/readers.ts'
import type { AppSettings } from '../../../shared/settings/settings.ts'
import {
  LONG_RUN_VERIFICATION_DEFAULTS,
  VERIFICATION_BUDGET_DEFAULTS,
  type VerificationBudgetConfig,
} from '../gates/budget.ts'

type Settings = Pick<Readonly<AppSettings>, 'agent'>

/** The user's agent settings as a run means them. */
export interface AgentTuning extends ReturnType<typeof readFields<typeof agentFields>> {
  verificationBudget: Required<VerificationBudgetConfig>
}

/** What a long run writes into the environment: it may take hours, but a dropped stream stays in sight. */
const LONG_RUN_ENV = {
  VAROVA_MAX_RUN_MS: 8 * 3_600_000,
  VAROVA_TIME_CAP_GRACE_MS: 900_000,
  VAROVA_MAX_TOKENS_CONTINUES: 60,
  VAROVA_PAUSE_CONTINUES: 120,
  VAROVA_STREAM_CONTINUE_BUDGET: 0,
}

export function agentTuning(settings: Settings): AgentTuning {
  const long = isLongRun(settings)
  const agent = { ...settings.agent, longRunMode: long }
  const tuning = readFields(agentFields, { ...settings, agent })
  const defaults = long ? LONG_RUN_VERIFICATION_DEFAULTS : VERIFICATION_BUDGET_DEFAULTS
  const budget = isRecord(agent.verificationBudget) ? agent.verificationBudget : {}
  return {
    ...tuning,
    continueAuto: long || tuning.continueAuto,
    verificationBudget: {
      maxGateCalls: limit(10_000, defaults.maxGateCalls).read(budget.maxGateCalls, settings),
      maxGateUsd: numberIn(budget.maxGateUsd) ?? defaults.maxGateUsd,
    },
  }
}

/**
 * Raises the limits that are read from the environment, for this run and all later ones. What the user has set there
 * stays. Without long-run mode nothing happens.
 */
export function applyLongRunEnv(settings: Settings): void {
  if (!isLongRun(settings)) return
  for (const [name, value] of Object.entries(LONG_RUN_ENV)) {
    if (!process.env[name]?.trim()) process.env[name] = String(value)
  }
}

const isLongRun = (settings: Settings): boolean =>
  readField(agentFields.longRunMode, settings) || switchedOn.read(process.env.VAROVA_LONG_RUN, settings)
