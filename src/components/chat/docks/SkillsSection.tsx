/*
 * Lists the skills held in the store, with their number in the title and a delete button on each
 * line. It keeps no copy of the list, so a line goes when the store's list changes, not when the
 * button is clicked. The slug is both the key of a line and what deleteSkill is given, so it must
 * be unique within the list.
 */
import { Trash2 } from 'lucide-react'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { IconButton } from '../../ui/Button.tsx'
import { SectionTitle } from '../../ui/marks.tsx'

/** What the agent can do in this folder because it has learned it. */
export function SkillsSection() {
  const t = useT()
  const digits = useNumerals()
  const skills = useAppStore((s) => s.skills)
  const deleteSkill = useAppStore((s) => s.deleteSkill)
  return (
    <section className="skills" aria-label={t('chat.skills')}>
      <SectionTitle no="02" title={`${t('chat.skills')} · ${digits(skills.length)}`} />
      {skills.length === 0 && <p className="hint">{t('chat.skillsEmpty')}</p>}
      <ul>
        {skills.map(({ slug, name, description, path }) => (
          <li key={slug} className="skill-line" title={path}>
            <div>
              <b dir="ltr">{name}</b>
              <p dir="auto">{description}</p>
            </div>
            <IconButton
              aria-label={`${t('chat.skillDelete')}: ${name}`}
              title={t('chat.skillDelete')}
              onClick={() => void deleteSkill(slug)}
            >
              <Trash2 size={13} aria-hidden />
            </IconButton>
          </li>
        ))}
      </ul>
    </section>
  )
}
