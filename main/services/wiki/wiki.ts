import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import type { RepoWiki, RepoWikiPage, WikiGenerateResult, WikiState } from '../../../shared/learned/wiki.ts'
import { isFolder } from '../files/isFolder.ts'
import { logLine } from '../log/log.ts'
import { redactSecrets } from '../safety/redact.ts'
import { buildOfflineWiki, slugOf } from './offline.ts'
import { catalogPrompt, PAGE_FILES, pagePrompt, wikiSystemPrompt } from './prompts.ts'
import { codeSignature, scanWorkspace, type WikiSourceFile } from './scan.ts'
import { MAX_BODY, MAX_PAGES, MAX_TITLE, readSignature, readWiki, saveWiki } from './store.ts'

const INVENTORY_HEAD = 220
const MAX_INVENTORY = 90_000
const PAGE_FILE_CHARS = 7000
const MAX_SOURCES = 60_000

export interface WikiWriter {
  language: RepoWiki['language']
  /** Asks the user's model; null when there is no key for it. */
  ask: ((system: string, prompt: string) => Promise<string>) | null
  onStage(stage: string, detail: string): void
}

/** Workspaces whose wiki is being written. */
const atWork = new Set<string>()

/** What there is to read of a project: the saved wiki, else its own documents. */
export async function getWiki(workspace: string): Promise<WikiState> {
  const root = resolve(workspace)
  const state = { stale: false, generating: atWork.has(root) }
  const saved = readWiki(root)
  if (saved === 'damaged')
    return { ...state, wiki: null, error: 'The saved wiki is unreadable. Generate it again.' }
  if (saved) {
    const signature = readSignature(root)
    const stale = signature !== null && signature !== codeSignature(await scanWorkspace(root))
    return { ...state, wiki: saved, stale, source: saved.source }
  }
  const offline = await buildOfflineWiki(root)
  if (offline) return { ...state, wiki: offline, source: offline.source }
  const error =
    'No readable source files or Markdown docs were found in this folder. Add a README.md or source files, then refresh.'
  return { ...state, wiki: null, error }
}

/** Has the user's model write the wiki of a project. Never rejects. */
export async function generateWiki(workspace: string, writer: WikiWriter): Promise<WikiGenerateResult> {
  const root = resolve(workspace)
  if (atWork.has(root)) return failed('A wiki generation is already running for this workspace.')
  const { ask } = writer
  if (!ask)
    return failed(
      "no_api_key: add a provider key in Settings first to generate the AI wiki. Your repo's Markdown docs (README.md, docs/*.md) and source structure are still read and shown without a key.",
    )
  atWork.add(root)
  try {
    return await generate(root, { ...writer, ask })
  } catch (error) {
    return failed(messageOf(error))
  } finally {
    atWork.delete(root)
  }
}

type Asking = WikiWriter & { ask: NonNullable<WikiWriter['ask']> }

async function generate(root: string, writer: Asking): Promise<WikiGenerateResult> {
  const { language, onStage } = writer
  onStage('scan', '')
  const files = await scanWorkspace(root)
  if (files.length === 0)
    return failed(
      'No readable source files found. Hidden/dependency folders, binaries, lockfiles and credential-named files are skipped on purpose.',
    )
  const signature = codeSignature(files)
  const question = questionTo(writer)

  onStage('catalog', String(files.length))
  const entries = parseCatalog(await question(catalogPrompt(inventoryOf(files))))
  if (entries.length > 0) onStage('pages', String(entries.length))
  const pages: RepoWikiPage[] = []
  for (const { slug, title, files: wanted } of entries) {
    const body = await question(pagePrompt(title, slug, await sourcesOf(wanted, files)))
    if (body) pages.push({ slug, title, body: body.slice(0, MAX_BODY) })
  }
  if (pages.length === 0) return saveOffline(root, language, signature)

  onStage('save', '')
  const catalog = pages.map(({ slug, title }) => ({ slug, title }))
  await saveWiki(root, { generatedAt: Date.now(), language, catalog, pages, source: 'generated' }, signature)
  const skipped = entries.length - pages.length
  return { ok: true, pages: pages.length, ...(skipped > 0 && { skipped }) }
}

/** The answer to a prompt; empty when the call has failed. */
const questionTo =
  ({ ask, language }: Asking) =>
  async (prompt: string): Promise<string> => {
    try {
      return (await ask(wikiSystemPrompt(language), prompt)).trim()
    } catch (error) {
      logLine('warn', 'wiki', `the model gave no answer: ${redactSecrets(messageOf(error))}`)
      return ''
    }
  }

/** Without an answer the project's own documents are still worth reading, but not in place of what a model wrote. */
async function saveOffline(
  root: string,
  language: RepoWiki['language'],
  signature: string,
): Promise<WikiGenerateResult> {
  const saved = readWiki(root)
  if (saved !== 'damaged' && saved?.source === 'generated')
    return failed('The model gave no usable wiki. The saved one was kept.')
  const wiki = await buildOfflineWiki(root, language)
  if (!wiki) return failed('No readable source or Markdown files were found in this folder.')
  await saveWiki(root, wiki, signature)
  return { ok: true, pages: wiki.pages.length, offline: true, source: 'repo-docs' }
}

const inventoryOf = (files: readonly WikiSourceFile[]): string =>
  files
    .map(({ rel, size, head }) => `- ${rel} (${size}b): ${beginning(head, INVENTORY_HEAD)}`)
    .join('\n')
    .slice(0, MAX_INVENTORY)

/** Masked before it is cut: half a key is no longer known as one. */
const beginning = (text: string, length: number): string =>
  redactSecrets(text.slice(0, 2 * length)).slice(0, length)

interface CatalogEntry {
  slug: string
  title: string
  files: string[]
}

/** The pages that a model has planned, however it has wrapped them. */
export function parseCatalog(reply: string): CatalogEntry[] {
  const { pages } = parseRecord(reply.slice(reply.indexOf('{'), reply.lastIndexOf('}') + 1)) ?? {}
  const bySlug = new Map<string, CatalogEntry>()
  for (const page of Array.isArray(pages) ? pages : []) {
    if (!isRecord(page) || typeof page.slug !== 'string' || typeof page.title !== 'string') continue
    const slug = slugOf(page.slug)
    if (!slug || bySlug.has(slug)) continue
    const files = (Array.isArray(page.files) ? page.files : []).filter(isPath).slice(0, PAGE_FILES)
    bySlug.set(slug, { slug, title: page.title.slice(0, MAX_TITLE), files })
  }
  return [...bySlug.values()].slice(0, MAX_PAGES)
}

const isPath = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

async function sourcesOf(wanted: readonly string[], files: readonly WikiSourceFile[]): Promise<string> {
  const chunks: string[] = []
  for (const path of wanted) {
    const file = files.find(({ rel }) => rel === path) ?? files.find(({ rel }) => rel.endsWith(path))
    if (!file) continue
    const text = await readFile(file.path, 'utf8').catch(() => file.head)
    chunks.push(`--- ${file.rel} ---\n${beginning(text, PAGE_FILE_CHARS)}`)
  }
  return chunks.join('\n\n').slice(0, MAX_SOURCES) || '(none — infer from the earlier inventory)'
}

const MARKERS = 'README.md readme.md package.json docs src .git pyproject.toml go.mod'.split(' ')

/** Whether the page may ask about a folder: one that was opened here, or that is plainly a project. */
export async function isAllowedWikiWorkspace(
  workspace: string,
  recentPaths: readonly string[],
): Promise<boolean> {
  const root = resolve(workspace)
  if (dirname(root) === root) return false
  if (recentPaths.some((path) => resolve(path) === root)) return true
  return (await isFolder(root)) && MARKERS.some((name) => existsSync(join(root, name)))
}

const failed = (error: string): WikiGenerateResult => ({ ok: false, error })
