import { House } from 'lucide-react'
import type { Surfaces } from '../../hooks/surfaces.ts'
import { ChatPanel } from '../chat/ChatPanel.tsx'
import { DiffModal } from '../diff/dialog/DiffModal.tsx'
import { HomePage } from '../home/HomePage.tsx'
import { SettingsModal } from '../settings/SettingsModal.tsx'

/** Everything the window can show, the views in the rail's order. One line here, and the ways to a surface appear. */
export const SURFACES: Surfaces = {
  views: [{ view: 'home', no: '00', group: 'primary', label: 'rail.home', icon: House, page: HomePage }],
  panels: { chat: ChatPanel, settings: SettingsModal, diff: DiffModal },
}
