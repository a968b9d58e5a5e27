import { House } from 'lucide-react'
import type { Surfaces } from '../../hooks/surfaces.ts'
import { ChatPanel } from '../chat/ChatPanel.tsx'
import { HomePage } from '../home/HomePage.tsx'
import { lazySurface } from '../ui/lazySurface.tsx'

const settings = lazySurface(async () => (await import('../settings/SettingsModal.tsx')).SettingsModal)
const diff = lazySurface(async () => (await import('../diff/dialog/DiffModal.tsx')).DiffModal)

/**
 * Everything the window can show, the views in the rail's order. One line here, and the ways to a surface appear.
 * What the first sight of the window needs stands in its first script; all else is a `lazySurface`.
 */
export const SURFACES: Surfaces = {
  views: [{ view: 'home', no: '00', group: 'primary', label: 'rail.home', icon: House, page: HomePage }],
  panels: { chat: ChatPanel, settings, diff },
}

/** Fetched in a quiet moment, one after another: what many open soon, and what the agent may open by itself. */
export const SOON = [settings.load, diff.load, () => import('../editor/DiffEditor.tsx')]
