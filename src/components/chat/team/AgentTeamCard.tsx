/*
 * Shows the delegated tasks of an agent as one team: a head with its number and state, an orbit
 * beside a legend, a progress bar and the outputs that came back. Tasks, their results and the
 * subagent records of the store are merged into entries by teamEntries, and everything drawn is
 * derived from these. Nothing merged is stored, so a new record or result shows up with the next
 * drawing. The only state kept here is whether the outputs are unfolded.
 */
import { ChevronRight, Users } from 'lucide-react'
import { useState } from 'react'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useSurfaces } from '../../../hooks/surfaces.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ProgressBar, Stamp } from '../../ui/marks.tsx'
import { useIsAtWork } from '../hooks/useIsAtWork.ts'
import { type Opening, TeamOrbit } from './TeamOrbit.tsx'
import { type SubagentTone, subagentTone, teamEntries, teamState } from './team.ts'

/**
 * Keys of the dictionary, used for the team's stamp and for the tooltip of each node.
 */
const LABELS: Record<SubagentTone, string> = { breathing: 'sa.running', done: 'sa.done', warn: 'sa.failed' }
/**
 * Translates the tones of a team into those that the stamp knows.
 */
const CHIPS = { breathing: 'default', done: 'ok', warn: 'bad' } as const

interface AgentTeamCardProps {
  /** The calls that delegate work, in order. */
  tasks: readonly ChatMessage[]
  /**
   * Keyed by the id of the tool call, not by that of the message.
   */
  resultById: ReadonlyMap<string, ChatMessage>
}

/** All specialists that the agent has set to work in one band. */
export function AgentTeamCard({ tasks, resultById }: AgentTeamCardProps) {
  const t = useT()
  const digits = useNumerals()
  const records = useAppStore((s) => s.subagents)
  const [showsOutputs, setShowsOutputs] = useState(false)
  // The last call stands for the whole team; an empty list is given a timestamp of 0 in its place.
  // The answer matters for tasks with neither record nor result: they count as running while the
  // agent is at work and as aborted afterwards.
  const isAtWork = useIsAtWork(tasks.at(-1) ?? { timestamp: 0 })
  const entries = teamEntries(tasks, resultById, records, isAtWork)
  const { tone, percent } = teamState(entries)
  // Without this panel there is nowhere to show the details, so every way to a specialist is
  // disabled, known to the ledger or not.
  const { subagent } = useSurfaces().panels
  const { openSubagentDetail } = useAppStore.getState()
  // Of one that the ledger does not know, there is nothing more to see.
  const opening = (id: string | undefined): Opening =>
    subagent && id ? { onClick: () => openSubagentDetail(id) } : { disabled: true }
  // Tasks with an empty output are left out, so the number on the fold button can be smaller than
  // the team. With no output at all the button is not drawn.
  const outputs = entries.filter(({ output }) => output)
  return (
    <section className="frame team" data-state={tone}>
      <header className="team-head">
        <Users size={13} aria-hidden />
        <span className="tag">{t('sa.team')}</span>
        <span className="team-count">
          {digits(entries.length)} {t(entries.length === 1 ? 'sa.specialist' : 'sa.specialists')}
        </span>
        <Stamp tone={CHIPS[tone]}>{t(LABELS[tone])}</Stamp>
      </header>
      <div className="team-body">
        <TeamOrbit entries={entries} labelOf={(one) => t(LABELS[one])} opening={opening} />
        <ul className="team-legend">
          {entries.map(({ id, persona, status, recordId }) => (
            <li key={id} data-tone={persona.tone}>
              <button type="button" {...opening(recordId)}>
                <b dir="ltr">{persona.initials}</b>
                <span dir="ltr">{persona.name}</span>
                <i className={`team-${subagentTone(status)}`} aria-hidden />
              </button>
            </li>
          ))}
        </ul>
      </div>
      <div className="team-progress">
        <ProgressBar label={t('sa.team')} percent={percent} />
        <span className="bar-figure">{digits(percent)}%</span>
      </div>
      {outputs.length > 0 && (
        <button
          type="button"
          className="fold-head team-outputs"
          aria-expanded={showsOutputs}
          onClick={() => setShowsOutputs(!showsOutputs)}
        >
          {digits(outputs.length)} {t('sa.outputs')}
          <ChevronRight size={12} aria-hidden className="caret" />
        </button>
      )}
      {showsOutputs &&
        outputs.map(({ id, persona, output, ok }) => (
          <div key={id} className={ok ? 'team-output' : 'team-output is-bad'}>
            <b dir="ltr">{persona.initials}</b>
            <p dir="auto">{output}</p>
          </div>
        ))}
    </section>
  )
}
