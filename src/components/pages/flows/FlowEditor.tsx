/*
 * A form for a new or an existing flow; whether the draft has an id decides which. Typed values
 * live in useTyped under the EDITOR key, and everything sent is built from them on submit. A save
 * goes through flowFault first and then to the bridge. Success tells the parent to reload and
 * close, while a failure keeps the form open with the reason both in it and in a notice.
 */
import { Folder, Globe, X } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import type { FlowRecord } from '../../../../shared/learned/flows.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { useTyped } from '../../../hooks/useTyped.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { Field, TextInput } from '../../ui/inputs.tsx'
import { SegmentedControl } from '../../ui/SegmentedControl.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { SCOPE_IS_FIXED } from './texts.ts'
import { EDITOR, type FlowDraft, flowFault, NAME_LENGTH } from './validate.ts'

/**
 * Shared with the rows of the list, so that a scope has the same icon and label in both places.
 */
export const SCOPES = {
  global: { label: 'flows.scope.global', Icon: Globe },
  workspace: { label: 'flows.scope.workspace', Icon: Folder },
}

/** What the main half answers by a word. */
const REFUSALS = { duplicate: 'flows.duplicate', 'scope-mismatch': SCOPE_IS_FIXED }

interface FlowEditorProps {
  /**
   * Starting values only; what is typed afterwards is kept by useTyped. The panel has to call
   * forgetTyped with this same draft when it closes the form.
   */
  begin: FlowDraft
  /** Its name has to differ from theirs. */
  flows: readonly FlowRecord[]
  onSaved: () => void
  onClose: () => void
}

export function FlowEditor({ begin, flows, onSaved, onClose }: FlowEditorProps) {
  const t = useT()
  const text = useText()
  const workspace = useAppStore((s) => s.workspace)
  const notify = useAppStore((s) => s.notify)
  const [{ id, name, prompt, scope }, change] = useTyped(EDITOR, begin)
  const [error, setError] = useState('')
  const [isSaving, setSaving] = useState(false)
  // Typing in the name or the prompt clears the last error, since that spoke of the text before
  // the edit.
  const type = (some: Partial<FlowDraft>) => {
    change(some)
    setError('')
  }
  const title = t(id ? 'flows.edit' : 'flows.new')
  // One trimmed value serves the preview, the disabled state of the save button and the request,
  // so the preview shows exactly the prompt that is sent. A prompt of spaces alone counts as
  // empty.
  const sent = prompt.trim()

  function fail(reason: string) {
    setError(reason)
    notify(reason)
  }

  async function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    if (isSaving) return
    // Checked before the saving flag is set, so a fault found here leaves the button usable at
    // once. The list of flows goes along for the comparison of names.
    const fault = flowFault({ id, name, prompt, scope }, flows)
    if (fault) return fail(t(fault))
    setSaving(true)
    try {
      // Spreading a missing id adds nothing, so a new flow is sent without that key, while an
      // edited one carries its id. The name " Build " goes out as "Build".
      await ask('flowsSave', { ...(id && { id }), name: name.trim(), prompt: sent, scope }, workspace)
      notify(t(id ? 'flows.updated' : 'flows.saved'))
      onSaved()
      onClose()
    } catch (refusal) {
      const said = errorTextOf(refusal)
      // A known word becomes a readable text, and any other message is shown as it came. With
      // "duplicate" the user reads the general error label, a colon and the text for
      // flows.duplicate; an empty reason drops out along with the colon.
      const reason = said in REFUSALS ? text(REFUSALS[said as keyof typeof REFUSALS]) : said
      fail([t('misc.error'), reason].filter(Boolean).join(': '))
      // Needed only on this path: after a success onClose takes the form away, but here the user
      // must be able to try again.
      setSaving(false)
    }
  }

  return (
    <form className="panel panel-form flow-editor" aria-label={title} onSubmit={save}>
      <header>
        <span className="eyebrow">{t('flows.editor.kicker')}</span>
        <h3>{title}</h3>
        <IconButton aria-label={t('flows.cancel')} title={t('flows.cancel')} onClick={onClose}>
          <X size={15} aria-hidden />
        </IconButton>
      </header>
      <Field label={t('flows.name')}>
        <TextInput
          autoFocus
          dir={name ? 'auto' : undefined}
          maxLength={NAME_LENGTH}
          placeholder={t('flows.namePh')}
          value={name}
          onChange={({ target }) => type({ name: target.value })}
        />
      </Field>
      <Field label={t('flows.prompt')}>
        <textarea
          className="input mono"
          dir={prompt ? 'auto' : undefined}
          rows={5}
          placeholder={t('flows.promptPh')}
          value={prompt}
          onChange={({ target }) => type({ prompt: target.value })}
        />
      </Field>
      <p className="hint">{t('flows.vars.hint')}</p>
      <div className="field">
        <span className="micro-label">{t('flows.preview.title')}</span>
        <pre dir={sent ? 'auto' : undefined}>{sent || t('flows.preview.empty')}</pre>
      </div>
      <div className="field">
        <span className="micro-label">{t('flows.scope')}</span>
        <SegmentedControl
          ariaLabel={t('flows.scope')}
          value={scope}
          options={(['global', 'workspace'] as const).map((value) => ({
            value,
            label: t(SCOPES[value].label),
          }))}
          onChange={(value) => change({ scope: value })}
        />
      </div>
      {error && (
        <p role="alert" className="field-error">
          {error}
        </p>
      )}
      <footer>
        <Button onClick={onClose}>{t('flows.cancel')}</Button>
        <Button type="submit" variant="primary" disabled={isSaving || !name.trim() || !sent}>
          {isSaving && <Spinner />}
          {t('flows.save')}
        </Button>
      </footer>
    </form>
  )
}
