/*
 * Shows the wiki of the open folder, or asks for a folder when there is none. The stored wiki is
 * loaded for each workspace, the chosen slug picks the page, and the drawing and the reader both
 * get that same page. Generation runs beside this: while it has a stage, progress takes the
 * reader's place, and once it succeeds it reloads the wiki. The first import also registers the
 * texts that are looked up here by key.
 */
import './texts.ts'
import { BookOpenText } from 'lucide-react'
import { useState } from 'react'
import type { WikiState } from '../../../../shared/learned/wiki.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { ask } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { LoadFailure } from '../kit/ItemList.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { DESCRIPTION } from './texts.ts'
import { useGeneration } from './useGeneration.ts'
import { WikiReader } from './WikiReader.tsx'
import { WikiSpread } from './WikiSpread.tsx'

/** A guide to the open folder: what its own documents say, or what a model has written from its files. */
export function WikiPage({ workspace }: { workspace: string }) {
  const t = useT()
  const text = useText()
  return (
    <div className="page is-embedded">
      <PanelHeader eyebrow="08 / WIKI" title={t('rail.wiki')} description={text(DESCRIPTION)} />
      {workspace ? (
        <Wiki workspace={workspace} />
      ) : (
        <EmptyState icon={<BookOpenText size={24} strokeWidth={1.5} aria-hidden />} sub={t('wiki.needWs')} />
      )}
    </div>
  )
}

function Wiki({ workspace }: { workspace: string }) {
  const [slug, setSlug] = useState<string | null>(null)
  const load = useLoad(() => readWiki(workspace), [workspace])
  const { stage, error, start } = useGeneration(workspace, load.reload)
  const { wiki, stale = false } = load.data ?? {}
  // Before a choice, or when the loaded wiki has no page of that slug, the first page is shown. A
  // wiki without pages leaves this undefined and is treated as no wiki.
  const page = wiki?.pages.find((one) => one.slug === slug) ?? wiki?.pages[0]
  const generate = () => void start()
  // The order of the cases matters. A running stage hides both errors, and an error of generation
  // goes before one of loading. A wiki that is already there stays readable after a failed
  // generation, and the spinner appears only when there is nothing to show yet.
  return (
    <>
      {wiki && page && <WikiSpread wiki={wiki} page={page} />}
      {!stage && error && (
        <p role="alert" className="banner is-bad">
          <span dir="auto">{error}</span>
        </p>
      )}
      {!stage && !error && load.error && <LoadFailure error={load.error} onRefresh={load.reload} />}
      {stage ? (
        <Progress {...stage} />
      ) : wiki && page ? (
        <WikiReader wiki={wiki} page={page} isStale={stale} onSelect={setSlug} onRegenerate={generate} />
      ) : load.loading ? (
        <div className="list-waiting">
          <Spinner size={18} />
        </div>
      ) : (
        <NoWiki isUnreadable={load.error !== null} onGenerate={generate} />
      )}
    </>
  )
}

async function readWiki(workspace: string): Promise<WikiState> {
  const state = await ask('wikiGet', workspace)
  // An error that comes along with a wiki is let through, so the wiki still shows. Without one it
  // is thrown, which turns it into the load's error.
  if (!state.wiki && state.error) throw new Error(state.error)
  return state
}

/**
 * The stage's name is part of the text key, so each name needs an entry in the table. The general
 * hint stands in while there is no detail.
 */
function Progress({ name, detail }: { name: string; detail: string }) {
  const t = useT()
  return (
    <div role="status">
      <EmptyState
        icon={<Spinner size={24} />}
        title={t(`wiki.stage.${name}`)}
        sub={detail || t('wiki.stageHint')}
      />
    </div>
  )
}

/**
 * Generating is offered in both cases, so a wiki that can't be read can still be replaced.
 */
function NoWiki({ isUnreadable, onGenerate }: { isUnreadable: boolean; onGenerate: () => void }) {
  const t = useT()
  return (
    <EmptyState
      icon={<BookOpenText size={24} strokeWidth={1.5} aria-hidden />}
      sub={t(isUnreadable ? 'wiki.loadFailed' : 'wiki.empty')}
    >
      <Button variant="primary" onClick={onGenerate}>
        {t('wiki.generate')}
      </Button>
    </EmptyState>
  )
}
