import { readFile } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { textIn } from '../../../shared/base/text.ts'
import type { RepoWiki, RepoWikiPage } from '../../../shared/learned/wiki.ts'
import { folderText } from '../files/folderFile.ts'
import {
  overviewPage,
  PAGE_TEXTS,
  type PackageInfo,
  scriptsPage,
  structurePage,
  structureSummary,
} from './pages.ts'
import { type FoundFile, scanWorkspace, walkProject } from './scan.ts'
import { MAX_BODY, MAX_PAGES, MAX_TITLE } from './store.ts'

const DOC_MAX_DEPTH = 4
const DOC_MAX_BYTES = 120_000
const MAX_DOCS = 4 * MAX_PAGES
const MAX_DOC_PAGES = MAX_PAGES - 2
const MAX_MANIFEST = 60_000
const MAX_SCRIPTS = 40

/** A wiki without a model: the project's own documents, and what it is made of. Null when there is nothing to show. */
export async function buildOfflineWiki(
  workspace: string,
  language: RepoWiki['language'] = 'en',
): Promise<RepoWiki | null> {
  const root = resolve(workspace)
  const docs = await walkDocs(root)
  const files = await scanWorkspace(root)
  const info = readPackageInfo(root)
  const structure = structureSummary(files)
  const texts = PAGE_TEXTS[language]

  const pages: RepoWikiPage[] = []
  let newest = 0
  let hasReadme = false
  for (const doc of docs) {
    if (pages.length === MAX_DOC_PAGES) break
    const body = (await readFile(doc.path, 'utf8').catch(() => '')).slice(0, MAX_BODY)
    if (!body.trim()) continue
    addPage(pages, docTitle(body, doc.rel), body, doc.rel)
    newest = Math.max(newest, doc.mtimeMs)
    hasReadme ||= isReadme(doc.rel)
  }
  if (!hasReadme && (info || structure.total > 0)) {
    const facts = { workspace: root, info, structure, scanned: files.length, docs: docs.length }
    addPage(pages, texts.overview, overviewPage(texts, facts))
  }
  if (structure.total > 0) addPage(pages, texts.structure, structurePage(texts, structure))
  if (info?.scripts.length) addPage(pages, texts.scripts, scriptsPage(texts, info))
  if (pages.length === 0) return null
  return {
    generatedAt: newest || Date.now(),
    language,
    catalog: pages.map(({ slug, title }) => ({ slug, title })),
    pages,
    source: 'repo-docs',
  }
}

/** What people read first stands first. */
async function walkDocs(workspace: string): Promise<FoundFile[]> {
  const docs: FoundFile[] = []
  const found = walkProject(workspace, {
    maxDepth: DOC_MAX_DEPTH,
    maxBytes: DOC_MAX_BYTES,
    takes: (name) => /\.mdx?$/i.test(name),
  })
  for await (const doc of found) {
    if (doc.size > 0) docs.push(doc)
    if (docs.length === MAX_DOCS) break
  }
  const rank = (rel: string) => (isReadme(rel) ? 0 : rel.startsWith('docs/') ? 1 : 2)
  return docs.sort((a, b) => rank(a.rel) - rank(b.rel) || a.rel.localeCompare(b.rel))
}

const isReadme = (rel: string): boolean => /^readme(?:\.|$)/i.test(basename(rel))

function docTitle(body: string, rel: string): string {
  const heading = /^#\s+(\S.*)$/m.exec(body)?.[1]?.trim()
  const name = basename(rel)
    .replace(/\.mdx?$/i, '')
    .replace(/[-_]+/g, ' ')
  return (heading || name || rel).slice(0, MAX_TITLE)
}

function readPackageInfo(workspace: string): PackageInfo | null {
  const manifest = parseRecord(folderText(workspace, 'package.json').slice(0, MAX_MANIFEST))
  if (!manifest) return null
  const { name, description, scripts } = manifest
  const commands = Object.entries(isRecord(scripts) ? scripts : {}).flatMap(
    ([script, command]): PackageInfo['scripts'] =>
      typeof command === 'string' && command.trim() ? [[script, command.trim().slice(0, 300)]] : [],
  )
  return {
    name: textIn(name),
    description: textIn(description),
    scripts: commands.slice(0, MAX_SCRIPTS),
  }
}

function addPage(pages: RepoWikiPage[], title: string, body: string, file?: string): void {
  const base = slugOf(title) || `page-${pages.length + 1}`
  const taken = new Set(pages.map(({ slug }) => slug))
  let slug = base
  for (let next = taken.size + 1; taken.has(slug); next++) slug = `${base.slice(0, 36)}-${next}`
  pages.push({ slug, title: title.slice(0, MAX_TITLE), body: body.slice(0, MAX_BODY), ...(file && { file }) })
}

export const slugOf = (title: string): string =>
  title
    .toLowerCase()
    .replace(/[^a-z0-9-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 40)
