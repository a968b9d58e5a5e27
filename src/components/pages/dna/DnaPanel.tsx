/*
 * Puts together the page about what was learned of the user: identity, suggestion, playbook,
 * growth figures, profile, patterns, feedback and the buttons for forgetting. The model comes from
 * useModel, while the playbook, its history and the counts come from the app store, loaded once
 * the page is mounted. Rows report removals by id or timestamp, and known.forget carries them out.
 * The privacy part depends on neither the model nor an error, so forgetting stays within reach
 * when loading has failed.
 */
import './texts.ts'
import { Check, Lightbulb, ListChecks, MessagesSquare, Repeat2, TrendingUp, X } from 'lucide-react'
import { useEffect } from 'react'
import type { UserDNA } from '../../../../shared/learned/userModel.ts'
import { useActions } from '../../../hooks/useActions.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { shortTimeAgo } from '../../../lib/format/relativeTime.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { forgetAll, forgetWorkspace } from '../../../store/learned/forget.ts'
import { HelixIcon } from '../../icons/index.tsx'
import { Button, IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { MetricTile } from '../../ui/MetricTile.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { LoadFailure } from '../kit/ItemList.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { TrustBanner } from '../skills/TrustBanner.tsx'
import { FeedbackRows } from './FeedbackRows.tsx'
import { IdentitySheet } from './IdentitySheet.tsx'
import { isEmptyModel } from './model.ts'
import { PatternRows } from './PatternRows.tsx'
import { PlaybookPanel } from './PlaybookPanel.tsx'
import { ProfilePanel } from './ProfilePanel.tsx'
import { HEAD } from './texts.ts'
import { useModel } from './useModel.ts'

/** What the program has learned about its user, and how to take it back. */
export function DnaPanel() {
  const t = useT()
  const text = useText()
  const playbook = useAppStore((s) => s.playbook)
  const history = useAppStore((s) => s.playbookHistory)
  const lastLearning = useAppStore((s) => s.lastPlaybookLearning)
  const stats = useAppStore((s) => s.dnaStats)
  // Taken from the state without a subscription; the effect below lists the two loaders as
  // dependencies, so it runs again only if they are replaced.
  const { loadDna, loadPlaybook, clearPlaybook } = useAppStore.getState()
  // Kept whole as well as taken apart, because ProfilePanel gets the entire object and the rows
  // use its isOwn and forget.
  const known = useModel()
  const { model, error, refresh } = known

  // The two loads start side by side and neither is awaited, so the parts of the page fill in
  // independently.
  useEffect(() => {
    void loadPlaybook()
    void loadDna()
  }, [loadPlaybook, loadDna])

  // The store's count goes before the model's, and 0 stands in while neither is there. With ?? a
  // counted 0 is kept and does not fall through to the model.
  const sessions = stats?.sessionsObserved ?? model?.stats.sessionsObserved ?? 0
  // The same order as above, so the sheet and the growth tile show one and the same number.
  const patterns = stats?.patterns ?? model?.patterns.length ?? 0
  // Model and error together pick what is shown. With neither, the sheet appears with its fallback
  // words beside the spinner. With an error alone, sheet and spinner are both gone and the failure
  // stands in their place. With both, the failure is shown above the model that is still held.
  return (
    <div className="page">
      <PanelHeader
        eyebrow={text(HEAD.eyebrow)}
        title={text(HEAD.title)}
        description={text(HEAD.description)}
      />
      {error !== null && <LoadFailure error={error} onRefresh={refresh} />}
      {(model || error === null) && (
        <IdentitySheet
          name={model?.profile.name}
          role={model?.profile.role}
          expertise={model?.profile.expertise ?? []}
          {...{ sessions, patterns }}
        />
      )}
      <Suggestion />
      <TrustBanner words="dna" />
      {(playbook || lastLearning) && (
        <PlaybookPanel {...{ playbook, history, lastLearning }} onForget={() => void clearPlaybook()} />
      )}
      {model && !isEmptyModel(model) && <Growth model={model} {...{ sessions, patterns }} />}
      {model && isEmptyModel(model) && <NothingLearned />}
      {!model && error === null && (
        <div className="list-waiting hint" role="status">
          <Spinner size={18} />
          {t('dna.loading')}
        </div>
      )}
      <div className="panels">
        {model && (
          <>
            <ProfilePanel known={known} profile={model.profile} />
            <PatternRows
              patterns={model.patterns}
              isOwn={known.isOwn.pattern}
              onForget={(id) => void known.forget('patterns', id)}
            />
            <FeedbackRows
              feedback={model.feedback}
              total={stats?.feedback ?? model.feedback.length}
              isOwn={known.isOwn.feedback}
              onForget={(ts) => void known.forget('feedback', String(ts))}
            />
          </>
        )}
        <Privacy />
      </div>
    </div>
  )
}

/** What the agent proposes to keep as a skill. */
function Suggestion() {
  const t = useT()
  // Selecting just the text means a new suggestion object with the same words causes no redraw.
  const suggestion = useAppStore((s) => s.dnaSuggestion?.text)
  const dismiss = useAppStore((s) => s.clearDnaSuggestion)
  // Covers both a missing suggestion and one with an empty text, so no bare banner appears.
  if (!suggestion) return null
  return (
    <div role="status" className="banner dna-suggestion">
      <div>
        <Lightbulb size={15} aria-hidden />
        <Stamp tone="clay">{t('dna.suggestion')}</Stamp>
        <span dir="auto">{suggestion}</span>
      </div>
      <IconButton
        aria-label={t('dna.suggestion.dismiss')}
        title={t('dna.suggestion.dismiss')}
        onClick={dismiss}
      >
        <X size={15} aria-hidden />
      </IconButton>
    </div>
  )
}

/**
 * Sessions and patterns are passed in because the parent has already settled which source counts;
 * the facts and the time of the last update are read from the model itself.
 */
function Growth({ model, sessions, patterns }: { model: UserDNA; sessions: number; patterns: number }) {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  const { factsRecorded, updatedAt } = model.stats
  // A missing or NaN count of facts becomes 0, since toLocaleString below needs a number.
  const tiles = [
    { label: t('dna.tile.sessions'), count: sessions, Icon: MessagesSquare },
    { label: t('dna.tile.facts'), count: factsRecorded || 0, Icon: ListChecks },
    { label: t('dna.tile.patterns'), count: patterns, Icon: Repeat2 },
  ]
  // Counts are first grouped in the en-US manner and then passed through digits, so 1234 goes in
  // as "1,234". A missing or zero updatedAt reads as never, not as a time long past.
  return (
    <section className="dna-growth" aria-label={t('dna.growth')}>
      <div className="aurora-panel tiles">
        {tiles.map(({ label, count, Icon }) => (
          <MetricTile
            key={label}
            icon={<Icon size={14} strokeWidth={1.7} aria-hidden />}
            label={label}
            title={label}
            value={digits(count.toLocaleString('en-US'))}
          />
        ))}
      </div>
      <p className="hint">
        <TrendingUp size={13} aria-hidden />
        {t('dna.growth')} · {t('dna.updatedAt')}:{' '}
        {updatedAt ? digits(shortTimeAgo(updatedAt, language)) : t('dna.never')}
      </p>
    </section>
  )
}

/**
 * Shown only for a model that has arrived and is empty; while it is still loading, the parent
 * shows the spinner instead.
 */
function NothingLearned() {
  const t = useT()
  return (
    <EmptyState icon={<HelixIcon size={30} />} title={t('dna.emptyTitle')} sub={t('dna.emptySub')}>
      <details className="dna-how">
        <summary>{t('dna.howTitle')}</summary>
        <ol>
          {['dna.how1', 'dna.how2', 'dna.how3'].map((step) => (
            <li key={step}>{t(step)}</li>
          ))}
        </ol>
      </details>
    </EmptyState>
  )
}

/** Where it is kept, and how to have it forgotten. */
function Privacy() {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  // Shows a small spinner beside the buttons while the store is loading, but does not disable
  // them.
  const isLoading = useAppStore((s) => s.dnaLoading)
  // One busy state serves both buttons, so neither kind of forgetting can be started from here
  // while the other runs.
  const { busy, run } = useActions()
  // Takes either of the two forget functions, which must share a signature. The state is read when
  // the action runs, so it works on the workspace open at that time.
  const forget = (action: typeof forgetAll) => void run('forget', () => action(useAppStore.getState()))
  // Forgetting the workspace needs one to be open; forgetting everything does not.
  return (
    <section className="banner is-wide dna-privacy" aria-label={t('dna.privacy.title')}>
      <div>
        <Check size={15} aria-hidden />
        <Stamp tone="ok">{t('dna.privacy.title')}</Stamp>
        <p>{t('dna.privacy')}</p>
      </div>
      <div className="item-end">
        {isLoading && <Spinner size={12} />}
        <Button
          title={t('dna.forget.tip')}
          disabled={!workspace || busy !== null}
          onClick={() => forget(forgetWorkspace)}
        >
          {t('dna.forgetWs')}
        </Button>
        <Button
          variant="danger"
          title={t('dna.forgetAll.tip')}
          disabled={busy !== null}
          onClick={() => forget(forgetAll)}
        >
          {t('dna.forgetAll')}
        </Button>
      </div>
    </section>
  )
}
