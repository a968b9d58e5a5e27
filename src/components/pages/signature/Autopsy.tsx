/*
 * Loads what is stored about the user for the current workspace, turns it into findings and shows
 * them as cards below a line of figures. The data goes from the bridge through useLoad into
 * buildDnaAutopsy, which settles confidence, evidence and visibility; the components here only lay
 * out and translate the result. ItemList gets the load state with the findings in place of the raw
 * data, so state and content reach it in one object.
 */
import { useMemo } from 'react'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useNumerals, useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { ProgressBar, Stamp } from '../../ui/marks.tsx'
import { ItemList } from '../kit/ItemList.tsx'
import { type AutopsyFinding, buildDnaAutopsy, WHY_LABELS } from './autopsy.ts'
import { Note } from './Note.tsx'
import { TEXTS } from './texts.ts'
import { relativeAge } from './words.ts'

/** Patterns for which a prompt has room. */
const PROMPT_SLOTS = 8

/** What was learned about the user, why it is believed, and whether the next request holds it. */
export function Autopsy() {
  const text = useText()
  const digits = useNumerals()
  const workspace = useAppStore((s) => s.workspace)
  // Only an explicit false switches the model off; a setting that was never stored counts as on.
  const isUsed = useAppStore((s) => s.settings.dnaEnabled !== false)
  // The store reads it anew when it has changed.
  const changed = useAppStore((s) => s.dna)
  // Without a workspace the call gets no argument at all rather than an empty one. The loader does
  // not use the value of changed; it is a dependency just to start a new load.
  const dna = useLoad(() => ask('dnaGet', ...(workspace ? [workspace] : [])), [workspace, changed])
  // Stays empty until the data has arrived. Prompt visibility is reckoned at the moment of this
  // computation, so it moves on only when the data or the switch changes, not with each render.
  const findings = useMemo(() => dna.data && buildDnaAutopsy(dna.data, isUsed), [dna.data, isUsed])
  return (
    <section className="signature-part" aria-label={text(TEXTS.autopsy)}>
      {dna.data && (
        <p className="signature-figures">
          <span>
            {digits(dna.data.stats.factsRecorded)} {text(TEXTS.facts)}
          </span>
          <span>
            {digits(dna.data.stats.sessionsObserved)} {text(TEXTS.sessions)}
          </span>
          <span title={text(TEXTS.slots)}>
            <bdi dir="ltr">{digits(`${dna.data.patterns.length}/${PROMPT_SLOTS}`)}</bdi>{' '}
            {text(TEXTS.inPrompt)}
          </span>
        </p>
      )}
      <ItemList
        of={{ ...dna, data: findings }}
        empty={
          <>
            {text(TEXTS.noDna)} <Stamp dir="ltr">NO_DNA_LEARNED</Stamp>
          </>
        }
      >
        {(finding) => <AutopsyFindingCard key={finding.id} finding={finding} />}
      </ItemList>
      <Note code="ADVISORY_DERIVED_FROM_STORED_FIELDS">{text(TEXTS.autopsyNote)}</Note>
    </section>
  )
}

/**
 * Shows one finding, with a list of evidence only if there is some. Evidence from the profile
 * carries no time, so relativeAge is called with undefined for it and has to cope with that.
 */
function AutopsyFindingCard({ finding }: { finding: AutopsyFinding }) {
  const text = useText()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language ?? 'en')
  const { kind, confidence, confidenceBasis, sightings, evidence, why, promptVisible } = finding
  // A null confidence becomes 0 for the bar, which needs a number, while the text beside it says
  // that there is no score. A stored 0.7 gives 70 in both places.
  const percent = Math.round((confidence ?? 0) * 100)
  return (
    <li className="finding">
      <div className="finding-head">
        <span className="eyebrow">{kind}</span>
        <bdi title={finding.text}>{finding.text}</bdi>
        {promptVisible && (
          <Stamp tone="acc" title={text(TEXTS.promptWhy)}>
            {text(TEXTS.prompt)}
          </Stamp>
        )}
      </div>
      <div className="finding-facts">
        <ProgressBar label={text(TEXTS.confidence)} percent={percent} />
        <b>{confidence === null ? text(TEXTS.noScore) : digits(`${percent}%`)}</b>
        <bdi dir="ltr">{confidenceBasis}</bdi>
        <span className="finding-why">
          {why.map((code) => (
            <Stamp key={code} title={code}>
              {text(WHY_LABELS[code])}
            </Stamp>
          ))}
          <Stamp dir="ltr">×{digits(sightings)}</Stamp>
        </span>
      </div>
      {evidence.length > 0 && (
        <ul className="finding-evidence">
          {evidence.map(({ source, detail, context, at }) => (
            <li key={`${source} ${at} ${detail}`}>
              <span className="eyebrow">{source}</span>
              {context && <bdi className="finding-context">{context}</bdi>}
              <bdi>{detail}</bdi>
              <span className="finding-age">{digits(relativeAge(at, language))}</span>
            </li>
          ))}
        </ul>
      )}
    </li>
  )
}
