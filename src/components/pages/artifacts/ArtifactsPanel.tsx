/*
 * Shows what the open conversation has produced: figures, checklist, screenshots, files and
 * walkthrough, with the comments below. useProof gathers it all from the store and the settled
 * rows into one object, which the panels read and ProofActions receives whole. A panel with
 * nothing to show is left out, while the four figures always stand. The texts are imported first
 * for their effect on the dictionary, as in the model picker.
 */
import './texts.ts'
import { Camera, FilePen, FileText, SquareTerminal } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { useSettledRows } from '../../../hooks/useSettledRows.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { collectArtifacts, hasProof, type ProofPageData } from '../../../lib/proof/collect.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { classes } from '../../ui/classes.ts'
import { MetricTile } from '../../ui/MetricTile.tsx'
import { SectionTitle } from '../../ui/marks.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { Comments } from './Comments.tsx'
import { ProofActions } from './ProofActions.tsx'
import { EYEBROW } from './texts.ts'

/**
 * These two limits cut only what is drawn here: ProofActions gets the data with all paths and the
 * full walkthrough.
 */
const SHOWN_FILES = 24
const SHOWN_WALKTHROUGH = 2400

/**
 * Each stat is a key of the collected stats. The const assertion keeps the names literal, so the
 * compiler checks the lookup stats[stat].
 */
const FIGURES = [
  { stat: 'edits', label: 'artifacts.edits', Icon: FilePen },
  { stat: 'commands', label: 'artifacts.commands', Icon: SquareTerminal },
  { stat: 'documents', label: 'artifacts.docs', Icon: FileText },
  { stat: 'screenshots', label: 'artifacts.shots', Icon: Camera },
] as const

/** What the open conversation can show for its work, and the page that proves it to others. */
export function ArtifactsPanel() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  // Used as the key of ProofActions, so another conversation mounts it anew and no state is
  // carried over from the last.
  const session = useAppStore((s) => s.session?.id)
  const title = useAppStore((s) => s.session?.title)
  const data = useProof()
  const { stats, todos, screenshots, filesTouched, walkthrough } = data
  return (
    <div className="page">
      <PanelHeader
        eyebrow={text(EYEBROW)}
        title={t('rail.artifacts')}
        description={t(hasProof(stats) ? 'artifacts.subtitle' : 'artifacts.nothingYet')}
      />
      <section className="panel proof-of" aria-label={title}>
        <h3>
          <bdi>{title || '—'}</bdi>
        </h3>
        <ProofActions key={session} data={data} />
      </section>
      <div className="aurora-panel tiles proof-figures">
        {FIGURES.map(({ stat, label, Icon }) => (
          <MetricTile key={stat} icon={<Icon size={14} />} label={t(label)} value={digits(stats[stat])} />
        ))}
      </div>
      <div className="panels proof-panels">
        {todos.length > 0 && <Checklist todos={todos} />}
        {screenshots.length > 0 && (
          <Panel no="02" title={t('artifacts.shots')}>
            <div className="proof-pictures">
              {screenshots.map(({ label, dataUrl }, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two pictures may be the same, and none moves
                <img key={at} src={dataUrl} alt={label} />
              ))}
            </div>
          </Panel>
        )}
        {filesTouched.length > 0 && (
          <Panel no="03" title={t('artifacts.files')}>
            <ul className="proof-files">
              {filesTouched.slice(0, SHOWN_FILES).map((path) => (
                <li key={path} title={path}>
                  <bdi dir="ltr">{path}</bdi>
                </li>
              ))}
            </ul>
          </Panel>
        )}
        {walkthrough && (
          <Panel no="04" title={t('artifacts.walkthrough')}>
            {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls */}
            <div className="proof-walkthrough" dir="auto" tabIndex={0}>
              {walkthrough.slice(0, SHOWN_WALKTHROUGH)}
            </div>
          </Panel>
        )}
      </div>
      <Comments />
    </div>
  )
}

function useProof(): ProofPageData {
  const rows = useSettledRows()
  const id = useAppStore((s) => s.session?.id)
  const title = useAppStore((s) => s.session?.title ?? '')
  const todos = useAppStore((s) => s.todos)
  const model = useAppStore((s) => s.settings.model?.model ?? '')
  // Selected as a boolean, so a change between two other languages leaves the memo as it is.
  const isArabic = useAppStore((s) => s.settings.language === 'ar')
  return useMemo(
    () => collectArtifacts({ session: id ? { id, title } : null, rows, todos, model, isArabic }),
    [rows, id, title, todos, model, isArabic],
  )
}

interface PanelProps {
  no: string
  title: string
  /** Stands at the end of the head. */
  count?: string
  children: ReactNode
}

/**
 * The count is optional and only the checklist passes one; it is set left to right so that "2/5"
 * keeps its order on an Arabic page.
 */
const Panel = ({ no, title, count, children }: PanelProps) => (
  <section className="panel" aria-label={title}>
    <SectionTitle no={no} title={title}>
      {count && (
        <span className="proof-count" dir="ltr">
          {count}
        </span>
      )}
    </SectionTitle>
    {children}
  </section>
)

function Checklist({ todos }: Pick<ProofPageData, 'todos'>) {
  const t = useT()
  const digits = useNumerals()
  // Only the status "completed" counts: two such tasks out of five give "2/5", and any other
  // status leaves its box empty.
  const done = todos.filter(({ status }) => status === 'completed').length
  return (
    <Panel no="01" title={t('artifacts.checklist')} count={digits(`${done}/${todos.length}`)}>
      <ul className="proof-tasks">
        {todos.map(({ content, status }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two tasks may read alike
          <li key={at} className={classes(status === 'completed' && 'is-done')}>
            <input type="checkbox" checked={status === 'completed'} disabled aria-label={content} />
            <bdi>{content}</bdi>
          </li>
        ))}
      </ul>
    </Panel>
  )
}
