import {
  AppWindow,
  Command as CommandIcon,
  Cpu,
  Folder,
  FolderOpen,
  FoldVertical,
  GraduationCap,
  Keyboard,
  PanelLeft,
  Play,
  Plus,
  Save,
  Search,
  Settings,
  ShieldCheck,
  SquareTerminal,
} from 'lucide-react'
import { sendWindowEvent } from '../lib/windowEvents.ts'
import type { Command } from './command.ts'

/** Every command by its id. Keys, typed words and menus are lists of these. */
const table = {
  openFolder: {
    label: 'palette.openFolder',
    icon: FolderOpen,
    keys: { key: 'o', shift: false },
    run: (s) => s.openFolderDialog(),
  },
  saveAll: {
    label: 'palette.saveAll',
    icon: Save,
    keys: { key: 's', small: true },
    run: (s) => s.saveAll(),
  },
  openSearch: {
    label: 'rail.search',
    icon: Search,
    keys: { key: 'f', shift: true },
    opens: 'search',
    run: () => sendWindowEvent('varova:open-search'),
  },

  newSession: {
    label: 'palette.newSession',
    icon: Plus,
    keys: { key: 'n', shift: false },
    run: (s) => s.newSession(),
  },
  continueTask: {
    label: 'slash.continue.desc',
    icon: Play,
    slash: 'continue',
    run: (s) => s.continueTask(),
  },
  compact: {
    label: 'chat.compact',
    icon: FoldVertical,
    slash: 'compact',
    when: (s) => !s.running,
    run: (s) => s.compact(),
  },

  changeModel: {
    label: 'palette.changeModel',
    icon: Cpu,
    keys: { key: 'm' },
    opens: 'modelPicker',
    run: (s) => s.setModelPicker(true),
  },
  switchModel: {
    label: 'mp.title',
    icon: Cpu,
    slash: 'model',
    run: (s, query) => s.switchModel(query),
  },

  togglePalette: {
    label: 'tb.searchPh',
    icon: CommandIcon,
    keys: { key: 'k' },
    opens: 'palette',
    run: (s) => s.setPalette(!s.paletteOpen),
  },
  openPalette: {
    label: 'tb.searchPh',
    icon: CommandIcon,
    keys: { key: 'p' },
    opens: 'palette',
    run: (s) => s.setPalette(true),
  },
  toggleSidebar: {
    label: 'palette.toggleSidebar',
    icon: PanelLeft,
    keys: { key: 'b', small: true },
    run: (s) => s.toggleSidebar(),
  },
  toggleTerminal: {
    label: 'palette.toggleTerminal',
    icon: SquareTerminal,
    keys: { key: '`' },
    opens: 'terminal',
    run: (s) => s.toggleTerminal(),
  },
  togglePreview: {
    label: 'palette.togglePreview',
    icon: AppWindow,
    keys: { key: 'v', shift: true },
    opens: 'preview',
    run: (s) => s.togglePreview(),
  },
  openWorkspace: {
    label: 'rail.workspace',
    icon: Folder,
    opens: 'workspace',
    run: (s) => s.openView('workspace'),
  },
  openSkills: {
    label: 'chat.skills',
    icon: GraduationCap,
    opens: 'skills',
    run: (s) => s.openView('skills'),
  },

  openSettings: {
    label: 'palette.openSettings',
    icon: Settings,
    keys: { key: ',' },
    opens: 'settings',
    run: (s) => s.setSettings(true),
  },
  openPrivacy: {
    label: 'set.group.privacy',
    icon: ShieldCheck,
    opens: 'settings',
    run: (s) => s.setSettings(true, 'security'),
  },
  openShortcuts: {
    label: 'rail.shortcuts',
    icon: Keyboard,
    opens: 'shortcuts',
    run: (s) => s.setShortcuts(true),
  },
} satisfies Record<string, Command>

export type CommandId = keyof typeof table

export const COMMANDS: Readonly<Record<CommandId, Command>> = table
