/** The id of a new row or conversation. A page that is no secure place has no random ids of its own. */
export const newRowId = (): string =>
  crypto.randomUUID?.() ?? Math.random().toString(36).slice(2) + Date.now().toString(36)
