/*
 * Turns the events of a run into its proof: a status, and a list of gates with a tone and a line
 * of detail each. An event may yield a gate, a status, both or neither, and a gate that turns bad
 * does not change the status until the turn ends. The status also rests on the activity and the
 * flags in the run's record, which is changed in place as events come, so an event has to be
 * counted before visibility is asked for.
 */
import type { AgentEvent, EventOf } from '../../../shared/run/events.ts'
import { changesFiles, traitOf } from '../../../shared/tools/traits.ts'
import { clipDetail } from '../../lib/errors.ts'
import type { ProofGate, ProofState } from '../state/conversation.ts'
import type { RunRecord } from './record.ts'

/** The proof after an event. The same object comes back when the event proves nothing. */
export function proofAfter(proof: ProofState, event: AgentEvent, run: RunRecord): ProofState {
  const gate = gateOf(event)
  const gates = gate ? upsertGate(proof.gates, gate) : proof.gates
  const status = statusAfter(event, gates, run) ?? proof.status
  // Keeping the same object lets a caller tell by identity that nothing has changed. A repeated
  // gate still makes a new one, as its time is new.
  if (!gate && status === proof.status) return proof
  const mutation = event.type === 'mutation_gate' ? mutationOf(event) : proof.mutation
  return { status, gates, mutation, updatedAt: Date.now() }
}

/** The dock shows once there is work and something that speaks for it. */
export const isProofVisible = (activity: RunRecord['activity'], proof: ProofState) =>
  proof.gates.length > 0 && (activity.receipt || hasWorked(activity))

/**
 * A receipt with empty lists adds nothing to this sum, which is why visibility asks for the
 * receipt flag as well.
 */
const hasWorked = ({ files, commands, tests }: RunRecord['activity']) => files + commands + tests > 0

/** Counts what the agent does in this turn. */
export function countActivity(activity: RunRecord['activity'], event: AgentEvent): void {
  // These are tallies, not distinct files or commands: a file edited twice counts twice, and a
  // receipt adds its lists on top. That does no harm where the sum is merely compared with zero.
  switch (event.type) {
    case 'tool_start': {
      const { does } = traitOf(event.name)
      if (changesFiles(event.name)) activity.files += 1
      if (does === 'run') activity.commands += 1
      if (does === 'test') activity.tests += 1
      return
    }
    case 'run_receipt':
      activity.receipt = true
      activity.files += event.files.length
      activity.commands += event.commands.length
      return
    case 'verify_run':
      activity.commands += 1
      activity.tests += 1
      return
    case 'red_green':
    case 'fake_tests':
    case 'mutation_gate':
    case 'critic_verdict':
      activity.tests += 1
      return
    case 'proof_package':
      activity.judged = true
  }
}

/**
 * The id decides which earlier gate a new one replaces, so two kinds of event must not share one.
 */
const GATES: { [T in AgentEvent['type']]?: (event: EventOf<T>) => Omit<ProofGate, 'at'> } = {
  // A missing exit code counts as bad and reads "exit ?".
  verify_run: ({ cmd, exitCode }) => ({
    id: 'verify',
    tone: exitCode === 0 ? 'ok' : 'bad',
    detail: clipDetail(`${cmd || 'command'} — exit ${exitCode ?? '?'}`),
  }),
  red_green: ({ compliant, reason }) => ({
    id: 'redGreen',
    tone: compliant ? 'ok' : 'bad',
    detail: clipDetail(reason),
  }),
  fake_tests: ({ high, scanned, summary }) => ({
    id: 'fakes',
    tone: high > 0 ? 'bad' : 'ok',
    detail: clipDetail(summary) || `${high} high-severity findings of ${scanned} scanned`,
  }),
  mutation_gate: ({ verdict, detail }) => ({
    id: 'mutation',
    tone: MUTATION_TONES[verdict] ?? 'warn',
    detail: clipDetail(detail) || clipDetail(verdict),
  }),
  critic_verdict: ({ findings, critical, summary }) => ({
    id: 'critic',
    tone: critical > 0 ? 'bad' : findings > 0 ? 'warn' : 'ok',
    detail: clipDetail(summary) || `${findings} findings · ${critical} critical`,
  }),
  // The tone follows the verification alone: with two of three commands successful it says "2/3
  // commands ok" and may still be ok.
  run_receipt: ({ files, commands, rounds, verifyFailed }) => ({
    id: 'receipt',
    tone: verifyFailed ? 'bad' : 'ok',
    detail: `${files.length} files · ${commands.filter(({ ok }) => ok).length}/${commands.length} commands ok · ${rounds} rounds`,
  }),
}

/**
 * Any verdict not listed here gets the tone warn.
 */
const MUTATION_TONES: Partial<Record<string, ProofGate['tone']>> = {
  'killed-enough': 'ok',
  'no-mutations': 'ok',
  survivors: 'bad',
}

function gateOf(event: AgentEvent): ProofGate | undefined {
  // The cast is needed because the compiler can't see that the reader found under a type takes the
  // event of that type.
  const read = GATES[event.type] as ((event: AgentEvent) => Omit<ProofGate, 'at'>) | undefined
  return read && { ...read(event), at: Date.now() }
}

/**
 * A newer result takes the place of the older one in the list, so a check that failed and then
 * passed no longer counts as bad at the end of the turn.
 */
const upsertGate = (gates: ProofGate[], gate: ProofGate): ProofGate[] =>
  gates.some(({ id }) => id === gate.id)
    ? gates.map((one) => (one.id === gate.id ? gate : one))
    : [...gates, gate]

const mutationOf = ({
  verdict,
  ran,
  killed,
  inconclusive,
}: EventOf<'mutation_gate'>): ProofState['mutation'] => ({
  verdict,
  ran,
  killed,
  inconclusive: inconclusive === true,
})

/** Only a package proves work. Its verdict stands, however the report words the end, unless the run fails or is stopped. */
function statusAfter(
  event: AgentEvent,
  gates: ProofGate[],
  { activity, errored, aborted }: RunRecord,
): ProofState['status'] | undefined {
  // A run that broke off before it did anything, such as one that found no model, has nothing to prove.
  const broken = activity.judged || hasWorked(activity) ? 'failed' : 'unproven'
  switch (event.type) {
    case 'proof_package':
      return event.verdict === 'proven' || event.verdict === 'failed' ? event.verdict : 'unproven'
    case 'error':
      return broken
    case 'aborted':
      return 'unproven'
    case 'task_report':
      // Comes before the check for a package, so that a stopped run loses even a proven verdict.
      if (event.outcome === 'aborted') return 'unproven'
      if (activity.judged || event.outcome === 'completed') return undefined
      return event.outcome === 'error' ? broken : 'unproven'
    case 'turn_end':
      // Has to precede the check for errors: a report with the outcome error may mark the run as
      // errored, yet the package's verdict must stand.
      if (activity.judged) return undefined
      if (errored) return broken
      // Bad gates count here at last: one critical finding makes the turn failed, while a mere
      // warning, or a stop, leaves it unproven.
      return !aborted && gates.some(({ tone }) => tone === 'bad') ? 'failed' : 'unproven'
    default:
      return undefined
  }
}
