/** Whether a file's first bytes look like something that is no text. */
export function isBinary(bytes: Uint8Array): boolean {
  const start = bytes.subarray(0, 512)
  if (start.includes(0)) return true
  return start.filter(isControl).length > start.length * 0.3
}

/** Tab, line feed, form feed and carriage return belong to texts. */
const isControl = (byte: number): boolean =>
  byte === 127 || (byte < 32 && byte !== 9 && byte !== 10 && byte !== 12 && byte !== 13)
