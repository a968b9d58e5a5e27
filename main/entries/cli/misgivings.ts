import type { AgentEvent } from '../../../shared/run/events.ts'

/** After so long a silence, and then after twice as long each time, the user is told what is waited for. */
const PATIENCE_MS = 5000

/** Says in one line that the program waits for a model that says nothing. Empty for every other event. */
export function silenceWatch(model: string, now = Date.now): (event: AgentEvent) => string {
  let heardAt = now()
  let patience = PATIENCE_MS
  return ({ type }) => {
    const silence = now() - heardAt
    // A notice is the program's own: it may be that the model cannot be reached.
    if (type !== 'heartbeat' && type !== 'sys_notice') {
      heardAt = now()
      patience = PATIENCE_MS
    } else if (silence >= patience) {
      patience *= 2
      return `… waiting for ${model} (${Math.round(silence / 1000)}s)`
    }
    return ''
  }
}

/** Says at its end what is wrong with an answer that no error speaks of. Empty for every other event. */
export function answerWatch(): (event: AgentEvent) => string {
  let isBlank = true
  return (event) => {
    if (event.type === 'tool_start') isBlank = true
    if (event.type === 'text_delta' && event.text.trim()) isBlank = false
    if (event.type !== 'message_end') return ''
    const { stopReason = 'end_turn' } = event
    return CUT.get(stopReason) ?? (isBlank && stopReason === 'end_turn' ? 'The model gave no answer.' : '')
  }
}

const CUT = new Map<string, string>([
  ['max_tokens', 'The answer was cut off: it reached the output limit.'],
  ['paused', 'The answer is not complete: the provider paused it.'],
  ['time_cap', 'The answer is not complete: the run reached its time limit.'],
])
