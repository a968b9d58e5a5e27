/*
 * Shows where other agents keep skills and copies those of one source into the chosen scope. The
 * sources are requested when the fold is first opened, and not again after an import. One import
 * runs at a time: its source's id disables all import buttons and puts the spinner on its own.
 */
import { Import } from 'lucide-react'
import { useState } from 'react'
import type { RivalSkillSource } from '../../../../shared/learned/rivals.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { ItemList } from '../kit/ItemList.tsx'
import { Fold } from './Fold.tsx'
import { ScopeChoice, useOwnScope } from './ScopeChoice.tsx'

/** Skills that other coding agents keep on this machine. */
export const OtherAgents = ({ workspace }: { workspace: string }) => (
  <Fold icon={<Import size={15} aria-hidden />} title={useT()('skills.rivals.title')}>
    <Sources workspace={workspace} />
  </Fold>
)

function Sources({ workspace }: { workspace: string }) {
  const t = useT()
  const digits = useNumerals()
  const { notify, loadSkills } = useAppStore.getState()
  const [scope, setScope] = useOwnScope(workspace)
  const [importing, setImporting] = useState<string | null>(null)
  // One source with skills is enough to keep the whole list, including sources with a count of
  // zero, whose buttons are disabled.
  const list = useLoad(async () => {
    const sources = await ask('rivalsSkills')
    // Without a single skill there is nothing to choose from.
    return Array.isArray(sources) && sources.some(({ count }) => count > 0) ? sources : []
  }, [])

  async function takeOver({ id, root, label }: RivalSkillSource) {
    setImporting(id)
    try {
      // A missing answer counts as nothing imported and nothing failed, which leads to the message
      // that there was none.
      const { imported = 0, failed = 0 } = (await ask('rivalsSkillsImport', workspace, root, scope)) ?? {}
      const failures = failed > 0 ? ` · ${digits(failed)} ${t('skills.rivals.failedShort')}` : ''
      // The sum decides, so 0 imported and 2 failed still reports the failures instead of saying
      // that there was nothing.
      notify(
        imported + failed > 0
          ? t('skills.rivals.imported', null, { n: digits(imported), src: label }) + failures
          : t('skills.rivals.none'),
      )
      if (imported > 0) await loadSkills()
    } catch (error) {
      // If no readable text can be drawn from the error, its plain string form is shown, so the
      // notice is not blank.
      notify(errorTextOf(error) || String(error))
    } finally {
      // Runs after a failure too; otherwise the import buttons would stay disabled.
      setImporting(null)
    }
  }

  // The scope choice is hidden only once an empty list has arrived. While loading there is no
  // length to compare, so it is already shown.
  return (
    <>
      {list.data?.length !== 0 && (
        <ScopeChoice
          workspace={workspace}
          value={scope}
          onChange={setScope}
          title={t('skills.rivals.scopeTip')}
        />
      )}
      <ItemList of={list} empty={t('skills.rivals.noneFound')}>
        {(source) => (
          <li key={source.id} className="item-row skill-offer">
            <div className="item-texts">
              <span title={source.root}>
                <bdi>{source.label}</bdi>
              </span>
            </div>
            <div className="item-end">
              <Stamp tone={source.count > 0 ? 'acc' : 'default'}>{digits(source.count)}</Stamp>
              <Button
                disabled={source.count === 0 || importing !== null}
                onClick={() => void takeOver(source)}
              >
                {importing === source.id ? <Spinner /> : t('skills.rivals.import')}
              </Button>
            </div>
          </li>
        )}
      </ItemList>
    </>
  )
}
