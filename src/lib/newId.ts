/** The id of something new: a row, a conversation, a server. A page that is no secure place has no random ids of its own. */
export const newId = (): string =>
  crypto.randomUUID?.() ?? Math.random().toString(36).slice(2) + Date.now().toString(36)
