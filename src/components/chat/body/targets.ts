import { joinWorkspacePath, moved } from '../../../lib/paths.ts'

/** The file that a link without an address means: from the top of the workspace, or with its whole path. */
export function linkedPath(workspace: string, href: string): string | null {
  const path = decoded(href.replace(/[?#].*$/, '').replace(/(?::\d+){1,2}$/, ''))
  if (!workspace || !path || path.startsWith('//')) return null
  if (moved(path, workspace, workspace)) return path
  return joinWorkspacePath(workspace, path.replace(/^(?:\.?\/)+/, ''))
}

/** The place in an answer that "#name" leads to: a note, or a heading by its words. */
export function linkedPlace(link: Element | null, href: string): Element | undefined {
  const answer = link?.closest('.markdown')
  const name = decoded(href.slice(1))
  if (!answer || !name) return undefined
  const noted = answer.querySelector(`[id=${JSON.stringify(name)}]`)
  if (noted) return noted
  const headings = [...answer.querySelectorAll('h1, h2, h3, h4, h5, h6')]
  const names = headingNames(headings.map(({ textContent }) => textContent ?? ''))
  return headings[names.indexOf(name.toLowerCase())]
}

/** The names of headings as links write them. The second of the same words has a "-1" behind it. */
export function headingNames(titles: readonly string[]): string[] {
  const counts = new Map<string, number>()
  return titles.map((title) => {
    const name = title
      .toLowerCase()
      .replace(/[^\p{L}\p{M}\p{N}_\- ]/gu, '')
      .replaceAll(' ', '-')
    const count = counts.get(name) ?? 0
    counts.set(name, count + 1)
    return count > 0 ? `${name}-${count}` : name
  })
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
