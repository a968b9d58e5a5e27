/*
 * Shows name, role, expertise and two counts as a small captioned sheet. It keeps no state, and
 * any text that is missing or empty is replaced by a fallback from SHEET, so it can be drawn
 * before a model has arrived.
 */
import { useNumerals, useText } from '../../../hooks/useT.ts'
import { HelixIcon } from '../../icons/index.tsx'
import { Figure } from '../kit/Figure.tsx'
import { SHEET } from './texts.ts'

interface IdentitySheetProps {
  /**
   * Undefined until the model is there. An empty string gets the fallback too, because the test is
   * for truth.
   */
  name: string | undefined
  role: string | undefined
  /**
   * The first four are joined with dots and the rest are dropped without a sign. An empty list
   * joins to an empty string, which brings up the fallback.
   */
  expertise: readonly string[]
  /**
   * Grouped in thousands before the digits are converted, so 1200 goes in as "1,200".
   */
  sessions: number
  patterns: number
}

/** Who the program thinks it is working for, at a glance. */
export function IdentitySheet({ name, role, expertise, sessions, patterns }: IdentitySheetProps) {
  const text = useText()
  const digits = useNumerals()
  return (
    <Figure label={text(SHEET.caption)} caption={text(SHEET.caption)} className="dna-sheet">
      <div className="panel">
        <span className="dna-seal" aria-hidden>
          <HelixIcon size={20} />
          DNA
        </span>
        <div className="dna-who">
          <h3 dir="auto">{name || text(SHEET.unnamed)}</h3>
          <p dir="auto">{role || text(SHEET.noRole)}</p>
        </div>
        <dl>
          <dt>{text(SHEET.expertise)}</dt>
          <dd dir="auto">{expertise.slice(0, 4).join(' · ') || <i>{text(SHEET.nothing)}</i>}</dd>
          <dt>{text(SHEET.sessions)}</dt>
          <dd>{digits(sessions.toLocaleString('en-US'))}</dd>
          <dt>{text(SHEET.patterns)}</dt>
          <dd>{digits(patterns)}</dd>
        </dl>
      </div>
    </Figure>
  )
}
