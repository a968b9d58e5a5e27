/*
 * Lists the skills of the open workspace, and lets the user delete one or trust those of a folder.
 * A deletion or a granted trust is followed by loadSkills, so the list comes from a new reading
 * and is not edited in place. Results reach the user as notices in their language.
 */
import { isolated } from '../i18n/translator.ts'
import { confirmed } from '../lib/confirm.ts'
import type { Slice } from './appStore.ts'
import { ask, bridgeCall, bridgeCallOr } from './bridge.ts'
import { inLanguage, tell } from './tell.ts'

export interface SkillActions {
  loadSkills(): Promise<void>
  deleteSkill(slug: string): Promise<void>
  setSkillsOpen(open: boolean): void
  /** Without a folder, the one that is open. */
  trustWorkspaceSkills(folder?: string): Promise<void>
}

export const skillSlice: Slice<SkillActions> = (set, get) => ({
  async loadSkills() {
    const { workspace } = get()
    const skills = workspace ? await bridgeCallOr('skillsList', get().skills, workspace) : []
    // The workspace may change while the list is on its way; an answer for the folder left behind
    // is dropped.
    if (get().workspace === workspace) set({ skills: skills ?? [] })
  },

  async deleteSkill(slug) {
    const { workspace } = get()
    if (!workspace) return
    const name = get().skills.find((skill) => skill.slug === slug)?.name ?? slug
    const question = { en: `Delete the skill “${name}”?`, ar: `حذف المهارة «${isolated(name)}»؟` }
    if (!confirmed(inLanguage(get, question))) return
    try {
      const { ok } = await ask('skillDelete', workspace, slug)
      await get().loadSkills()
      if (ok) return tell(get, 'Skill deleted', 'حُذفت المهارة')
    } catch {}
    // Reached when a call throws and also when the deletion is answered without ok; success has
    // returned above.
    tell(get, 'Could not delete skill', 'تعذّر حذف المهارة')
  },

  setSkillsOpen(skillsOpen) {
    set({ skillsOpen })
    if (skillsOpen) void get().loadSkills()
  },

  async trustWorkspaceSkills(folder = get().workspace) {
    set({ skillsTrustNeeded: false })
    const answer = folder ? await bridgeCall('skillsTrust', folder) : null
    if (!answer?.ok) return
    tell(get, 'Workspace skills trusted', 'وُثقت مهارات مساحة العمل')
    await get().loadSkills()
  },
})
