/** A session's id as it names its file; null for one that nothing is left of. */
export function safeId(id: unknown): string | null {
  const name = String(id ?? '')
    .replace(/[^\w.-]/g, '_')
    .slice(0, 128)
  return /^[._-]*$/.test(name) ? null : name
}
