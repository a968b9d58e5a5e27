import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { AgentSettings, AppSettings } from '../../../../shared/settings.ts'
import {
  LONG_RUN_VERIFICATION_DEFAULTS,
  VERIFICATION_BUDGET_DEFAULTS,
  type VerificationBudgetConfig,
} from '../../gates/budget.ts'

type Settings = Pick<Readonly<AppSettings>, 'agent'>

/** The user's agent settings with the limits of a run laid over them. */
export interface AgentTuning extends AgentSettings {
  maxTurns: number
  maxContinueRounds: number
  continueAuto: boolean
  verificationBudget: Required<VerificationBudgetConfig>
}

const BASELINE = { maxTurns: 120, maxContinueRounds: 30, verification: VERIFICATION_BUDGET_DEFAULTS }
const LONG_RUN = { maxTurns: 400, maxContinueRounds: 200, verification: LONG_RUN_VERIFICATION_DEFAULTS }

/** What a long run writes into the environment: it may take hours, but a dropped stream stays in sight. */
const LONG_RUN_ENV = {
  VAROVA_MAX_RUN_MS: 8 * 3_600_000,
  VAROVA_TIME_CAP_GRACE_MS: 900_000,
  VAROVA_MAX_TOKENS_CONTINUES: 60,
  VAROVA_PAUSE_CONTINUES: 120,
  VAROVA_STREAM_CONTINUE_BUDGET: 0,
}

export function agentTuning({ agent }: Settings): AgentTuning {
  const long = isLongRun({ agent })
  const defaults = long ? LONG_RUN : BASELINE
  const budget = isRecord(agent.verificationBudget) ? agent.verificationBudget : {}
  const { maxGateCalls, maxGateUsd } = defaults.verification
  return {
    ...agent,
    maxTurns: within(2000, agent.maxTurns, defaults.maxTurns),
    maxContinueRounds: within(200, agent.maxContinueRounds, defaults.maxContinueRounds),
    continueAuto: long || agent.continueAuto !== false,
    verificationBudget: {
      maxGateCalls: within(10_000, budget.maxGateCalls, maxGateCalls),
      maxGateUsd: numberIn(budget.maxGateUsd) ?? maxGateUsd,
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

const isLongRun = ({ agent }: Settings): boolean =>
  isOn(agent.longRunMode) || isOn(process.env.VAROVA_LONG_RUN)

const isOn = (flag: unknown): boolean => /^(1|true|yes|on)$/i.test(String(flag).trim())

/** From 1 to the limit, rounded down. */
function within(max: number, value: unknown, fallback: number): number {
  return Math.min(max, Math.max(1, Math.floor(numberIn(value) ?? fallback)))
}

/** A number, also where the file holds it as text. */
function numberIn(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : null
}
