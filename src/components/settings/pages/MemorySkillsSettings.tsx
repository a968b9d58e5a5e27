/*
 * Leads to the skills view, offers to trust the folder's skills when the store says that is
 * needed, and edits the agent's memory settings. The number of skills is loaded for the open
 * folder and joins the label once it is known. The memory rows are bound to their fields and need
 * nothing else from this page.
 */
import { Sparkles } from 'lucide-react'
import { fields as f } from '../../../../shared/settings/fields.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'
import { SettingNote } from '../../ui/settings.tsx'
import { ActionRow, Row, SettingCard, SwitchRow, TextAreaRow } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'
import { REMARKS } from '../remarks.ts'

/** What the agent knows beforehand, and whether it learns from its runs. */
export function MemorySkillsSettings() {
  const t = useT()
  const digits = useNumerals()
  const workspace = useAppStore((s) => s.workspace)
  const isTrustNeeded = useAppStore((s) => s.skillsTrustNeeded)
  // Null leaves the label without a number, while a folder with no skills shows 0.
  const count = useSkillCount(workspace)
  const manage = t('sm.skills.manage')
  const openSkills = () => {
    // The settings are closed before the skills view is opened, so that they do not stay in front
    // of it.
    const { setSettings, openView } = useAppStore.getState()
    setSettings(false)
    openView('skills')
  }
  return (
    <SettingsSection id="memory">
      <SettingCard title="sm.skills.title">
        <ActionRow
          k={count === null ? manage : `${manage} · ${digits(count)}`}
          hint="sm.skills.manageHint"
          action="sm.skills.open"
          icon={<Sparkles size={14} aria-hidden />}
          onClick={openSkills}
        />
        {isTrustNeeded && (
          <Row k="sm.skills.trust" hint="sm.skills.trustDesc">
            {() => (
              <Button
                variant="primary"
                disabled={!workspace}
                onClick={() => void useAppStore.getState().trustWorkspaceSkills()}
              >
                {t('sm.skills.trustBtn')}
              </Button>
            )}
          </Row>
        )}
        <SettingNote>{t('sm.skills.note')}</SettingNote>
      </SettingCard>
      <SettingCard title="sm.memory.title">
        <SwitchRow
          of={f.autoMemory}
          k="sm.memory.auto"
          hint="sm.memory.autoHint"
          remark={REMARKS.autoMemory}
        />
        <TextAreaRow
          of={f.memory}
          k="sm.memory.global"
          hint="sm.memory.globalDesc"
          placeholder={t('settings.memory.ph')}
        />
      </SettingCard>
    </SettingsSection>
  )
}

/** Null when it is not known, as without a folder. */
function useSkillCount(workspace: string): number | null {
  // Without a folder the bridge is not asked. The folder is returned beside the count so that the
  // check below can spot a late answer. A reply that is not a list counts as unknown, but an empty
  // list is a true 0.
  const { data } = useLoad(async () => {
    const skills = workspace ? await bridgeCall('skillsManagerList', workspace) : null
    return { workspace, count: Array.isArray(skills) ? skills.length : null }
  }, [workspace])
  // Until the new folder has answered, the old one's number is wrong.
  return data?.workspace === workspace ? data.count : null
}
