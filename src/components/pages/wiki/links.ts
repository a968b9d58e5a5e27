import type { RepoWikiPage } from '../../../../shared/learned/wiki.ts'
import { headingNames } from '../../chat/body/targets.ts'

/**
 * The page that a link in `from` means: "setup", "#setup" and "setup.md" by its name, "docs/setup.md" also by the file
 * that it was read from. A heading of the page itself goes before another page.
 */
export function linkedPage(
  pages: readonly RepoWikiPage[],
  from: RepoWikiPage,
  href: string,
): RepoWikiPage | undefined {
  const here = `wiki:///${from.file ?? ''}`
  const url = URL.canParse(href, here) ? new URL(href, here) : null
  if (url?.protocol !== 'wiki:' || url.host) return undefined
  const [path, place] = [plain(url.pathname).slice(1), plain(url.hash).slice(1)]
  if (href.startsWith('#')) return hasHeading(from.body, place) ? undefined : bySlug(pages, place)
  const slug = path.replace(/^.*\//, '').replace(/\.mdx?$/i, '')
  return pages.find(({ file }) => file === path) ?? bySlug(pages, slug)
}

const bySlug = (pages: readonly RepoWikiPage[], name: string) =>
  pages.find(({ slug }) => slug === name.toLowerCase())

const hasHeading = (body: string, name: string) =>
  headingNames([...body.matchAll(/^#{1,6}\s+(.+)$/gm)].map(([, title = '']) => title)).includes(
    name.toLowerCase(),
  )

function plain(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
