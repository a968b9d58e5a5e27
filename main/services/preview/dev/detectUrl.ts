const LAST_PORT = 65_535

/** A line with one of these tells of trouble; the port in it is often another program's. */
const TROUBLE =
  /\b(error|fail|failed|failure|refused|eaddrinuse|in use|occupied|cannot|could not|unable|exited|crash|crashed|fatal|denied|invalid|stopped)\b/i
const READY =
  /\b(listen|listening|ready|start|started|starting|serving|server|running|local|network|open|opened|accepting|available|live|up)\b/i

const ADDRESS = /(https?):\/\/(?:[\w.-]+|\[::1\]):(\d{2,5})(?!\d)([/?#][^\s"'<>\]]*)?/gi
const BARE_BIND = /(?:^|\s)(?:localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1\])?:(\d{2,5})$/

const PORTS = [
  /\b(?:listening|serving|running|started|reachable|ready)\b.{0,40}?:\s*(\d{2,5})\b/i,
  /\b(?:listening|serving|running|started|ready)\s+(?:on\s+)?(?:port\s*)?:?\s*(\d{2,5})\b/i,
  /\bport\s+(\d{2,5})\b/i,
]

/** Where a server can be reached on this machine, as a line of its output says; null when it says nothing. */
export function detectUrl(line: string): string | null {
  if (TROUBLE.test(line)) return null
  for (const [, scheme = '', port, path = ''] of line.matchAll(ADDRESS)) {
    // The end of the sentence is no part of the address.
    if (isPort(port)) return `${scheme.toLowerCase()}://127.0.0.1:${port}${path.replace(/[),.;!]+$/, '')}`
  }
  const bind = BARE_BIND.exec(line.trimEnd())?.[1]
  if (!bind && !READY.test(line)) return null
  const port = [...PORTS.map((pattern) => pattern.exec(line)?.[1]), bind].find(isPort)
  return port ? `http://127.0.0.1:${port}` : null
}

const isPort = (digits: string | undefined): boolean => Number(digits) >= 1 && Number(digits) <= LAST_PORT

const FLAGS = [
  /(?:^|\s)--?port\s*[:=]\s*["']?(\d{1,5})\b/gi,
  /(?:^|\s)--?port\s+["']?(\d{1,5})\b/gi,
  /(?:^|\s)-p\s*[:=]?\s*["']?(\d{1,5})\b/gi,
  /(?:^|\s)PORT\s*=\s*["']?(\d{1,5})\b/gi,
]

/** The port that a command asks for. */
export function parsePortFlag(command: string): number | null {
  const ports = FLAGS.flatMap((flag) => [...command.matchAll(flag)].map(([, port]) => port))
  return Number(ports.find(isPort)) || null
}
