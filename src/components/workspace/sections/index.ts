/*
 * Gathers the sections in one ordered list, each with its number, title and component, so that a
 * page can draw them all in a loop.
 */
import type { ComponentType } from 'react'
import { Activity } from './Activity.tsx'
import { FileTypes } from './FileTypes.tsx'
import { McpStatus } from './McpStatus.tsx'
import type { SectionHead } from './Panel.tsx'
import { ProjectMemory } from './ProjectMemory.tsx'
import { QuickActions } from './QuickActions.tsx'
import { RecentSessions } from './RecentSessions.tsx'
import { Scheduled } from './Scheduled.tsx'
import { Worktrees } from './Worktrees.tsx'

interface Entry extends SectionHead {
  Section: ComponentType<SectionHead>
}

/**
 * The titles are text keys. `Panel` puts its title into the label as it is, so they have to be
 * translated before a section gets them. The numbers are written out and don't follow from the
 * position.
 */
export const SECTIONS: readonly Entry[] = [
  { no: '01', title: 'wscc.activity', Section: Activity },
  { no: '02', title: 'wscc.quick', Section: QuickActions },
  { no: '03', title: 'wscc.recent', Section: RecentSessions },
  { no: '04', title: 'wscc.mcpStatus', Section: McpStatus },
  { no: '05', title: 'wscc.scheduled', Section: Scheduled },
  { no: '06', title: 'wscc.fileTypes', Section: FileTypes },
  { no: '07', title: 'wscc.memory', Section: ProjectMemory },
  { no: '08', title: 'wscc.worktrees', Section: Worktrees },
]
