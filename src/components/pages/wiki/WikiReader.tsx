/*
 * Lays out a header with the wiki's age and origin, the numbered catalogue, and the open page as
 * Markdown. It holds no choice of its own: the catalogue's buttons and the links within a page
 * both report a slug through onSelect, and the parent passes the new page back in. Links get at
 * the pages through a context, because the Markdown renderer creates them. The body is keyed by
 * slug, so another page mounts afresh.
 */
import { RefreshCw, TriangleAlert } from 'lucide-react'
import { type ComponentProps, createContext, use, useMemo } from 'react'
import type { Components, ExtraProps } from 'react-markdown'
import type { RepoWiki, RepoWikiPage } from '../../../../shared/learned/wiki.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { twoDigits } from '../../../lib/format/twoDigits.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ELEMENTS } from '../../chat/body/elements.tsx'
import { Link } from '../../chat/body/Link.tsx'
import { MarkdownBody } from '../../chat/body/MarkdownBody.tsx'
import { Button } from '../../ui/Button.tsx'
import { classes } from '../../ui/classes.ts'
import { Stamp } from '../../ui/marks.tsx'
import { linkedPage } from './links.ts'
import { PAGES } from './texts.ts'

interface WikiReaderProps {
  wiki: RepoWiki
  page: RepoWikiPage
  /** The code has changed since. */
  isStale: boolean
  onSelect: (slug: string) => void
  onRegenerate: () => void
}

/** The catalogue, and the page that is open. */
export function WikiReader({ wiki, page, isStale, onSelect, onRegenerate }: WikiReaderProps) {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  // Any source other than the repo's own documents is labelled as generated.
  const source = wiki.source === 'repo-docs' ? 'docs' : 'generated'
  // Arabic is asked for Latin digits here; the result then goes through digits() like the counts
  // beside it.
  const written = new Date(wiki.generatedAt).toLocaleString(language === 'ar' ? 'ar-u-nu-latn' : 'en-US')
  // Kept the same object until one of its parts changes; a new one on every render would make each
  // link in the page render again.
  const shown = useMemo(() => ({ pages: wiki.pages, page, onSelect }), [wiki, page, onSelect])
  return (
    <section className="wiki">
      <header>
        <span className="hint">
          <bdi>{digits(written)}</bdi> · {digits(wiki.pages.length)} {text(PAGES)} ·{' '}
          <span title={t(`wiki.source.${source}.title`)}>{t(`wiki.source.${source}`)}</span>
        </span>
        {isStale && (
          <Stamp tone="warn" title={t('wiki.staleTitle')}>
            <TriangleAlert size={11} aria-hidden />
            {t('wiki.stale')}
          </Stamp>
        )}
        <Button onClick={onRegenerate}>
          <RefreshCw size={13} aria-hidden />
          {t('wiki.regenerate')}
        </Button>
      </header>
      <nav aria-label={t('wiki.spread.index')}>
        {wiki.catalog.map(({ slug, title }, at) => (
          <button
            key={slug}
            type="button"
            title={title}
            aria-current={slug === page.slug ? 'page' : undefined}
            className={classes('wiki-entry', slug === page.slug && 'is-active')}
            onClick={() => onSelect(slug)}
          >
            <span className="sec-no">{digits(twoDigits(at + 1))}</span>
            <bdi>{title}</bdi>
          </button>
        ))}
      </nav>
      <article className="panel" aria-label={page.title}>
        <Shown value={shown}>
          <MarkdownBody key={page.slug} text={page.body} elements={WIKI_ELEMENTS} />
        </Shown>
      </article>
    </section>
  )
}

/**
 * There is no usable default: a WikiLink outside this provider would fail as it takes the null
 * apart.
 */
const Shown = createContext<Pick<WikiReaderProps, 'page' | 'onSelect'> & { pages: RepoWikiPage[] }>(
  null as never,
)

/** Leads to another page of the wiki, or wherever a link in the conversation would. */
function WikiLink(link: ComponentProps<'a'> & ExtraProps) {
  const { pages, page, onSelect } = use(Shown)
  // Resolved against the open page, so a relative link such as "setup.md" depends on where it
  // stands. A missing or empty href leads to no page.
  const target = link.href && linkedPage(pages, page, link.href)
  if (!target) return <Link {...link} />
  return (
    <a
      href={link.href}
      title={target.title}
      onClick={(event) => {
        // The href is a name within the wiki and not an address to load, so the browser must not
        // follow it.
        event.preventDefault()
        onSelect(target.slug)
      }}
    >
      {link.children}
    </a>
  )
}

/**
 * Built once, so WikiLink stays the same component between renders. It must come after the spread
 * to replace the conversation's own link.
 */
const WIKI_ELEMENTS: Components = { ...ELEMENTS, a: WikiLink }
