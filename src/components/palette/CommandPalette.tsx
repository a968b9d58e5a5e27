/*
 * Draws the palette over the document and decides what it holds: the journals when the store's
 * flag says so, otherwise the commands. The commands are filtered once by what the store allows at
 * that moment, turned into rows and handed to the shared view, which does the searching. Closing
 * goes through the store, and whoever draws the palette reacts to that.
 */
import './texts.ts'
import { useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { capsOf } from '../../commands/find.ts'
import { isOffered, runCommand } from '../../commands/run.ts'
import { COMMANDS, type CommandId } from '../../commands/table.ts'
import { useT, useText } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { useFocusLoan } from '../ui/Modal.tsx'
import { JournalView } from './JournalView.tsx'
import { PaletteView } from './PaletteView.tsx'
import { PINNED, SECTIONS } from './sections.ts'

/** Everything that the program can be told, found by typing. */
export function CommandPalette() {
  const t = useT()
  const panel = useRef<HTMLDivElement>(null)
  const hasJournals = useAppStore((s) => s.paletteJournals)
  useFocusLoan(panel)
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: a shortcut for the mouse; the keys have Escape
    <div
      className="scrim palette-scrim"
      data-modal-open="true"
      role="presentation"
      onMouseDown={(event) => event.target === event.currentTarget && closePalette()}
    >
      <div
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-label={t('tb.searchPh')}
        tabIndex={-1}
        className="modal palette"
      >
        {hasJournals ? <JournalView /> : <CommandView />}
      </div>
    </div>,
    document.body,
  )
}

export const closePalette = () => useAppStore.getState().setPalette(false)

function CommandView() {
  const text = useText()
  // As they are when it opens: a run that ends meanwhile moves no row.
  const [offered] = useState(offeredCommands)
  // A section whose commands are all held back stays here with no rows; the view drops it.
  const sections = SECTIONS.map(({ title, commands }) => ({
    title,
    rows: commands
      .filter((id) => offered.has(id))
      .map((id) => ({
        id,
        icon: COMMANDS[id].icon,
        label: text(COMMANDS[id].label),
        caps: capsOf(id),
        isPinned: PINNED.has(id),
        // Closing comes first, since a command may open the palette again, as the one that leads
        // to the journals does. The store is read after that, so the command sees the state with
        // the palette closed.
        run() {
          closePalette()
          void runCommand(id, useAppStore.getState())
        },
      })),
  }))
  return <PaletteView sections={sections} onBack={closePalette} />
}

/**
 * Handed to useState uncalled, so React runs it once for each mount. Coming back from the journals
 * mounts the view anew and takes a fresh set.
 */
function offeredCommands(): ReadonlySet<CommandId> {
  const store = useAppStore.getState()
  return new Set(SECTIONS.flatMap(({ commands }) => commands.filter((id) => isOffered(id, store))))
}
