const KEY = 'varova.open-session'

/** For a page that is loaded anew in the same window. A new start of the program begins with a new conversation. */
export function rememberOpen(sessionId: string): void {
  try {
    sessionStorage.setItem(KEY, sessionId)
  } catch {
    // The page then begins with a new conversation, too.
  }
}

export function lastOpen(): string | null {
  try {
    return sessionStorage.getItem(KEY)
  } catch {
    return null
  }
}
