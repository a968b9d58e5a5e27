/*
 * Shows what earlier runs have taught: version, number of lessons, latest learning, a timeline,
 * and a history that opens on demand. The panel must work with a playbook, with only the latest
 * learning, or with both, because its parent shows it as soon as one of them exists. Version and
 * summary therefore fall back from the first to the second. The button for forgetting sits inside
 * the opened history.
 */
import { BookOpen, ChevronDown } from 'lucide-react'
import { useId, useState } from 'react'
import type { PlaybookData, PlaybookRevision } from '../../../../shared/learned/playbook.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { shortTimeAgo } from '../../../lib/format/relativeTime.ts'
import { type AppStore, useAppStore } from '../../../store/appStore.ts'
import { Button } from '../../ui/Button.tsx'
import { IconTile, Stamp } from '../../ui/marks.tsx'
import { PlaybookTimeline } from './PlaybookTimeline.tsx'
import { CHANGE_SIGNS, SECTION_STAMPS } from './tables.ts'

/**
 * Limits the opened list only; the number on the toggle is the full length of the history, so 30
 * may stand there above 12 entries.
 */
const MAX_REVISIONS = 12
/**
 * Further changes in a revision are left out without a hint.
 */
const MAX_CHANGES = 6

interface PlaybookPanelProps {
  playbook: PlaybookData | null
  /** Newest first. */
  history: readonly PlaybookRevision[]
  /**
   * Stands in for version and summary while no playbook is loaded, but adds nothing to the count
   * of lessons.
   */
  lastLearning: AppStore['lastPlaybookLearning']
  onForget: () => void
}

/** What runs in this folder have taught the next ones. */
export function PlaybookPanel({ playbook, history, lastLearning, onForget }: PlaybookPanelProps) {
  const t = useT()
  const digits = useNumerals()
  // Ties the toggle to the list it opens, with an id that stays unique on the page.
  const list = useId()
  const [isOpen, setOpen] = useState(false)
  // Falls to 0 only when neither source has a version.
  const version = playbook?.version ?? lastLearning?.version ?? 0
  // Uses || where the version uses ??, so an empty lastLearned also gives way to the summary.
  const learned = playbook?.lastLearned || lastLearning?.summary
  const lessons = playbook ? lessonsIn(playbook) : 0
  // The hint for an empty playbook needs both no learned text and no lessons. The toggle names the
  // list in aria-controls only while it is open, as the element does not exist otherwise.
  return (
    <section className="panel playbook" aria-label={t('pb.title')} title={t('pb.tip')}>
      <header>
        <IconTile icon={<BookOpen size={16} aria-hidden />} tone="var(--agent)" />
        <div>
          <h3>
            {t('pb.title')}
            <Stamp dir="ltr" title={t('pb.version')}>
              {digits(`v${version}`)}
            </Stamp>
          </h3>
          <p className="hint">{t('pb.sub')}</p>
        </div>
        <Stamp title={t('pb.countTip')}>{digits(lessons)}</Stamp>
      </header>
      {learned ? (
        <p role="status" className="playbook-learned">
          <span className="tag">{t('pb.learned')}</span>
          <span dir="auto">{learned}</span>
        </p>
      ) : (
        lessons === 0 && <p className="hint">{t('pb.empty')}</p>
      )}
      <PlaybookTimeline history={history} />
      <button
        type="button"
        className="playbook-toggle"
        aria-expanded={isOpen}
        aria-controls={isOpen ? list : undefined}
        onClick={() => setOpen(!isOpen)}
      >
        {t('pb.timeline')} ({digits(history.length)})
        <ChevronDown size={14} aria-hidden />
      </button>
      {isOpen && (
        <div id={list} className="playbook-history">
          {history.length === 0 ? (
            <p className="hint">{t('pb.noHistory')}</p>
          ) : (
            <ol>
              {history.slice(0, MAX_REVISIONS).map((revision) => (
                <Revision key={revision.version} revision={revision} />
              ))}
            </ol>
          )}
          <Button variant="ghost" onClick={onForget}>
            {t('pb.forget')}
          </Button>
        </div>
      )}
    </section>
  )
}

/**
 * Flattens the four lists into one and counts it: 2 worked, 1 failed, 0 preferences and 3 recipes
 * give 6. A new kind of lesson has to be added here to be counted.
 */
const lessonsIn = ({ worked, failed, preferences, recipes }: PlaybookData): number =>
  [worked, failed, preferences, recipes].flat().length

/**
 * Each action must have an entry in CHANGE_SIGNS, since its tone and sign are read without a
 * check. The key is built from section, action and text, so a revision should not hold the same
 * change twice.
 */
function Revision({ revision: { version, ts, summary, changes } }: { revision: PlaybookRevision }) {
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  return (
    <li>
      <div className="dna-facts">
        <Stamp dir="ltr">{digits(`v${version}`)}</Stamp>
        <span>{digits(shortTimeAgo(ts, language))}</span>
      </div>
      {summary && <p dir="auto">{summary}</p>}
      <ul>
        {changes.slice(0, MAX_CHANGES).map(({ section, action, text }) => (
          <li key={`${section} ${action} ${text}`}>
            <b title={action} data-tone={CHANGE_SIGNS[action].tone}>
              {CHANGE_SIGNS[action].sign}
            </b>
            <Stamp>{SECTION_STAMPS[section]}</Stamp>
            <span dir="auto">{text}</span>
          </li>
        ))}
      </ul>
    </li>
  )
}
