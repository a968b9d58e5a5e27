/**
 * Lines as one text, up to a limit: the first one that is too long ends it, and the mark below says so. No more of them
 * are made than are looked at.
 *
 * @param atLeast so many stay whatever their length
 */
export function fitLines(lines: Iterable<string>, limit: number, mark: string, atLeast = 1): string {
  const taken: string[] = []
  let length = -1
  for (const line of lines) {
    taken.push(line)
    length += line.length + 1
    if (length > limit && taken.length > atLeast)
      return [...within(taken, limit, mark, atLeast), mark].join('\n')
  }
  return length > limit ? [...taken, mark].join('\n') : taken.join('\n')
}

function within(lines: readonly string[], limit: number, mark: string, atLeast: number): string[] {
  let left = limit - mark.length
  const end = lines.findIndex((line) => {
    left -= line.length + 1
    return left < 0
  })
  return lines.slice(0, Math.max(atLeast, end))
}
