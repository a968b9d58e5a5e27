/*
 * Holds the form in which a skill is written, for new and existing skills alike. Typed text lives
 * in useTyped under the EDITOR key, starting from the draft that the parent gives. On submit the
 * draft goes to onSave, and a returned slug leads to forgetting the typed text, a notice and
 * onSaved, in that order. A null or an error leaves the form open with its text.
 */
import { Save } from 'lucide-react'
import { type FormEvent, type ReactNode, useState } from 'react'
import { useT, useText } from '../../../hooks/useT.ts'
import { forgetTyped, useTyped } from '../../../hooks/useTyped.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button } from '../../ui/Button.tsx'
import { Field, TextInput } from '../../ui/inputs.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { DESCRIPTION_LENGTH, EDITOR, isWhole, NAME_LENGTH, type SkillDraft } from './rules.ts'
import { DESCRIPTION, INSTRUCTIONS } from './texts.ts'

interface SkillFieldsProps {
  begin: SkillDraft
  /** Gives back the slug, or null when the user has thought better of it. */
  onSave: (draft: SkillDraft) => Promise<string | null>
  onSaved: (slug: string) => void
  /** Where it is kept. */
  children: ReactNode
}

/** A skill as the user writes it, new or not. */
export function SkillFields({ begin, onSave, onSaved, children }: SkillFieldsProps) {
  const t = useT()
  const text = useText()
  const notify = useAppStore((s) => s.notify)
  const [draft, type] = useTyped(EDITOR, begin)
  const [isSaving, setSaving] = useState(false)
  // Makes the props that tie one input to one key of the draft. A change passes on that key alone,
  // so type has to merge it with the rest. An empty field gets no dir and inherits the direction
  // of the page, which its placeholder then follows.
  const field = (key: keyof SkillDraft) => ({
    dir: draft[key] ? 'auto' : undefined,
    value: draft[key],
    onChange: ({ target }: { target: { value: string } }) => type({ [key]: target.value }),
  })

  async function save(event: FormEvent) {
    event.preventDefault()
    // Repeats the condition that disables the button, so the handler itself never starts a second
    // save or sends a draft that is too short.
    if (isSaving || !isWhole(draft)) return
    setSaving(true)
    try {
      const slug = await onSave(draft)
      // The user declined, so nothing is forgotten or announced, and the finally block still frees
      // the button for another try.
      if (slug === null) return
      forgetTyped(EDITOR, begin)
      notify(`${t('skills.saved')}: ${slug}`)
      onSaved(slug)
    } catch (error) {
      notify(errorTextOf(error) || String(error))
    } finally {
      setSaving(false)
    }
  }

  return (
    <form className="panel skill-form" onSubmit={save}>
      <Field label={t('skills.name')}>
        <TextInput autoFocus maxLength={NAME_LENGTH} placeholder={t('skills.namePh')} {...field('name')} />
      </Field>
      <Field label={text(DESCRIPTION)}>
        <TextInput
          maxLength={DESCRIPTION_LENGTH}
          placeholder={t('skills.descPh')}
          {...field('description')}
        />
      </Field>
      <Field label={text(INSTRUCTIONS)}>
        <textarea className="input" rows={14} placeholder={t('skills.bodyPh')} {...field('body')} />
      </Field>
      <footer>
        {children}
        <Button type="submit" variant="primary" disabled={isSaving || !isWhole(draft)}>
          {isSaving ? <Spinner /> : <Save size={14} aria-hidden />}
          {t('skills.save')}
        </Button>
      </footer>
    </form>
  )
}
