/*
 * Builds the table of all that the window can show: `views` is an ordered list of pages with
 * number, label and icon, `panels` holds surfaces by name. HomePage and ChatPanel are imported
 * directly; the other surfaces wrap a dynamic import, so their scripts can be fetched apart. A
 * label is a text key or a pair of English and Arabic. `SOON` lists loads for useQuietLoading,
 * which runs them in order. Both tables are made once per module: effects that depend on them, as
 * in useKnownSurfaces, would run again if they were rebuilt on each render.
 */
import {
  BookOpenText,
  FileCheck,
  GraduationCap,
  House,
  MessageSquareQuote,
  Network,
  PencilLine,
  Search,
  Workflow,
} from 'lucide-react'
import type { FilesProps, Surfaces } from '../../hooks/surfaces.ts'
import { ChatPanel } from '../chat/ChatPanel.tsx'
import { HomePage } from '../home/HomePage.tsx'
import {
  BookIcon,
  BranchIcon,
  HelixIcon,
  McpIcon,
  PagesIcon,
  UsageIcon,
  WorkspaceIcon,
} from '../icons/index.tsx'
import { lazySurface } from '../ui/lazySurface.tsx'

/**
 * This surface and the next three have names because each is used twice: as a panel in `SURFACES`
 * and, through its `load`, in `SOON`. Sharing one `lazySurface` ties the early fetch to the very
 * surface that is shown later; a second one written in the table would be a separate object. The
 * `import()` stands inside a function, so nothing is fetched until that function is called. Its
 * path is a plain string because a bundler must be able to read it to split off a script.
 */
const settings = lazySurface(async () => (await import('../settings/SettingsModal.tsx')).SettingsModal)
/**
 * The function yields the component and not the module, so it picks the export by name; a renamed
 * export has to be changed here too. In `SOON` this one comes first, so it is the first script
 * fetched once the window has been quiet for five seconds.
 */
const palette = lazySurface(async () => (await import('../palette/CommandPalette.tsx')).CommandPalette)
/**
 * Second in `SOON`. The loads are awaited one by one, so this fetch begins only after the
 * palette's has ended. If a run starts in between, it is skipped, and the list is gone through
 * again from the top after the next five quiet seconds.
 */
const modelPicker = lazySurface(async () => (await import('../models/ModelPicker.tsx')).ModelPicker)
/**
 * The dialog is only part of what a diff needs: `SOON` ends with a bare `import()` of DiffEditor,
 * which is no surface and has no entry in the table. Keep that one last, since the loads before it
 * then do not wait for it.
 */
const diff = lazySurface(async () => (await import('../diff/dialog/DiffModal.tsx')).DiffModal)

/**
 * Everything the window can show, the views in the rail's order. One line here, and the ways to a surface appear.
 * What the first sight of the window needs stands in its first script; all else is a `lazySurface`.
 */
export const SURFACES: Surfaces = {
  views: [
    { view: 'home', no: '00', group: 'primary', label: 'rail.home', icon: House, page: HomePage },
    {
      view: 'workspace',
      no: '01',
      group: 'primary',
      label: 'rail.workspace',
      icon: WorkspaceIcon,
      page: lazySurface(async () => (await import('../workspace/WorkspacePanel.tsx')).WorkspacePanel),
    },
    {
      view: 'sessions',
      no: '02',
      group: 'primary',
      label: 'rail.sessions',
      icon: PagesIcon,
      page: lazySurface(async () => (await import('../pages/sessions/SessionsPage.tsx')).SessionsPage),
    },
    {
      view: 'git',
      no: '03',
      group: 'primary',
      label: 'rail.git',
      icon: BranchIcon,
      page: lazySurface(async () => (await import('../git/GitPanel.tsx')).GitPanel),
    },
    {
      view: 'mcp',
      no: '04',
      group: 'more',
      label: 'rail.mcp',
      icon: McpIcon,
      page: lazySurface(async () => (await import('../pages/mcp/MCPPanel.tsx')).MCPPanel),
    },
    {
      view: 'usage',
      no: '05',
      group: 'more',
      label: 'rail.usage',
      icon: UsageIcon,
      page: lazySurface(async () => (await import('../pages/usage/UsagePanel.tsx')).UsagePanel),
    },
    {
      view: 'dna',
      no: '06',
      group: 'more',
      label: 'rail.dna',
      icon: HelixIcon,
      page: lazySurface(async () => (await import('../pages/dna/DnaPanel.tsx')).DnaPanel),
    },
    {
      view: 'flows',
      no: '07',
      group: 'more',
      label: 'rail.flows',
      icon: Workflow,
      page: lazySurface(async () => (await import('../pages/flows/FlowsPanel.tsx')).FlowsPanel),
    },
    {
      view: 'skills',
      no: '08',
      group: 'more',
      label: 'rail.skills',
      icon: GraduationCap,
      page: lazySurface(async () => (await import('../pages/skills/SkillsPanel.tsx')).SkillsPanel),
    },
    {
      view: 'artifacts',
      no: '09',
      group: 'more',
      label: 'rail.artifacts',
      icon: FileCheck,
      page: lazySurface(async () => (await import('../pages/artifacts/ArtifactsPanel.tsx')).ArtifactsPanel),
    },
    {
      view: 'library',
      no: '10',
      group: 'more',
      label: { en: 'Library', ar: 'المكتبة' },
      icon: BookIcon,
      page: lazySurface(async () => (await import('../pages/library/LibraryPanel.tsx')).LibraryPanel),
    },
    {
      view: 'wiki',
      no: '11',
      group: 'more',
      label: 'rail.wiki',
      icon: BookOpenText,
      page: lazySurface(async () => (await import('../pages/library/LibraryPanel.tsx')).WikiPanel),
    },
    {
      view: 'prompts',
      no: '13',
      group: 'more',
      label: { en: 'Prompts', ar: 'التوجيهات' },
      icon: MessageSquareQuote,
      page: lazySurface(async () => (await import('../pages/prompts/PromptsPanel.tsx')).PromptsPanel),
    },
    {
      view: 'search',
      no: '14',
      label: 'rail.search',
      icon: Search,
      page: lazySurface(async () => (await import('../search/SearchPanel.tsx')).SearchPanel),
    },
    {
      view: 'subagents',
      no: '15',
      group: 'more',
      label: 'rail.subagents',
      icon: Network,
      page: lazySurface(async () => (await import('../subagent/SubagentsPanel.tsx')).SubagentsPanel),
    },
    {
      view: 'signature',
      no: '16',
      group: 'more',
      label: 'rail.signature',
      icon: HelixIcon,
      page: lazySurface(async () => (await import('../pages/signature/SignaturePage.tsx')).SignaturePage),
    },
    {
      view: 'editor',
      no: '—',
      label: 'settings.nav.editor',
      icon: PencilLine,
      page: lazySurface(async () => (await import('../editor/EditorPanel.tsx')).EditorPanel),
    },
  ],
  panels: {
    chat: ChatPanel,
    files: lazySurface<FilesProps>(async () => (await import('../files/FileTree.tsx')).FileTree),
    terminal: lazySurface(async () => (await import('../terminal/TerminalPanel.tsx')).TerminalPanel),
    preview: lazySurface(async () => (await import('../preview/PreviewPanel.tsx')).PreviewPanel),

    palette,
    guide: lazySurface(async () => (await import('../palette/guide/CapabilityGuide.tsx')).CapabilityGuide),
    modelPicker,
    settings,
    shortcuts: lazySurface(async () => (await import('../shortcuts/ShortcutsOverlay.tsx')).ShortcutsOverlay),
    diff,
    rewind: lazySurface(async () => (await import('../checkpoints/RewindPicker.tsx')).RewindPicker),
    subagent: lazySurface(async () => (await import('../subagent/SubagentDetail.tsx')).SubagentDetail),
    newProject: lazySurface(async () => (await import('../projects/NewProjectDialog.tsx')).NewProjectDialog),
    clone: lazySurface(async () => (await import('../projects/CloneDialog.tsx')).CloneDialog),
    welcome: lazySurface(async () => (await import('../welcome/WelcomeScreen.tsx')).WelcomeScreen),
    onboarding: lazySurface(async () => (await import('../welcome/Onboarding.tsx')).Onboarding),
    whatsNew: lazySurface(async () => (await import('../welcome/WhatsNewDialog.tsx')).WhatsNewDialog),
  },
}

/** Fetched in a quiet moment, one after another: what many open soon, and what the agent may open by itself. */
export const SOON = [
  palette.load,
  modelPicker.load,
  settings.load,
  diff.load,
  () => import('../editor/DiffEditor.tsx'),
]
