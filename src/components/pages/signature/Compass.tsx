/*
 * Lets the user describe a task and shows which tools fit it, which were never called and how much
 * of the inventory has been used. The intent comes from the parent and goes back to it with each
 * change; rankToolsForIntent combines it with the calls in the replay and the tool definitions.
 * Usage and unused tools do not depend on the intent, so they are there while the field is still
 * empty. A failed load adds a message with a way to reload, but does not hide the rest.
 */
import { useId, useMemo } from 'react'
import { CORE_DEFS } from '../../../../shared/tools/catalogue/index.ts'
import { useNumerals, useText } from '../../../hooks/useT.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { TextInput } from '../../ui/inputs.tsx'
import { ProgressBar, SectionTitle, Stamp } from '../../ui/marks.tsx'
import { LoadFailure } from '../kit/ItemList.tsx'
import { rankToolsForIntent, type ToolRecommendation } from './compass.ts'
import { Note } from './Note.tsx'
import { TEXTS } from './texts.ts'
import type { ReplayOfRun } from './useReplay.ts'

interface CompassProps {
  /**
   * Held by the parent, so the field is controlled: if onIntent did not store each change, typing
   * would have no effect.
   */
  intent: string
  onIntent: (intent: string) => void
  run: ReplayOfRun
}

/** Which tools fit what the user wants to do. */
export function Compass({ intent, onIntent, run: { replay, error, reload } }: CompassProps) {
  const text = useText()
  const digits = useNumerals()
  // Ties the visible label to its input with an id that is unique in the page.
  const field = useId()
  const { calledTools } = replay
  // CORE_DEFS is a module constant and so is no dependency. Passing the same array each time
  // matters: the ranking caches what it has read from the descriptions under the identity of that
  // array, and a copy made here would be read again with each letter.
  const { top, undiscovered, coverage } = useMemo(
    () => rankToolsForIntent(intent, calledTools, CORE_DEFS),
    [intent, calledTools],
  )
  // Names that were called but are not in CORE_DEFS are counted in unknownCalled and shown apart
  // from the fraction. With 40 tools, two of them called, and one foreign name, the line reads
  // 2/40 · 5% and the count outside is 1.
  const { percent, called, inventory, unknownCalled } = coverage
  return (
    <section className="signature-part" aria-label={text(TEXTS.compass)}>
      <div className="panel">
        <label htmlFor={field} className="sec-tt">
          {text(TEXTS.intent)}
        </label>
        <TextInput
          id={field}
          aria-label={text(TEXTS.intentName)}
          placeholder={text(TEXTS.intentExample)}
          dir={intent ? 'auto' : undefined}
          spellCheck={false}
          value={intent}
          onChange={({ target }) => onIntent(target.value)}
        />
        <div className="compass-used">
          <span>{text(TEXTS.used)}</span>
          <ProgressBar label={text(TEXTS.used)} percent={percent} />
          <bdi dir="ltr">{digits(`${called}/${inventory} · ${percent}%`)}</bdi>
          {unknownCalled > 0 && (
            <span>
              {text(TEXTS.outside)}: {digits(unknownCalled)}
            </span>
          )}
        </div>
      </div>
      {error !== null && <LoadFailure error={error} onRefresh={reload} />}
      {!intent.trim() ? (
        <EmptyState sub={text(TEXTS.noIntent)}>
          <Stamp dir="ltr">EMPTY_INTENT</Stamp>
        </EmptyState>
      ) : top.length === 0 ? (
        <EmptyState sub={text(TEXTS.noMatch)} />
      ) : (
        <ol className="compass-top">
          {top.map((tool, at) => (
            <Recommendation key={tool.name} place={at + 1} tool={tool} />
          ))}
        </ol>
      )}
      {undiscovered.length > 0 && (
        <div className="compass-unused">
          <SectionTitle title={text(TEXTS.unused)} />
          <ul>
            {undiscovered.map(({ name, hint }) => (
              <li key={name}>
                <code>{name}</code>
                <span dir="ltr" title={hint}>
                  {hint}
                </span>
              </li>
            ))}
          </ul>
        </div>
      )}
      <Note>{text(TEXTS.compassNote)}</Note>
    </section>
  )
}

/**
 * The place comes from the order of the ranking, so tools with equal scores still get different
 * numbers. Reasons stand in the order in which they were scored, and one that cost points can be
 * among them, since a tool that is routed away may still end above zero.
 */
function Recommendation({ place, tool }: { place: number; tool: ToolRecommendation }) {
  const digits = useNumerals()
  const { name, profile, score, callCount, hint, reasons } = tool
  return (
    <li className="compass-tool">
      <span className="sec-no">{digits(place)}</span>
      <div className="compass-name">
        <code>{name}</code>
        <span className="eyebrow">{profile}</span>
        {callCount > 0 && <Stamp dir="ltr">×{digits(callCount)}</Stamp>}
      </div>
      <b>{digits(score)}</b>
      <p dir="ltr">{hint}</p>
      <div className="compass-why">
        {reasons.map(({ type, detail }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a word may count twice
          <Stamp key={at} dir="ltr" title={detail}>
            {type} <span>{detail}</span>
          </Stamp>
        ))}
      </div>
    </li>
  )
}
