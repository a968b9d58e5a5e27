const states: (readonly [state: Map<string, unknown>, forget: (value: never) => void])[] = []

/**
 * What the program remembers of each session, by its id. Whoever keeps such a thing keeps it here, so that it goes
 * when the conversation is deleted. `forget` gets what has to be ended then, such as a page that is open.
 */
export function perSession<T>(forget: (value: T) => void = () => {}): Map<string, T> {
  const state = new Map<string, T>()
  states.push([state, forget])
  return state
}

/** For a conversation that is deleted. */
export function forgetSession(sessionId: string): void {
  for (const [state, forget] of states) {
    const value = state.get(sessionId)
    if (state.delete(sessionId)) forget(value as never)
  }
}

/** For tests, which begin with a program that knows no session. */
export function forgetSessions(): void {
  for (const [state] of states) for (const sessionId of [...state.keys()]) forgetSession(sessionId)
}
