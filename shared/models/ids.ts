/**
 * One model has many spellings: "anthropic/claude-sonnet-4.5", "claude-sonnet-4-5", "Claude-Sonnet-4.5". These are
 * the forms in which ids are compared; what is sent to a provider keeps its own spelling.
 */

/** The id without its vendor, in lower case. */
function bareModelId(id: string): string {
  const text = id.trim().toLowerCase()
  return text.slice(text.lastIndexOf('/') + 1)
}

/** The key of the price and window tables, of the page's model cards, and of a router row without its vendor. */
export function modelKey(id: string): string {
  return dashed(bareModelId(id))
}

/** The key of a router row: its vendor counts. */
export function routerIdKey(id: string): string {
  return dashed(id.trim().toLowerCase())
}

function dashed(id: string): string {
  return id.replace(/[.:]/g, '-')
}
