/*
 * Draws one skill as a row of the list: its name as the button that opens it, then description and
 * scope, and the further buttons while the row is active. The callbacks come from the parent and
 * pass through to SkillActionsMenu. The one action handled here puts a request for the skill into
 * the composer through the store.
 */
import { GraduationCap } from 'lucide-react'
import type { SkillEntry } from '../../../../shared/learned/skills.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { type SkillActions, SkillActionsMenu } from './SkillActionsMenu.tsx'

interface SkillRowProps extends SkillActions {
  skill: SkillEntry
  /** Pointer or focus is on it: only then it has its buttons. */
  isActive: boolean
}

/** A click anywhere in the row opens the skill: its button lies under the others. */
export function SkillRow({ skill, isActive, ...actions }: SkillRowProps) {
  const t = useT()
  // Taken with getState and not through the hook, so a row does not render again when the store
  // changes.
  const { notify, insertIntoComposer } = useAppStore.getState()
  const { slug, name, description, scope } = skill

  function use() {
    // For slug "deploy-2" and name "Ship" the text begins with use_skill("deploy-2") and then
    // names "Ship". It ends with an open "then: " so that the user can add the task; nothing is
    // sent from here.
    insertIntoComposer(`use_skill("${slug}") — load the "${name}" skill first, then: `)
    notify(t('skills.useWithAI.queued'))
  }

  return (
    <div className="item-row skill">
      <GraduationCap size={16} strokeWidth={1.6} aria-hidden />
      <div className="item-texts">
        <button
          type="button"
          dir="auto"
          className="item-open"
          title={description || name}
          onClick={actions.onInspect}
        >
          {name}
        </button>
        {description && <bdi>{description}</bdi>}
      </div>
      <div className="item-end">
        <Stamp dir="ltr" title={t(`skills.scope.${scope}`)}>
          {scope}
        </Stamp>
      </div>
      {isActive && (
        <div className="item-actions">
          <Button
            variant="ghost"
            className="skill-use"
            aria-label={t('skills.useWithAI')}
            title={t('skills.useWithAI')}
            onClick={use}
          >
            {t('skills.useShort')}
          </Button>
          <SkillActionsMenu scope={scope} {...actions} />
        </div>
      )}
    </div>
  )
}
