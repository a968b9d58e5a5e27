/*
 * Draws a fixed list of commands as tiles. Each tile asks the command functions two things about
 * the store's state: whether its command is there, else it is not drawn, and whether it is
 * offered, else it is disabled. A click passes the command's id on with the state of that moment,
 * not the one the tile was drawn with.
 */
import { isOffered, isThere, runCommand } from '../../../commands/run.ts'
import { COMMANDS, type CommandId } from '../../../commands/table.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Panel, type SectionHead } from './Panel.tsx'

interface Tile {
  id: CommandId
  label: string
  /** Not while the agent is at work. */
  isQuiet?: true
}

/**
 * The order here is the order on the page. The `id` is also the React key, so a command can be
 * listed only once.
 */
const TILES: readonly Tile[] = [
  { id: 'newSession', label: 'wscc.newSession' },
  { id: 'toggleTerminal', label: 'wscc.terminal' },
  { id: 'togglePreview', label: 'wscc.preview' },
  { id: 'init', label: 'wscc.initMemory', isQuiet: true },
  { id: 'review', label: 'wscc.review', isQuiet: true },
  { id: 'reviewRun', label: 'wscc.reviewCode' },
  { id: 'recap', label: 'wscc.sessionRecap' },
  { id: 'dnaLearned', label: 'wscc.dnaMap' },
  { id: 'newProject', label: 'wscc.newProjectTpl' },
  { id: 'schedule', label: 'wscc.schedJobs' },
]

/** What is often wanted next. A tile that leads nowhere is left out. */
export const QuickActions = (head: SectionHead) => (
  <Panel {...head}>
    <div className="ws-tiles">
      {TILES.map((tile) => (
        <ActionTile key={tile.id} {...tile} />
      ))}
    </div>
  </Panel>
)

function ActionTile({ id, label, isQuiet }: Tile) {
  const t = useT()
  const shown = useAppStore((s) => isThere(id, s))
  // While the agent runs, `init` and `review` keep their places but are disabled; for the others
  // `isOffered` alone decides.
  const offered = useAppStore((s) => isOffered(id, s) && !(isQuiet && s.running))
  const { icon: Icon } = COMMANDS[id]
  // Stands after the hooks, which React needs to be called in the same order at each render.
  if (!shown) return null
  return (
    <button
      type="button"
      className="ws-tile"
      title={t(label)}
      disabled={!offered}
      onClick={() => void runCommand(id, useAppStore.getState())}
    >
      <Icon size={15} strokeWidth={1.7} aria-hidden />
      <span>{t(label)}</span>
    </button>
  )
}
