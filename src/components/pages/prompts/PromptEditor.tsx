/*
 * A form that writes a new prompt or changes an existing one. What is typed goes through useTyped
 * under EDITOR and the draft the form began with, not into local state, so it outlives the
 * unmounting of the page. On submit, save hands the draft to saveDraft, tells the outcome in a
 * notice and calls onSaved only when the prompt is stored. After a refusal the form stays open
 * with its contents, ready for another try.
 */
import { Check, X } from 'lucide-react'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import type { SavedPrompt } from '../../../../shared/learned/prompts.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { useTyped } from '../../../hooks/useTyped.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { estimatedTokens, promptVariables } from '../../../lib/savedPrompt.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { Field, TextInput } from '../../ui/inputs.tsx'
import { draftOf, EDITOR, promptSaveError, saveDraft } from './library.ts'
import { Variable } from './PromptRow.tsx'
import { NAME_EXAMPLE, TEXT_EXAMPLE } from './texts.ts'

const NAME_LENGTH = 80
/**
 * Both limits work through maxLength, which counts UTF-16 units just as text.length does in Size,
 * so the count on show and the limit agree.
 */
const TEXT_LENGTH = 20_000

interface PromptEditorProps {
  /** None for a new prompt. */
  edited: SavedPrompt | undefined
  /**
   * The loaded list, from which saveDraft tells whether the library is full and whether the new
   * name is already taken.
   */
  prompts: readonly SavedPrompt[]
  /**
   * Gets the id under which the prompt is stored, so that the list can mark its row.
   */
  onSaved: (id: string | undefined) => void
  onClose: () => void
}

export function PromptEditor({ edited, prompts, onSaved, onClose }: PromptEditorProps) {
  const t = useT()
  const inLanguage = useText()
  const notify = useAppStore((s) => s.notify)
  const [{ name, text }, type] = useTyped(EDITOR, draftOf(edited))
  const [isSaving, setSaving] = useState(false)
  const form = useRef<HTMLFormElement>(null)
  const title = t(edited ? 'prompts.editor.edit' : 'prompts.editor.new')
  // Blanks alone do not count: a name of three spaces keeps the save button disabled.
  const isWhole = name.trim() !== '' && text.trim() !== ''

  // It stands above a list that may have been scrolled far down.
  useEffect(() => void form.current?.scrollIntoView({ block: 'nearest' }), [])

  async function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // The button is disabled under the same condition; checked here too, so that it holds however
    // the submit event came about.
    if (isSaving || !isWhole) return
    setSaving(true)
    try {
      // Only the name is trimmed. Blanks and line breaks around the text are passed on as typed.
      const { item, error, isOldLeft } = await saveDraft({ name: name.trim(), text }, edited, prompts)
      // An empty string is a failure as well, one without a told reason, so the test is against
      // undefined. A plain truth test would report it as saved.
      if (error !== undefined) return notify(promptSaveError(error, t))
      notify(t(isOldLeft ? 'prompts.renameCleanupFailed' : 'prompts.saved'))
      // A successful answer may come without an item; the id of the edited prompt then serves
      // instead.
      onSaved(item?.id ?? edited?.id)
    } catch (failure) {
      // A thrown failure ends in the same kind of notice as a refusal that came as an answer.
      notify(promptSaveError(errorTextOf(failure), t))
    } finally {
      // Runs after the early return above too, so a refused save does not leave the button
      // disabled.
      setSaving(false)
    }
  }

  return (
    <form ref={form} className="panel panel-form" aria-label={title} onSubmit={save}>
      <header>
        <h3>{title}</h3>
        <IconButton aria-label={t('prompts.cancel')} title={t('prompts.cancel')} onClick={onClose}>
          <X size={15} aria-hidden />
        </IconButton>
      </header>
      <Field label={t('prompts.name')}>
        <TextInput
          autoFocus
          dir={name ? 'auto' : undefined}
          maxLength={NAME_LENGTH}
          placeholder={inLanguage(NAME_EXAMPLE)}
          value={name}
          onChange={({ target }) => type({ name: target.value })}
        />
      </Field>
      <Field label={t('prompts.text')}>
        <textarea
          className="input"
          dir={text ? 'auto' : undefined}
          rows={8}
          maxLength={TEXT_LENGTH}
          spellCheck={false}
          placeholder={inLanguage(TEXT_EXAMPLE)}
          value={text}
          onChange={({ target }) => type({ text: target.value })}
        />
      </Field>
      <div className="prompt-facts">
        <Size text={text} />
        {promptVariables(text).map((variable) => (
          <Variable key={variable} name={variable} />
        ))}
      </div>
      <p className="hint">{t('prompts.varHint')}</p>
      <footer>
        <span className="hint">{t('prompts.validation')}</span>
        <Button variant="ghost" onClick={onClose}>
          {t('prompts.cancel')}
        </Button>
        <Button type="submit" variant="primary" disabled={isSaving || !isWhole}>
          {isSaving ? '…' : <Check size={14} aria-hidden />}
          {t('prompts.save')}
        </Button>
      </footer>
    </form>
  )
}

/** "5/20,000 · ≈ 2 tokens (est.)" */
function Size({ text }: { text: string }) {
  const t = useT()
  const digits = useNumerals()
  // The count is kept left to right, or "5/20,000" could change its order on an Arabic page. The
  // grouping comma is set by en-US before digits converts the numerals.
  return (
    <span>
      <bdi dir="ltr">{digits(`${text.length}/${TEXT_LENGTH.toLocaleString('en-US')}`)}</bdi> · ≈{' '}
      {digits(estimatedTokens(text))} {t('prompts.tokens')} ({t('prompts.est')})
    </span>
  )
}
