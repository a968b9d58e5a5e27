/*
 * Turns a fixed list of groups into the rows of the shortcut sheet, asking the command table for
 * keys and labels. The first import is there for its side effect: it registers texts.
 */
import './texts.ts'
import { capsOf } from '../../commands/find.ts'
import { isThere } from '../../commands/run.ts'
import { COMMANDS, type CommandId } from '../../commands/table.ts'
import type { Text } from '../../i18n/dictionary.ts'
import { MOD_KEY } from '../../lib/platform.ts'
import { useAppStore } from '../../store/appStore.ts'

interface KeyRow {
  /** "Ctrl+Shift+F" */
  caps: string
  label: Text
}

/**
 * A group whose entries all drop out keeps its title, with no rows.
 */
export interface KeyGroup {
  title: string
  rows: KeyRow[]
}

/** A command, perhaps by a name that only this list gives it, or a key that is no command. */
type Entry = CommandId | { id: CommandId; label: string } | KeyRow

/**
 * Order here is order on the sheet. Keys that are no command are written out by hand and must be
 * changed along with the code that handles them.
 */
const GROUPS: readonly { title: string; entries: readonly Entry[] }[] = [
  {
    title: 'shortcuts.nav',
    entries: [
      { id: 'togglePalette', label: 'sc.palette' },
      { id: 'openPalette', label: 'sc.paletteAlso' },
      'toggleSearch',
      'openFolder',
      'newSession',
      'toggleSidebar',
      'toggleTerminal',
    ],
  },
  {
    title: 'shortcuts.files',
    entries: [
      'saveAll',
      { caps: `${MOD_KEY}+I`, label: 'sc.inlineEdit' },
      { caps: `${MOD_KEY}+Shift+E`, label: 'sc.explain' },
    ],
  },
  {
    title: 'shortcuts.agent',
    entries: [
      { caps: '↵', label: 'sc.send' },
      { caps: 'Shift+↵', label: 'sc.newline' },
      { caps: '↑↓', label: 'sc.suggestions' },
      'changeModel',
    ],
  },
  {
    title: 'shortcuts.view',
    entries: ['togglePreview', 'openSettings', { caps: 'esc', label: 'sc.esc' }],
  },
]

/** The keys that the window has by itself. What the user has chosen stands in the settings. */
export const shortcutSheet = (): KeyGroup[] =>
  GROUPS.map(({ title, entries }) => ({ title, rows: entries.flatMap(rowsOf) }))

/**
 * Gives one row or none, and `flatMap` closes the gap.
 */
function rowsOf(entry: Entry): KeyRow[] {
  if (typeof entry === 'object' && 'caps' in entry) return [entry]
  // A bare id takes the label from the command table; `togglePalette` brings its own,
  // `sc.palette`.
  const { id, label } = typeof entry === 'string' ? { id: entry, label: COMMANDS[entry].label } : entry
  const caps = capsOf(id)
  // A command without keys, or one not offered now, gets no row.
  return caps && isThere(id, useAppStore.getState()) ? [{ caps, label }] : []
}
