/*
 * Joins the commands written here with the spread families into one record, from which the type of
 * all ids is derived. An entry holds what a list needs to show it (label, icon), the ways to reach
 * it (`keys`, `slash`) and what it does (`run`). Before running a command from a list, runCommand
 * tests `opens` against the surfaces in the store and then `when`; runTyped tests `opens` alone.
 * Most actions are handed to the store, which is passed in at each call, so entries keep no state
 * of their own. In an object literal a later entry replaces an earlier one with the same id, so
 * ids must differ across the families too.
 */
import {
  AppWindow,
  BookOpen,
  CalendarClock,
  CircleStop,
  Command as CommandIcon,
  Cpu,
  Dna,
  Eraser,
  ExternalLink,
  FileText,
  FolderGit2,
  FolderOpen,
  FolderPlus,
  FoldVertical,
  Globe,
  History,
  Keyboard,
  Languages,
  MessageSquare,
  MessageSquarePlus,
  PanelLeft,
  Play,
  Plus,
  Save,
  ScanSearch,
  ScrollText,
  Search,
  Settings,
  Share2,
  ShieldCheck,
  SquareTerminal,
  SquareX,
  SunMoon,
  TextCursorInput,
  Undo2,
  Workflow,
} from 'lucide-react'
import { makeTranslator } from '../i18n/translator.ts'
import { sendWindowEvent } from '../lib/windowEvents.ts'
import { type Command, inFolder, later } from './command.ts'
import { MODES, SETTINGS, THEMES, VIEWS } from './families.ts'
import { TYPED } from './typed.ts'

/**
 * Every command by its id. Keys, typed words and menus are lists of these. `run` is one line, or `later` with a file of
 * its own.
 */
const table = {
  ...TYPED,

  // The folder and its files

  openFolder: {
    label: 'palette.openFolder',
    icon: FolderOpen,
    keys: { key: 'o', shift: false },
    run: (s) => s.openFolderDialog(),
  },
  newProject: {
    label: { en: 'New project…', ar: 'مشروع جديد…' },
    icon: FolderPlus,
    opens: 'newProject',
    // Only raises a flag in the store; `opens` names the surface that has to be there to show the
    // dialog.
    run: (s) => s.setNewProject(true),
  },
  clone: {
    label: { en: 'Clone repository…', ar: 'استنساخ مستودع…' },
    icon: FolderGit2,
    opens: 'clone',
    run: (s) => s.setCloneOpen(true),
  },
  saveAll: {
    label: 'palette.saveAll',
    icon: Save,
    keys: { key: 's', small: true },
    opens: 'editor',
    run: (s) => s.saveAll(),
  },
  closeTab: {
    label: 'palette.closeTab',
    icon: SquareX,
    opens: 'editor',
    // With no active tab there is nothing to close, so the user is told so in the language of the
    // settings.
    run: (s) =>
      s.activeTab
        ? s.closeTab(s.activeTab)
        : s.notify(makeTranslator(s.settings.language)('palette.closeTab.none')),
  },
  toggleSearch: {
    label: 'pal.toggleSearch',
    icon: Search,
    keys: { key: 'f', shift: true },
    opens: 'search',
    // Goes out as a window event and leaves the store alone, so it takes effect only where
    // something listens for exactly this name.
    run: () => sendWindowEvent('varova:open-search'),
  },
  servePreview: {
    label: 'pal.servePreview',
    icon: Globe,
    opens: 'preview',
    run: (s) => s.startStaticPreview(),
  },
  openPreviewUrl: {
    label: 'pal.openPreviewUrl',
    icon: ExternalLink,
    opens: 'preview',
    run: later(() => import('./window/openPreviewUrl.ts')),
  },

  // The conversation

  newSession: {
    label: 'palette.newSession',
    icon: Plus,
    keys: { key: 'n', shift: false },
    // Starts at once. The `clear` entry below carries the same label but asks for confirmation
    // first.
    run: (s) => s.newSession(),
  },
  clear: {
    label: 'palette.newSession',
    icon: MessageSquarePlus,
    slash: 'clear',
    run: later(() => import('./words/clear.ts')),
  },
  continueTask: {
    label: 'slash.continue.desc',
    icon: Play,
    slash: 'continue',
    // Keeps the command out of lists during a run. A typed /continue still reaches `run`, because
    // runTyped does not look at `when`.
    when: (s) => !s.running,
    run: (s) => s.continueTask(),
  },
  compact: {
    label: 'palette.compact',
    icon: FoldVertical,
    slash: 'compact',
    // The same guard as for `continueTask`: not offered while the agent works.
    when: (s) => !s.running,
    run: (s) => s.compact(),
  },
  undo: {
    label: 'slash.undo.desc',
    icon: Undo2,
    slash: 'undo',
    when: (s) => !s.running,
    run: (s) => s.undoLastCheckpoint(),
  },
  recap: {
    label: 'chat.recap',
    icon: FileText,
    // An open session is enough here, even one without messages; `exportPage` asks for more.
    when: (s) => s.session !== null,
    run: (s) => s.exportRecap(),
  },
  exportPage: {
    label: 'chat.export.html',
    icon: Share2,
    // No session counts as zero messages, so the page is offered only once there is something to
    // put on it.
    when: (s) => (s.session?.messages.length ?? 0) > 0,
    run: later(() => import('./exports/sessionPage.ts')),
  },
  reviewRun: {
    label: 'chat.reviewRun',
    icon: ScanSearch,
    // Needs both a session and an idle agent.
    when: (s) => s.session !== null && !s.running,
    run: (s) => s.runReview(),
  },
  focusComposer: {
    label: { en: 'Focus composer', ar: 'الانتقال إلى حقل الكتابة' },
    icon: TextCursorInput,
    opens: 'chat',
    run: () => sendWindowEvent('varova:focus-composer'),
  },
  stopRun: {
    label: { en: 'Stop the running agent', ar: 'إيقاف الوكيل العامل' },
    icon: CircleStop,
    // The reverse of the other guards: this one is offered only while a run is going on.
    when: (s) => s.running,
    run: (s) => s.abortAgent(),
  },
  rewindPicker: {
    label: 'palette.rewindPicker',
    icon: History,
    opens: 'rewind',
    when: (s) => !s.running,
    run: (s) => s.openRewindPicker(),
  },
  schedule: {
    label: 'palette.schedule',
    icon: CalendarClock,
    slash: 'schedule',
    opens: 'sessions',
    run: inFolder((s) => s.setScheduled(true)),
  },

  // The agent and its model

  changeModel: {
    label: 'palette.changeModel',
    icon: Cpu,
    keys: { key: 'm' },
    opens: 'modelPicker',
    run: (s) => s.setModelPicker(true),
  },
  switchModel: {
    label: 'slash.model.desc',
    icon: Cpu,
    slash: 'model',
    // The query is whatever was typed after the word. Chosen from a menu without an argument it is
    // an empty string, the default in runCommand.
    run: (s, query) => s.switchModel(query),
  },
  nextMode: {
    label: 'settings.permissions',
    icon: ShieldCheck,
    slash: 'mode',
    run: later(() => import('./words/mode.ts')),
  },
  ...MODES,

  // What it has learned

  dnaLearned: {
    label: 'palette.dnaLearned',
    icon: Dna,
    opens: 'dna',
    run: (s) => s.openView('dna'),
  },
  dnaForget: {
    label: 'palette.dnaForget',
    icon: Eraser,
    run: inFolder(later(() => import('./window/forgetDna.ts'))),
  },

  // The window

  togglePalette: {
    label: 'tb.searchPh',
    icon: CommandIcon,
    keys: { key: 'k' },
    opens: 'palette',
    // Negates the current flag, so the same key opens and closes the palette; `openPalette` below
    // only ever opens it.
    run: (s) => s.setPalette(!s.paletteOpen),
  },
  openPalette: {
    label: 'tb.searchPh',
    icon: CommandIcon,
    keys: { key: 'p' },
    opens: 'palette',
    run: (s) => s.setPalette(true),
  },
  journals: {
    label: 'palette.journals',
    icon: ScrollText,
    opens: 'palette',
    run: (s) => s.setPalette(true, true),
  },
  toggleSidebar: {
    label: 'palette.toggleSidebar',
    icon: PanelLeft,
    keys: { key: 'b', small: true },
    opens: 'files',
    // Handled by a listener on the window, like the search and the composer focus, so renaming the
    // event means changing both ends.
    run: () => sendWindowEvent('varova:toggle-files'),
  },
  toggleChat: {
    label: 'palette.toggleChat',
    icon: MessageSquare,
    opens: 'chat',
    run: (s) => s.toggleChat(),
  },
  toggleTerminal: {
    label: 'palette.toggleTerminal',
    icon: SquareTerminal,
    keys: { key: '`' },
    slash: 'terminal',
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
  flows: {
    label: 'slash.flows.desc',
    icon: Workflow,
    slash: 'flows',
    opens: 'flows',
    run: (s) => s.openView('flows'),
  },
  ...VIEWS,

  lang: {
    label: 'palette.lang',
    icon: Languages,
    slash: 'lang',
    // Any language other than Arabic leads to Arabic, so the switch has just two outcomes: "ar"
    // gives "en", and "en" gives "ar".
    run: (s) => s.setLang(s.settings.language === 'ar' ? 'en' : 'ar'),
  },
  nextTheme: {
    label: 'settings.theme',
    icon: SunMoon,
    slash: 'theme',
    run: (s) => s.cycleTheme(),
  },
  ...THEMES,

  openGuide: {
    label: 'palette.openGuide',
    icon: BookOpen,
    opens: 'guide',
    run: (s) => s.setGuide(true),
  },
  shortcuts: {
    label: 'rail.shortcuts',
    icon: Keyboard,
    opens: 'shortcuts',
    run: (s) => s.setShortcuts(true),
  },
  openSettings: {
    label: 'palette.openSettings',
    icon: Settings,
    keys: { key: ',' },
    slash: 'settings',
    opens: 'settings',
    // Repeating this leaves the settings open; `toggleSettings` is the one that closes them again.
    run: (s) => s.setSettings(true),
  },
  toggleSettings: {
    label: { en: 'Toggle settings', ar: 'إظهار الإعدادات أو إخفاؤها' },
    icon: Settings,
    opens: 'settings',
    run: (s) => s.setSettings(!s.settingsOpen),
  },
  openPrivacy: {
    label: 'set.group.privacy',
    icon: ShieldCheck,
    opens: 'settings',
    // The second argument names the section to show, and its id is "security" although the label
    // speaks of privacy.
    run: (s) => s.setSettings(true, 'security'),
  },
  ...SETTINGS,
} satisfies Record<string, Command>

/**
 * Follows the keys of the table, spread families included. Removing or renaming an entry therefore
 * makes the type checker point at each use of the old id.
 */
export type CommandId = keyof typeof table

/**
 * Widens the entries to Command while the ids stay exact, so optional fields such as `when` and
 * `opens` can be read for any id. `satisfies` above checks the entries without losing their keys.
 */
export const COMMANDS: Readonly<Record<CommandId, Command>> = table
