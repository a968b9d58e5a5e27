/*
 * Draws the open conversation as a scrolling column of bands, with the means to load earlier rows,
 * jump to the end and send the last prompt again. The messages come from the store. Those left
 * after the hidden ones are cut off become bands, while the lookups for results, turn starts and
 * the retryable reply are worked out over the whole conversation. The two scroll hooks share the
 * same box, and atEnd goes from the first into the second, so their order matters. During loading,
 * the starters, the review dock and the bands stay away, and placeholder bars stand in their
 * place.
 */
import { ArrowDown } from 'lucide-react'
import { useMemo } from 'react'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useReducedMotion } from '../../../hooks/useReducedMotion.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { TranscriptBand } from '../bands/TranscriptBand.tsx'
import { PlanCard } from '../docks/PlanCard.tsx'
import { ProofRibbon } from '../docks/ProofRibbon.tsx'
import { ReviewDock } from '../docks/ReviewDock.tsx'
import { useFollowScroll } from '../hooks/useFollowScroll.ts'
import { useMountedRows } from '../hooks/useMountedRows.ts'
import { useSessionLoading } from '../hooks/useSessionLoading.ts'
import { ReplyAnnouncer } from '../ReplyAnnouncer.tsx'
import { Starters } from '../Starters.tsx'
import { lastPrompt, resultsByCall, retryableRow, transcriptBands, turnStarts } from './rowsOnShow.ts'

/**
 * One shared array for when there is no session. A new [] from the selector would count as a
 * change at each read, and the memos that depend on rows would be worked out again.
 */
const NO_ROWS: ChatMessage[] = []

/** The open conversation, from the newest rows back. */
export function Transcript() {
  const t = useT()
  const digits = useNumerals()
  const isCalm = useReducedMotion()
  const isLoading = useSessionLoading()
  const sessionId = useAppStore((s) => s.session?.id)
  const rows = useAppStore((s) => s.session?.messages ?? NO_ROWS)
  const running = useAppStore((s) => s.running)
  const { box, content, atEnd, unseen, handlers, jumpToEnd } = useFollowScroll(sessionId, rows.at(-1))

  const { hidden, showEarlier } = useMountedRows(box, sessionId, rows.length, atEnd)
  // Here hidden counts from the oldest row: with 300 rows and 250 hidden, the last 50 are grouped
  // into bands.
  const bands = useMemo(() => transcriptBands(hidden > 0 ? rows.slice(hidden) : rows), [rows, hidden])
  const results = useMemo(() => resultsByCall(rows), [rows])
  // Needs the whole conversation. turnStarts begins with a turn open, so from the mounted rows
  // alone it would take the first reply among them for a turn's start, even in the middle of a
  // turn.
  const starts = useMemo(() => turnStarts(rows), [rows])
  // During a run no reply can be asked for again, so the id is dropped until the run is over.
  const retryable = useMemo(() => (running ? undefined : retryableRow(rows)), [rows, running])

  return (
    <div className="transcript">
      <div className="transcript-scroll" ref={box} aria-busy={isLoading} {...handlers}>
        <div className="transcript-rows" ref={content}>
          {isLoading && <LoadingRows />}
          {!isLoading && rows.length === 0 && <Starters />}
          {!isLoading && hidden > 0 && (
            <button
              type="button"
              className="load-earlier"
              title={t('chat.loadEarlier.hint')}
              onClick={showEarlier}
            >
              {t('chat.loadEarlier')}
              <span dir="ltr">
                {` · ${digits(hidden)} earlier hidden · showing ${digits(rows.length - hidden)} of ${digits(rows.length)}`}
              </span>
            </button>
          )}
          {!isLoading && <ReviewDock />}
          {!isLoading &&
            bands.map((band, at) => (
              <TranscriptBand
                key={band.id}
                band={band}
                live={running && at === bands.length - 1 && band.rows.some(isAtWork)}
                results={results}
                starts={starts}
                retryable={retryable}
                onRetry={sendAgain}
              />
            ))}
          <PlanCard />
          <ProofRibbon />
        </div>
      </div>
      {!atEnd && rows.length > 0 && (
        <button type="button" className="jump-latest" onClick={() => jumpToEnd(isCalm)}>
          <ArrowDown size={13} aria-hidden />
          {t('chat.jumpLatest')}
          {unseen > 0 && <b dir="ltr">{unseen > 99 ? `${digits(99)}+` : `+${digits(unseen)}`}</b>}
        </button>
      )}
      <ReplyAnnouncer last={rows.at(-1)} />
    </div>
  )
}

/**
 * A tool call counts whether or not its result has come. The band is live only if it is also the
 * last one and a run is going on.
 */
const isAtWork = (row: ChatMessage) => row.streaming === true || row.kind === 'tool_call'

/**
 * Reads the store at the time of the click, so it needs nothing from the render and can live
 * outside the component. It is therefore the same function at each render, as the memoised rows
 * need it to be. A run that has begun since the button was drawn is noticed too.
 */
function sendAgain(): void {
  const { running, session, sendMessage } = useAppStore.getState()
  // With a run going on, or with no prompt in the conversation, this is undefined and nothing is
  // sent.
  const prompt = running ? undefined : lastPrompt(session?.messages ?? [])
  if (prompt) void sendMessage(prompt.content, prompt.images)
}

/** Stands where a conversation is about to appear. */
const LoadingRows = () =>
  [0, 1, 2].map((at) => (
    <div key={at} className="loading-rows" aria-hidden>
      <span style={{ inlineSize: `${70 - 12 * at}%` }} />
      <span style={{ inlineSize: `${52 - 9 * at}%` }} />
    </div>
  ))
