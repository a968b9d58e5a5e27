import type { EventOf } from '../../../../shared/run/events.ts'
import type { MutationPlan } from './plan.ts'
import * as texts from './texts.ts'

/** A fault that the tests did not notice. */
export type MutationSurvivor = MutationPlan

export interface MutationReport extends Omit<EventOf<'mutation_gate'>, 'type'> {
  /** False when the gate itself could not do its work. */
  ok: boolean
  /** In the order in which they were tried. */
  survivors: MutationSurvivor[]
}

/** How the mutants have fared. */
export interface Trials {
  ran: number
  killed: number
  survivors: MutationSurvivor[]
  /** There were more than the time allowed. */
  outOfTime: boolean
  /** Why no more could be tried; null when nothing stood in the way. */
  brokenOff: string | null
}

const MAX_TEXT = 160

export const survivorOf = (plan: MutationPlan): MutationSurvivor => ({
  ...plan,
  before: plan.before.trim().slice(0, MAX_TEXT),
  after: plan.after.trim().slice(0, MAX_TEXT),
})

/** The report of a gate that has tried no mutant. */
export const undecided = (
  verdict: 'skipped' | 'baseline-failed' | 'no-mutations',
  detail: string,
): MutationReport => ({
  ok: verdict === 'no-mutations',
  verdict,
  inconclusive: true,
  ran: 0,
  killed: 0,
  killRate: 0,
  survivors: [],
  detail,
})

export interface Measure {
  workspace: string
  threshold: number
  minKills: number
}

export function reportOf(trials: Trials, measure: Measure): MutationReport {
  const { ran, killed, survivors, brokenOff } = trials
  const figures = { ran, killed, killRate: ran > 0 ? killed / ran : 0, survivors }
  if (brokenOff !== null) return { ...undecided('skipped', brokenOff), ...figures }
  if (ran === 0) return undecided('no-mutations', texts.NOTHING_RAN)
  const { verdict, detail } = judged({ ...trials, ...figures }, measure)
  const inconclusive = verdict !== 'killed-enough' && verdict !== 'survivors'
  return { ok: true, verdict, inconclusive, ...figures, detail }
}

/** The first that fits holds. */
function judged(
  trials: Trials & { killRate: number },
  { workspace, threshold, minKills }: Measure,
): Pick<MutationReport, 'verdict' | 'detail'> {
  const { killed, killRate, survivors } = trials
  const boundary = survivors.filter(({ severity }) => severity === 'boundary')
  if (killed >= minKills && killRate >= threshold)
    return { verdict: 'killed-enough', detail: texts.killedEnough(trials, boundary.length) }
  if (survivors.length > boundary.length)
    return { verdict: 'survivors', detail: texts.survived(trials, threshold, workspace) }
  if (boundary.length > 0)
    return { verdict: 'boundary-survivors', detail: texts.onlyBoundaries(trials, workspace) }
  return { verdict: 'strong-small', detail: texts.smallSample(trials) }
}
