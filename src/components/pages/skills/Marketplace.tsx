/*
 * Lists the skills on offer and lets the user install or remove each. The catalogue is a child of
 * Fold, so it is mounted, and its list requested, only when the fold is first opened. An
 * installation goes through the bridge, reports its outcome and reloads the store's skills, and
 * that change makes the list load again.
 */
import { Check, Store } from 'lucide-react'
import { useState } from 'react'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask, bridgeCall } from '../../../store/bridge.ts'
import { Button } from '../../ui/Button.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { ItemList } from '../kit/ItemList.tsx'
import { Fold } from './Fold.tsx'
import { INSTALL_FAILED } from './texts.ts'

/** Shipped skills that the user can take into their own library. */
export const Marketplace = ({ workspace }: { workspace: string }) => (
  <Fold icon={<Store size={15} aria-hidden />} title={useT()('skills.market.title')}>
    <Catalogue workspace={workspace} />
  </Fold>
)

function Catalogue({ workspace }: { workspace: string }) {
  const t = useT()
  const text = useText()
  const { notify, loadSkills, deleteSkill } = useAppStore.getState()
  // Used only to trigger the load below: when the store's skills change, the offers are fetched
  // anew and their installed marks follow.
  const known = useAppStore((s) => s.skills)
  const [installing, setInstalling] = useState<string | null>(null)
  const list = useLoad(async () => {
    const offered = await ask('skillsMarketplaceList', workspace)
    // Throwing makes this an error of the load. An empty list would claim that there is nothing on
    // offer.
    if (!Array.isArray(offered)) throw new Error(t('skills.market.loadFailed'))
    return offered
  }, [workspace, known])

  async function install(slug: string) {
    setInstalling(slug)
    const answer = await bridgeCall('skillsMarketplaceInstall', workspace, slug)
    // An absent answer counts as a failure, and an empty output falls through to the general
    // message.
    notify(answer?.ok ? t('skills.market.installed') : answer?.output || text(INSTALL_FAILED))
    if (answer?.ok) await loadSkills()
    // Cleared only after the skills have been reloaded, so until then every install button stays
    // disabled.
    setInstalling(null)
  }

  return (
    <ItemList of={list} empty={t('skills.market.empty')}>
      {({ slug, name, description, category, installed }) => (
        <li key={slug} className="item-row skill-offer" title={description}>
          <div className="item-texts">
            <span>
              <bdi>{name}</bdi>
            </span>
            <span>
              <bdi>{category}</bdi>
            </span>
          </div>
          <div className="item-end">
            {installed ? (
              <>
                <Check size={14} role="img" aria-label={t('skills.market.installed')} />
                <Button variant="ghost" onClick={() => void deleteSkill(slug, { name, scope: 'global' })}>
                  {t('skills.market.remove')}
                </Button>
              </>
            ) : (
              <Button disabled={installing !== null} onClick={() => void install(slug)}>
                {installing === slug ? <Spinner /> : t('skills.market.install')}
              </Button>
            )}
          </div>
        </li>
      )}
    </ItemList>
  )
}
