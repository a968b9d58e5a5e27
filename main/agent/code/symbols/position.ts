/** The name at a place in a text, or the next one in its line. Lines and columns count from 1. */
export function symbolAtPosition(text: string, line: number, character: number): string | null {
  const row = text.split('\n')[Math.max(0, Math.floor(line) - 1)] ?? ''
  const column = Math.max(0, Math.floor(character) - 1)
  const names = row.matchAll(/[\p{L}_$][\p{L}\p{M}\p{N}_$]*/gu)
  for (const { 0: name, index } of names) if (index + name.length > column) return name
  return null
}
