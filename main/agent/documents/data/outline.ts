const MARKDOWN_OUTLINE_MAX_HEADINGS = 200

/** The headings of a Markdown text, each with its line. `where` names the file, if there is one. */
export function outlineOf({ text, where }: { text: string; where: string }): string {
  const lines = text.split('\n')
  const headings: string[] = []
  let isCode = false
  for (const [at, line] of lines.entries()) {
    if (/^\s*(?:```|~~~)/.test(line)) isCode = !isCode
    const [, marks = '', title = ''] = (!isCode && /^(#{1,6})\s(.+)$/s.exec(line)) || []
    if (title.trim() !== '')
      headings.push(`${'  '.repeat(marks.length - 1)}L${at + 1} ${marks} ${titleOf(title)}`)
  }
  const count = headings.length
  if (count === 0) return `markdown_outline: no ATX (#) headings found (${lines.length} lines${where}).`
  const shown = headings.slice(0, MARKDOWN_OUTLINE_MAX_HEADINGS)
  const cut = count > shown.length ? ` [showing ${shown.length}]` : ''
  return [`markdown_outline: ${count} heading(s)${cut}`, ...shown].join('\n')
}

/** Without the marks that may close a heading, and without bold ones. */
function titleOf(text: string): string {
  const title = text.trim()
  let end = title.length
  while (title[end - 1] === '#') end--
  return title
    .slice(0, end)
    .trimEnd()
    .replace(/\*\*([^*]+)\*\*/g, '$1')
}
