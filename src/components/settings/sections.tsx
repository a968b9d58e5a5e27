/*
 * Holds the table of settings sections and the two functions that work on it. A requested name
 * goes through resolveSettingsSection, which swaps an alias for its id and looks that up in
 * SETTINGS_GROUPS; the entry it returns carries the icon, the description and the page to draw.
 * Some pages are imported with this module, while those wrapped in lazySurface import their script
 * on demand, and prefetchPage can start that import early. The import of the texts is there for
 * its effect alone and stands first, so it is evaluated before the page modules.
 */
import './texts.ts'
import {
  AudioLines,
  Bell,
  Blocks,
  Bot,
  Boxes,
  Brain,
  Download,
  FileCheck,
  GitBranch,
  Globe,
  Keyboard,
  KeyRound,
  type LucideIcon,
  MessageSquare,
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
} from 'lucide-react'
import type { ComponentType } from 'react'
import type { Text } from '../../i18n/dictionary.ts'
import { type LazySurface, lazySurface } from '../ui/lazySurface.tsx'
import { AppearanceSettings } from './pages/AppearanceSettings.tsx'
import { EditorSettings } from './pages/EditorSettings.tsx'
import { GeneralSettings } from './pages/GeneralSettings.tsx'
import { NotificationsSettings } from './pages/NotificationsSettings.tsx'
import { PreviewSettings } from './pages/PreviewSettings.tsx'
import { ProvidersSettings } from './pages/providers/ProvidersSettings.tsx'
import { TerminalSettings } from './pages/TerminalSettings.tsx'

/**
 * One row of the table. The id ties several things together: it is what callers request, what
 * aliases point to, what the search index names as an entry's section, and the tail of the key of
 * the section's name. Changing an id means changing all of these with it.
 */
export interface SettingsGroup {
  /** The key of its name is `set.group.<id>`. */
  id: string
  /**
   * Holds the component itself, not a drawn element, so whoever lists the sections decides on its
   * size and stroke.
   */
  icon: LucideIcon
  /**
   * Takes either a dictionary key, as in 'set.group.general.desc', or the English and Arabic
   * wording written in place. The table uses both forms.
   */
  description: Text
  /**
   * Drawn without props, so a page that needs some has to be wrapped, as the providers section
   * does. Its load is optional: a page imported at the top of this module has none, and callers
   * must allow for that.
   */
  page: Page
}

/** One whose script comes when it is chosen can be fetched ahead. */
type Page = ComponentType & Partial<Pick<LazySurface<object>, 'load'>>

/**
 * Has a name of its own because it is both the first row of the list and the fallback of
 * resolveSettingsSection. With the constant as fallback, that function returns a group in every
 * case and its callers need no check for undefined.
 */
const GENERAL: SettingsGroup = {
  id: 'general',
  icon: SlidersHorizontal,
  description: 'set.group.general.desc',
  page: GeneralSettings,
}

/** The sections, in the order of the list. */
export const SETTINGS_GROUPS: readonly SettingsGroup[] = [
  GENERAL,
  {
    id: 'appearance',
    icon: Palette,
    description: {
      en: 'Theme, accent, glass, density, motion and fonts.',
      ar: 'السمة والزجاج والكثافة والحركة والخطوط.',
    },
    page: AppearanceSettings,
  },
  {
    id: 'notifications',
    icon: Bell,
    description: {
      en: 'Run completion, tray behavior and desktop alerts.',
      ar: 'اكتمال التشغيل وسلوك شريط النظام وتنبيهات سطح المكتب.',
    },
    page: NotificationsSettings,
  },
  {
    id: 'voice',
    icon: AudioLines,
    description: {
      en: 'Microphone input, transcription provider and voice test.',
      ar: 'إدخال الميكروفون ومزوّد التفريغ واختبار الصوت.',
    },
    page: lazySurface(async () => (await import('./pages/voice/VoiceSettings.tsx')).VoiceSettings),
  },
  {
    id: 'agent',
    icon: Bot,
    description: 'set.group.agent.desc',
    page: lazySurface(async () => (await import('./pages/agent/AgentSettings.tsx')).AgentSettings),
  },
  {
    id: 'privacy',
    icon: ShieldCheck,
    description: {
      en: 'Telemetry, taint scanning, network allowlist and gates.',
      ar: 'القياس عن بُعد وفحص التلوث وقائمة السماح للشبكة والبوابات.',
    },
    page: lazySurface(
      async () => (await import('./pages/privacy/PrivacySecuritySettings.tsx')).PrivacySecuritySettings,
    ),
  },
  {
    id: 'memory',
    icon: Brain,
    description: {
      en: 'Agent skills, memory scope and trust rules.',
      ar: 'مهارات الوكيل ونطاق الذاكرة وقواعد الثقة.',
    },
    page: lazySurface(async () => (await import('./pages/MemorySkillsSettings.tsx')).MemorySkillsSettings),
  },
  {
    id: 'models',
    icon: Boxes,
    description: 'set.group.models.desc',
    page: ProvidersSettings,
  },
  {
    id: 'providers',
    icon: KeyRound,
    description: {
      en: 'API keys, base URLs, live model lists.',
      ar: 'مفاتيح API والروابط الأساسية وقوائم النماذج الحيّة.',
    },
    // The models section uses the same component without this flag, and the wrapper is what passes
    // it. The arrow function is created once with the table, so React sees the same component type
    // on each render; one created during rendering would be a new type every time, and the page
    // would lose its state.
    page: () => <ProvidersSettings providersOnly />,
  },
  {
    id: 'mcp',
    icon: Plug,
    description: {
      en: 'Model Context Protocol servers and their tools.',
      ar: 'خوادم Model Context Protocol وأدواتها.',
    },
    page: lazySurface(async () => (await import('./pages/mcp/McpSettings.tsx')).McpSettings),
  },
  {
    id: 'plugins',
    icon: Blocks,
    description: { en: 'Install and manage capability plugins.', ar: 'تثبيت إضافات القدرات وإدارتها.' },
    page: lazySurface(async () => (await import('./pages/PluginsSettings.tsx')).PluginsSettings),
  },
  {
    id: 'apiServer',
    icon: Server,
    description: { en: 'Loopback control API with bearer auth.', ar: 'واجهة تحكم محلية بمصادقة الرمز.' },
    page: lazySurface(async () => (await import('./pages/servers/ApiServerSettings.tsx')).ApiServerSettings),
  },
  {
    id: 'remote',
    icon: Smartphone,
    description: {
      en: 'Control the agent from your phone: QR pairing, live feed, approvals.',
      ar: 'تحكم بالوكيل من هاتفك: إقران برمز QR وبث حي وموافقات.',
    },
    page: lazySurface(async () => (await import('./pages/servers/RemoteSettings.tsx')).RemoteSettings),
  },
  {
    id: 'preview',
    icon: Globe,
    description: {
      en: 'Dev servers (Node, Python, custom), console and zoom.',
      ar: 'خوادم التطوير (Node وPython ومخصص) والكونسول والتكبير.',
    },
    page: PreviewSettings,
  },
  {
    id: 'editor',
    icon: PencilLine,
    description: 'set.group.editor.desc',
    page: EditorSettings,
  },
  {
    id: 'terminal',
    icon: SquareTerminal,
    description: { en: 'Shell, fonts and the command guard.', ar: 'الصدفة والخطوط وحارس الأوامر.' },
    page: TerminalSettings,
  },
  {
    id: 'git',
    icon: GitBranch,
    description: {
      en: 'Worktrees, isolated parallel tasks and merging.',
      ar: 'أشجار العمل والمهام المتوازية المعزولة والدمج.',
    },
    page: lazySurface(async () => (await import('./pages/git/GitSettings.tsx')).GitSettings),
  },
  {
    id: 'shortcuts',
    icon: Keyboard,
    description: {
      en: 'Every shortcut, searchable, with the overlay.',
      ar: 'كل الاختصارات مع البحث ولوحة العرض.',
    },
    page: lazySurface(async () => (await import('./pages/ShortcutsSettings.tsx')).ShortcutsSettings),
  },
  {
    id: 'evidence',
    icon: FileCheck,
    description: 'set.group.evidence.desc',
    page: lazySurface(async () => (await import('./pages/EvidenceSettings.tsx')).EvidenceSettings),
  },
  {
    id: 'feedback',
    icon: MessageSquare,
    description: {
      en: 'Send feedback and review past reports.',
      ar: 'أرسل ملاحظاتك وراجع التقارير السابقة.',
    },
    page: lazySurface(async () => (await import('./pages/FeedbackSettings.tsx')).FeedbackSettings),
  },
  {
    id: 'updates',
    icon: Download,
    description: 'set.group.updates.desc',
    page: lazySurface(async () => (await import('./pages/updates/UpdatesSettings.tsx')).UpdatesSettings),
  },
  {
    id: 'logs',
    icon: ScrollText,
    description: 'set.group.logs.desc',
    page: lazySurface(async () => (await import('./pages/LogsSettings.tsx')).LogsSettings),
  },
  {
    id: 'advanced',
    icon: Settings2,
    description: {
      en: 'Environment, diagnostics, statistics and danger zone.',
      ar: 'البيئة والتشخيص والإحصاءات ومنطقة الخطر.',
    },
    page: lazySurface(async () => (await import('./pages/AdvancedSettings.tsx')).AdvancedSettings),
  },
  {
    id: 'approvals',
    icon: ShieldCheck,
    description: 'set.group.approvals.desc',
    page: lazySurface(async () => (await import('./pages/ApprovalsSettings.tsx')).ApprovalsSettings),
  },
]

/** Other names under which screens ask for a section. */
const SETTINGS_SECTION_ALIASES: Readonly<Record<string, string>> = {
  security: 'privacy',
  proof: 'evidence',
  artifacts: 'evidence',
  diagnostics: 'logs',
  about: 'advanced',
  integrations: 'mcp',
  permissions: 'approvals',
}

/** The section that an id or another name asks for; the first one for anything else. */
export function resolveSettingsSection(requested = ''): SettingsGroup {
  // One step of translation only: 'security' becomes 'privacy', while 'voice' has no alias and
  // stays as it is. The result of an alias is not looked up again, so each alias has to name a
  // real section id, not another alias.
  const id = SETTINGS_SECTION_ALIASES[requested] ?? requested
  // The comparison is exact, including case, and takes the first match, so ids have to be unique.
  // An omitted name arrives as an empty string, which is no section's id, and ends at GENERAL just
  // as 'nope' does.
  return SETTINGS_GROUPS.find((section) => section.id === id) ?? GENERAL
}

/** For a name that the pointer or the focus has reached. A script that can't be had is told of once the page opens. */
export const prefetchPage = ({ page }: SettingsGroup): void => void page.load?.().catch(() => {})
