import type { OwnSkillScope } from '../../../shared/learned/skills.ts'
import { isolated } from '../../i18n/translator.ts'
import { confirmed } from '../../lib/confirm.ts'
import type { Slice } from '../appStore.ts'
import { bridgeCall, bridgeCallOr } from '../bridge.ts'
import { inLanguage, tell } from '../tell.ts'

export interface SkillActions {
  loadSkills(): Promise<void>
  /** Asks first. It is the nearest one of that slug, unless another copy is named. */
  deleteSkill(slug: string, copy?: { name: string; scope: OwnSkillScope }): Promise<void>
  setSkillsOpen(open: boolean): void
  /** Without a folder, the one that is open. */
  trustWorkspaceSkills(folder?: string): Promise<void>
}

export const skillSlice: Slice<SkillActions> = (set, get) => ({
  async loadSkills() {
    const { workspace } = get()
    const skills = workspace ? await bridgeCallOr('skillsList', get().skills, workspace) : []
    if (get().workspace === workspace) set({ skills: skills ?? [] })
  },

  async deleteSkill(slug, copy) {
    const { workspace, skills } = get()
    const name = copy?.name ?? skills.find((skill) => skill.slug === slug)?.name ?? slug
    const question = { en: `Delete the skill “${name}”?`, ar: `حذف المهارة «${isolated(name)}»؟` }
    if (!confirmed(inLanguage(get, question))) return
    const isDeleted = await bridgeCall('skillsDelete', workspace, slug, copy?.scope)
    await get().loadSkills()
    if (isDeleted) tell(get, 'Skill deleted', 'حُذفت المهارة')
    else tell(get, 'Could not delete skill', 'تعذّر حذف المهارة')
  },

  setSkillsOpen(skillsOpen) {
    set({ skillsOpen })
    if (skillsOpen) void get().loadSkills()
  },

  async trustWorkspaceSkills(folder = get().workspace) {
    set({ skillsTrustNeeded: false })
    const answer = folder ? await bridgeCall('skillsTrust', folder) : null
    if (!answer?.ok) {
      set({ skillsTrustNeeded: get().workspace === folder })
      return tell(get, 'The skills could not be trusted', 'تعذّر منح الثقة للمهارات')
    }
    // The question may have come once more while the answer was on its way.
    if (get().workspace === folder) set({ skillsTrustNeeded: false })
    tell(get, 'Workspace skills trusted', 'وُثقت مهارات مساحة العمل')
    // The consent is for what the folder says of the user, too.
    await Promise.all([get().loadSkills(), get().loadDna()])
  },
})
