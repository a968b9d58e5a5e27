/** Stands in the system prompt between what stays the same from turn to turn and what changes. */
export const SYSTEM_CACHE_SPLIT = '\n\n<!--VAROVA:STATIC_END-->\n\n'

/** The two parts of a system prompt without the marker; all of it is stable when there is none. */
export function splitSystemPrompt(text: string): { stable: string; dynamic: string; hasSplit: boolean } {
  const at = text.indexOf(SYSTEM_CACHE_SPLIT)
  if (at < 0) return { stable: text, dynamic: '', hasSplit: false }
  return {
    stable: text.slice(0, at),
    dynamic: text.slice(at + SYSTEM_CACHE_SPLIT.length),
    hasSplit: true,
  }
}
