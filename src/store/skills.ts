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
    const { workspace } = get()
    const skills = workspace ? await bridgeCallOr('skillsList', get().skills, workspace) : []
    if (get().workspace === workspace) set({ skills: skills ?? [] })
  },

  async deleteSkill(slug) {
    const { workspace } = get()
    if (!workspace) return
    try {
      const { ok } = await ask('skillDelete', workspace, slug)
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
    const { workspace } = get()
    const answer = workspace ? await bridgeCall('skillsTrust', workspace) : null
    if (!answer?.ok) return
    tell(get, 'Workspace skills trusted', 'وُثقت مهارات مساحة العمل')
    await get().loadSkills()
  },
})
