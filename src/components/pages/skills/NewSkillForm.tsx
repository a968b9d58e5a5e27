/*
 * Keeps the chosen scope beside the fields of a blank skill, so that saving writes the draft to
 * the scope selected at that moment and then passes the new slug to the caller.
 */
import { NEW_SKILL } from './rules.ts'
import { ScopeChoice, useOwnScope } from './ScopeChoice.tsx'
import { SkillFields } from './SkillFields.tsx'
import { writeSkill } from './write.ts'

interface NewSkillFormProps {
  workspace: string
  /** With the slug of what was written. */
  onDone: (slug: string) => void
}

export function NewSkillForm({ workspace, onDone }: NewSkillFormProps) {
  const [scope, setScope] = useOwnScope(workspace)
  return (
    <SkillFields begin={NEW_SKILL} onSave={(draft) => writeSkill(workspace, draft, scope)} onSaved={onDone}>
      <ScopeChoice workspace={workspace} value={scope} onChange={setScope} />
    </SkillFields>
  )
}
