const states: Map<string, unknown>[] = []

/**
 * What the program remembers of each session, by its id. Whoever keeps such a thing keeps it here, so that it goes
 * when the conversation is deleted.
 */
export function perSession<T>(): Map<string, T> {
  const state = new Map<string, T>()
  states.push(state)
  return state
}

/** For a conversation that is deleted. */
export function forgetSession(sessionId: string): void {
  for (const state of states) state.delete(sessionId)
}

/** For tests, which begin with a program that knows no session. */
export function forgetSessions(): void {
  for (const state of states) state.clear()
}
