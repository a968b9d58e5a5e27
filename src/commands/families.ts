/*
 * Builds four tables of commands, for modes, themes, views and settings sections, each from a list
 * of names and a function that turns one name into a command. The ids are typed as literals such
 * as `theme:light`, so a misspelt one fails to compile. Nothing happens until a command's `run` is
 * called with the store, whose methods do the work.
 */
import {
  AudioLines,
  Bell,
  Blocks,
  BookOpenText,
  Bot,
  Boxes,
  Brain,
  ChartColumn,
  Dna,
  Download,
  FileCheck,
  Fingerprint,
  Folder,
  GitBranch,
  Globe,
  GraduationCap,
  House,
  Keyboard,
  KeyRound,
  Library,
  type LucideIcon,
  MessageSquare,
  MessageSquareQuote,
  MessagesSquare,
  Network,
  Palette,
  PencilLine,
  Plug,
  ScrollText,
  Server,
  Settings2,
  ShieldCheck,
  SlidersHorizontal,
  Smartphone,
  SquareTerminal,
  Workflow,
} from 'lucide-react'
import { PERMISSION_MODES } from '../../shared/run/vocabulary.ts'
import type { Command } from './command.ts'

/** Commands that differ in one word alone. The id ends with it: `theme:light`. */
function family<Kind extends string, Name extends string>(
  kind: Kind,
  names: readonly Name[],
  make: (name: Name) => Command,
): Record<`${Kind}:${Name}`, Command> {
  // The name `light` of the kind `theme` gives the pair `theme:light` and its command. A name that
  // came twice would keep the last command.
  const entries = names.map((name) => [`${kind}:${name}`, make(name)])
  // `Object.fromEntries` knows its keys only as strings. The cast holds because there is one entry
  // for each name.
  return Object.fromEntries(entries) as Record<`${Kind}:${Name}`, Command>
}

/**
 * Keeps the order in which the table is written, so that is also the order of the commands.
 */
const namesOf = <Name extends string>(table: Record<Name, unknown>): Name[] => Object.keys(table) as Name[]

export const MODES = family('mode', PERMISSION_MODES, (mode) => ({
  label: `tb.mode.${mode}`,
  icon: ShieldCheck,
  run: (s) => s.setMode(mode),
}))

export const THEMES = family('theme', ['obsidian', 'midnight', 'light'], (theme) => ({
  label: `palette.theme.${theme}`,
  icon: Palette,
  run: (s) => s.updateSettings({ theme }),
}))

/**
 * The keys are the names that `openView` receives, so a new row makes a new command. `as const`
 * keeps each label and slash word as a literal.
 */
const VIEW_LOOKS = {
  home: { label: 'rail.home', icon: House },
  workspace: { label: 'rail.workspace', icon: Folder },
  sessions: { label: 'rail.sessions', icon: MessagesSquare },
  mcp: { label: 'rail.mcp', icon: Blocks },
  dna: { label: 'palette.dnaMap', icon: Dna },
  flows: { label: 'palette.flows', icon: Workflow },
  skills: { label: 'palette.skills', icon: GraduationCap },
  git: { label: 'rail.git', icon: GitBranch, slash: 'git' },
  usage: { label: { en: 'Usage & cost', ar: 'الاستخدام والتكلفة' }, icon: ChartColumn, slash: 'usage' },
  library: { label: { en: 'Output library', ar: 'مكتبة المخرجات' }, icon: Library, slash: 'library' },
  prompts: {
    label: { en: 'Reusable prompt library', ar: 'مكتبة التوجيهات القابلة لإعادة الاستخدام' },
    icon: MessageSquareQuote,
    slash: 'prompts',
  },
  artifacts: { label: 'rail.artifacts', icon: FileCheck },
  wiki: { label: 'rail.wiki', icon: BookOpenText },
  subagents: { label: 'rail.subagents', icon: Network },
  signature: { label: 'rail.signature', icon: Fingerprint },
} as const

/**
 * The spread carries `slash` along where a row has one: `git` can be typed as a word, `home`
 * can't.
 */
export const VIEWS = family('view', namesOf(VIEW_LOOKS), (view) => ({
  ...VIEW_LOOKS[view],
  opens: view,
  run: (s) => s.openView(view),
}))

/**
 * `satisfies` checks that each value is an icon but keeps the exact keys. An annotation of
 * `Record<string, LucideIcon>` would widen them to `string`, and the ids with them.
 */
const SECTION_ICONS = {
  general: SlidersHorizontal,
  appearance: Palette,
  editor: PencilLine,
  terminal: SquareTerminal,
  agent: Bot,
  models: Boxes,
  preview: Globe,
  mcp: Blocks,
  notifications: Bell,
  privacy: ShieldCheck,
  advanced: Settings2,
  voice: AudioLines,
  memory: Brain,
  providers: KeyRound,
  plugins: Plug,
  apiServer: Server,
  remote: Smartphone,
  git: GitBranch,
  shortcuts: Keyboard,
  evidence: FileCheck,
  feedback: MessageSquare,
  updates: Download,
  logs: ScrollText,
  approvals: ShieldCheck,
} satisfies Record<string, LucideIcon>

export const SETTINGS = family('settings', namesOf(SECTION_ICONS), (section) => ({
  label: `settings.nav.${section}`,
  icon: SECTION_ICONS[section],
  opens: 'settings',
  run: (s) => s.setSettings(true, section),
}))
