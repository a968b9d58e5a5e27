export interface RepoWikiPage {
  slug: string
  title: string
  /** Markdown. */
  body: string
  /** The document that it was read from, in its folder. */
  file?: string
}

/** A guide to a project for somebody who is new there. */
export interface RepoWiki {
  generatedAt: number
  language: 'en' | 'ar'
  catalog: { slug: string; title: string }[]
  pages: RepoWikiPage[]
  /** Written by a model, or put together from the project's own documents. */
  source: 'generated' | 'repo-docs'
}

export interface WikiState {
  wiki: RepoWiki | null
  /** The code has changed since. */
  stale: boolean
  generating: boolean
  source?: RepoWiki['source']
  error?: string
}

export type WikiGenerateResult =
  | { ok: true; pages: number; skipped?: number; offline?: true; source?: 'repo-docs' }
  | { ok: false; error: string }
