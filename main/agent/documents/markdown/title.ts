/** The text without a heading at its top that says what the document's title says already. */
export function withoutTitle(markdown: string, title: string): string {
  const [top, heading] = /^\s*#{1,6}[^\S\n]+([^\n]+?)[^\S\n]*(?:\n|$)/.exec(markdown) ?? []
  return top !== undefined && bare(heading ?? '') === bare(title) ? markdown.slice(top.length) : markdown
}

const bare = (text: string): string => text.replace(/[*_`]/g, '').replace(/\s+/g, ' ').trim().toLowerCase()
