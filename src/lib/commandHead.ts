/** The program word of a command line: what a remembered approval is about. Empty when there is no plain one. */
export function commandHead(command: string): string {
  const [first = ''] = command.trim().split(/&&|\|\||[;|]/)
  const head = first
    .trim()
    .split(/\s+/)
    .find((word) => !/^[A-Za-z_]\w*=/.test(word))
  return head && !/^[("'`&;|<>*]/.test(head) ? head : ''
}

/** The first line that says something, without the tag of its working folder. */
export function firstDetailLine(detail: unknown): string {
  const lines = String(detail ?? '').split(/\r?\n/)
  return lines.map((line) => line.replace(/^\s*\[cwd[^\]]*\]\s*/i, '').trim()).find(Boolean) ?? ''
}
