/*
 * Lays out the command palette as an ordered list of titled sections, each holding command ids.
 * Some sections are written out by hand, others take their ids from the keys of a command family,
 * so a command added to such a family appears without a change here. The folder list serves twice:
 * as the first section, and as the filter that keeps its commands from being listed again among
 * the views.
 */
import { MODES, SETTINGS, THEMES, VIEWS } from '../../commands/families.ts'
import type { CommandId } from '../../commands/table.ts'

interface Section {
  /** The key of its heading. */
  title: string
  commands: readonly CommandId[]
}

/**
 * Object.keys is typed as string[], so the cast gives the ids their type back. Their order is the
 * key order of the family.
 */
const idsOf = <Id extends CommandId>(family: Readonly<Record<Id, unknown>>) => Object.keys(family) as Id[]

const FOLDER: readonly CommandId[] = [
  'openFolder',
  'newProject',
  'clone',
  'newSession',
  'init',
  'compact',
  'saveAll',
  'closeTab',
  'servePreview',
  'openPreviewUrl',
  'view:dna',
  'dnaLearned',
  'view:flows',
  'view:skills',
  'journals',
  'rewindPicker',
  'dnaForget',
]

/** What the palette offers, in its order. */
export const SECTIONS: readonly Section[] = [
  { title: 'pal.sec.workspace', commands: FOLDER },
  {
    title: 'pal.sec.session',
    commands: [
      'focusComposer',
      'stopRun',
      'continueTask',
      'undo',
      'reviewRun',
      'recap',
      'exportPage',
      'schedule',
    ],
  },
  { title: 'pal.sec.modes', commands: idsOf(MODES) },
  { title: 'pal.sec.model', commands: ['changeModel'] },
  { title: 'pal.sec.theme', commands: idsOf(THEMES) },
  {
    title: 'pal.sec.view',
    commands: [
      'toggleSearch',
      'shortcuts',
      'togglePreview',
      'toggleTerminal',
      'toggleSidebar',
      'toggleChat',
      'lang',
      'openSettings',
      'openGuide',
      ...idsOf(VIEWS).filter((id) => !FOLDER.includes(id)),
    ],
  },
  { title: 'pal.sec.settings', commands: idsOf(SETTINGS) },
]

/** The few that show before anything is typed. */
export const PINNED: ReadonlySet<CommandId> = new Set<CommandId>([
  'openFolder',
  'newSession',
  'changeModel',
  'toggleTerminal',
  'togglePreview',
  'openSettings',
  'openGuide',
])
