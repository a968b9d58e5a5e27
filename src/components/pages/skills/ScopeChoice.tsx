import { useState } from 'react'
import type { OwnSkillScope } from '../../../../shared/learned/skills.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { SegmentedControl } from '../../ui/SegmentedControl.tsx'
import { SCOPE } from './texts.ts'

/** Where a skill is kept that comes in: in the open folder, unless the user wants it everywhere or no folder is open. */
export function useOwnScope(workspace: string) {
  const [chosen, choose] = useState<OwnSkillScope>('workspace')
  return [workspace ? chosen : 'global', choose] as const
}

interface ScopeChoiceProps {
  workspace: string
  value: OwnSkillScope
  onChange: (scope: OwnSkillScope) => void
  title?: string
}

export function ScopeChoice({ workspace, value, onChange, title }: ScopeChoiceProps) {
  const t = useT()
  const text = useText()
  const scopes = (workspace ? ['workspace', 'global'] : ['global']) as OwnSkillScope[]
  return (
    <div title={title}>
      <SegmentedControl
        ariaLabel={title ?? text(SCOPE)}
        value={value}
        options={scopes.map((scope) => ({ value: scope, label: t(`skills.scope.${scope}`) }))}
        onChange={onChange}
      />
    </div>
  )
}
