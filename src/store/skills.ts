import type { Slice } from './appStore.ts'
import { ask, bridgeCall, bridgeCallOr } from './bridge.ts'
import { tell } from './tell.ts'

export interface SkillActions {
  loadSkills(): Promise<void>
  deleteSkill(slug: string): Promise<void>
  setSkillsOpen(open: boolean): void
  trustWorkspaceSkills(): Promise<void>
}

export const skillSlice: Slice<SkillActions> = (set, get) => ({
  async loadSkills() {
    const { wsPath } = get()
    const skills = wsPath ? await bridgeCallOr('skillsList', get().skills, wsPath) : []
    if (get().wsPath === wsPath) set({ skills: skills ?? [] })
  },

  async deleteSkill(slug) {
    const { wsPath } = get()
    if (!wsPath) return
    try {
      const { ok } = await ask('skillDelete', wsPath, slug)
      await get().loadSkills()
      if (ok) return tell(get, 'Skill deleted', 'حُذفت المهارة')
    } catch {}
    tell(get, 'Could not delete skill', 'تعذّر حذف المهارة')
  },

  setSkillsOpen(skillsOpen) {
    set({ skillsOpen })
    if (skillsOpen) void get().loadSkills()
  },

  async trustWorkspaceSkills() {
    set({ skillsTrustNeeded: false })
    const { wsPath } = get()
    const answer = wsPath ? await bridgeCall('skillsTrust', wsPath) : null
    if (!answer?.ok) return
    tell(get, 'Workspace skills trusted', 'وُثقت مهارات مساحة العمل')
    await get().loadSkills()
  },
})
