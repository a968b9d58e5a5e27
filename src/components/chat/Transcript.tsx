/*
 * Shows the messages of the open session as bands, cut to the newest rows. The rows come from the
 * store, are sliced by `count`, grouped by transcriptBands and drawn by memoized TranscriptBands.
 * useFollowScroll supplies the refs and handlers of the scroll box and the state behind the jump
 * button. loadEarlier must note the scroll distance before it raises the count, because the layout
 * effect restores the reading position from it.
 */
import { ArrowDown } from 'lucide-react'
import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { ChatMessage } from '../../../shared/session.ts'
import { useNumerals, useT } from '../../i18n/hooks.ts'
import {
  lastPrompt,
  resultsByCall,
  retryableRow,
  transcriptBands,
  turnStarts,
} from '../../lib/chat/transcript.ts'
import { useReducedMotion } from '../../lib/hooks/useReducedMotion.ts'
import { useAppStore } from '../../store/appStore.ts'
import { TranscriptBand } from './bands/TranscriptBand.tsx'
import { EmptyState } from './EmptyState.tsx'
import { useFollowScroll } from './hooks/useFollowScroll.ts'
import { useSessionLoading } from './hooks/useSessionLoading.ts'
import { ReplyAnnouncer } from './ReplyAnnouncer.tsx'

const FIRST_ROWS = 100
const MORE_ROWS = 200
/**
 * One shared array: a new `[]` in the selector would differ on every read and defeat the memos
 * that depend on `rows`.
 */
const NO_ROWS: ChatMessage[] = []

/** The open conversation. Only its newest rows are mounted, so that a long one opens as fast as a short one. */
export function Transcript() {
  const t = useT()
  const digits = useNumerals()
  const isCalm = useReducedMotion()
  const isLoading = useSessionLoading()
  const sessionId = useAppStore((s) => s.session?.id)
  const rows = useAppStore((s) => s.session?.messages ?? NO_ROWS)
  const running = useAppStore((s) => s.running)
  const { box, content, atEnd, unseen, handlers, jumpToEnd } = useFollowScroll(sessionId, rows.at(-1))

  const [limit, setLimit] = useState({ sessionId, count: FIRST_ROWS })
  // A raised limit holds only for the session it was set in. After a switch the count falls back
  // to 100 in the same render, with no effect needed to reset it.
  const count = limit.sessionId === sessionId ? limit.count : FIRST_ROWS
  // With 350 messages the oldest 250 are hidden. One click raises the count to 300 and leaves 50,
  // the next raises it to 500 and leaves none.
  const hidden = Math.max(0, rows.length - count)
  // Distance from the scroll position to the bottom of the content, null unless loadEarlier has
  // just noted it.
  const fromEnd = useRef<number | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is read stays in place while more is put above it
  useLayoutEffect(() => {
    // Runs before the browser paints, so the shift isn't seen. If the content grows from 2000 to
    // 5000 pixels while the box stood at 0, the noted distance of 2000 gives a position of 3000,
    // where the same rows are.
    if (box.current && fromEnd.current !== null)
      box.current.scrollTop = box.current.scrollHeight - fromEnd.current
    // Cleared so that a later change of the count, as on a switch of session, does not apply an
    // old distance.
    fromEnd.current = null
  }, [count])

  const bands = useMemo(() => transcriptBands(hidden > 0 ? rows.slice(hidden) : rows), [rows, hidden])
  // Built from all rows, like the turn starts, so mounting earlier ones does not change what it
  // says about those on show.
  const results = useMemo(() => resultsByCall(rows), [rows])
  const starts = useMemo(() => turnStarts(rows), [rows])
  // Nothing can be retried during a run; sendAgain tests this once more when it is clicked.
  const retryable = useMemo(() => (running ? undefined : retryableRow(rows)), [rows, running])
  const retry = useCallback(sendAgain, [])

  function loadEarlier(): void {
    if (box.current) fromEnd.current = box.current.scrollHeight - box.current.scrollTop
    setLimit({ sessionId, count: count + MORE_ROWS })
  }

  return (
    <div className="transcript">
      <div className="transcript-scroll" ref={box} aria-busy={isLoading} {...handlers}>
        <div className="transcript-rows" ref={content}>
          {isLoading && <LoadingRows />}
          {!isLoading && rows.length === 0 && <EmptyState />}
          {!isLoading && hidden > 0 && (
            <button
              type="button"
              className="load-earlier"
              title={t('chat.loadEarlier.hint')}
              onClick={loadEarlier}
            >
              {t('chat.loadEarlier')}
              <span dir="ltr">
                {` · ${digits(hidden)} earlier hidden · showing ${digits(rows.length - hidden)} of ${digits(rows.length)}`}
              </span>
            </button>
          )}
          {!isLoading &&
            bands.map((band, at) => (
              <TranscriptBand
                key={band.id}
                band={band}
                live={running && at === bands.length - 1 && band.rows.some(isAtWork)}
                results={results}
                starts={starts}
                retryable={retryable}
                onRetry={retry}
              />
            ))}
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
 * A tool call counts whether or not its result has come. The caller narrows this to the last band
 * of a running session.
 */
const isAtWork = (row: ChatMessage) => row.streaming === true || row.kind === 'tool_call'

/**
 * Reads the store when called, not when drawn, so a band that skipped many renders still sends the
 * current last prompt, with its images.
 */
function sendAgain(): void {
  const { running, session, sendMessage } = useAppStore.getState()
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
