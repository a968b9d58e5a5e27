/** Asks with the window's own dialog. Where it has none, the action goes ahead. */
export const confirmed = (question: string): boolean =>
  typeof window.confirm !== 'function' || window.confirm(question)
