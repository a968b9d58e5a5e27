const KB = 1024

/** A file size for people: "1023B", "1.5KB", "1.0MB". */
export function formatBytes(bytes: number): string {
  if (bytes < KB) return `${bytes}B`
  if (bytes < KB ** 2) return `${(bytes / KB).toFixed(1)}KB`
  if (bytes < KB ** 3) return `${(bytes / KB ** 2).toFixed(1)}MB`
  return `${(bytes / KB ** 3).toFixed(1)}GB`
}
