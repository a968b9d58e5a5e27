import { createHash } from 'node:crypto'
import { join, resolve } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import type { RepoWiki, RepoWikiPage } from '../../../shared/learned/wiki.ts'
import { platform } from '../../platform/index.ts'
import { writeAtomic } from '../files/atomicWrite.ts'
import { jsonText, readJson } from '../files/jsonStore.ts'

export const MAX_PAGES = 8
/** An offline wiki has up to six documents and three pages of its own. */
const MAX_CATALOG = 9
export const MAX_TITLE = 80
export const MAX_BODY = 20_000

/** Outside the project, so that nothing of it is committed. */
export const wikiDir = (workspace: string): string =>
  join(
    platform().paths.userData(),
    'wiki',
    createHash('sha1').update(resolve(workspace)).digest('hex').slice(0, 16),
  )

/** "damaged" when there is a file that holds no wiki. */
export function readWiki(workspace: string): RepoWiki | 'damaged' | null {
  try {
    const stored = readJson(join(wikiDir(workspace), 'wiki.json'))
    return stored?.value || stored?.fault ? (sanitizeWiki(stored.value) ?? 'damaged') : null
  } catch {
    return 'damaged'
  }
}

/** What the code was like when the wiki was written. */
export function readSignature(workspace: string): string | null {
  try {
    const meta = readJson(join(wikiDir(workspace), 'meta.json'))?.value
    return isRecord(meta) && typeof meta.signature === 'string' ? meta.signature : null
  } catch {
    return null
  }
}

export async function saveWiki(workspace: string, wiki: RepoWiki, signature: string): Promise<void> {
  const folder = wikiDir(workspace)
  await writeAtomic(join(folder, 'wiki.json'), jsonText(wiki))
  await writeAtomic(join(folder, 'meta.json'), jsonText({ generatedAt: wiki.generatedAt, signature }))
}

function sanitizeWiki(raw: unknown): RepoWiki | null {
  if (!isRecord(raw)) return null
  const bySlug = new Map<string, RepoWikiPage>()
  for (const page of Array.isArray(raw.pages) ? raw.pages : [])
    if (isPage(page) && !bySlug.has(page.slug))
      bySlug.set(page.slug, {
        slug: page.slug,
        title: page.title.slice(0, MAX_TITLE),
        body: page.body.slice(0, MAX_BODY),
      })
  const pages = [...bySlug.values()]
  if (pages.length === 0) return null
  const catalog: { slug: string; title: string }[] = Array.isArray(raw.catalog)
    ? raw.catalog.filter(isEntry).slice(0, MAX_CATALOG)
    : pages
  return {
    generatedAt: Number.isFinite(raw.generatedAt) ? Number(raw.generatedAt) : 0,
    language: raw.language === 'ar' ? 'ar' : 'en',
    catalog: catalog.map(({ slug, title }) => ({ slug, title })),
    pages,
    source: raw.source === 'repo-docs' ? 'repo-docs' : 'generated',
  }
}

const isEntry = (raw: unknown): raw is { slug: string; title: string } =>
  isRecord(raw) && typeof raw.slug === 'string' && typeof raw.title === 'string'

const isPage = (raw: unknown): raw is RepoWikiPage =>
  isEntry(raw) && 'body' in raw && typeof raw.body === 'string' && raw.body.trim() !== ''
