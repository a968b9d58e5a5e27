/*
 * Edits one server as a draft and saves it on submit. The fields write into a single form object,
 * serverFault checks it, configFromForm turns it into a configuration, and saveMcpServer stores
 * that. A fault or a refusal shows above the save button and leaves what was typed in place. The
 * transport decides which fields are drawn: command, arguments and folder for stdio, address and
 * headers otherwise.
 */
import { Save, X } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useT, useText } from '../../../hooks/useT.ts'
import type { Text } from '../../../i18n/dictionary.ts'
import { isolated } from '../../../i18n/translator.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { configFromForm, MCP_TRANSPORTS, type McpServerForm, serverFault } from '../../../lib/mcp/form.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { saveMcpServer } from '../../../store/settings/mcpServers.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { Field, SelectInput, TextArea, TextInput } from '../../ui/inputs.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { Switch } from '../../ui/Switch.tsx'
import { DocsLink } from './add/DocsLink.tsx'
import { EnvRows } from './add/EnvRows.tsx'
import { FIELDS } from './add/texts.ts'

/** Stands for the open folder. In an Arabic sentence its signs would fall apart. */
const WORKSPACE = /\$\{workspace\}/

interface ServerFormProps {
  /**
   * Read once, when the form is mounted. To start over with another server, the owner has to mount
   * a new form, for instance through a key.
   */
  initial: McpServerForm
  /**
   * Called after the save has gone through; the owner is expected to take the form away then.
   */
  onSaved: () => void
  onCancel: () => void
}

/** A server that is added or changed. Nothing is kept before the main half has agreed. */
export function ServerForm({ initial, onSaved, onCancel }: ServerFormProps) {
  const t = useT()
  const text = useText()
  const [form, setForm] = useState(initial)
  const [error, setError] = useState('')
  const [isSaving, setSaving] = useState(false)
  // Merges into the latest state, not the one of this render, so two changes in quick succession
  // do not undo each other.
  const change = (some: Partial<McpServerForm>) => setForm((last) => ({ ...last, ...some }))
  // A server without an id is new and reads as being added, even once a name has been typed. An
  // edited server whose name is cleared falls back to the same title.
  const title = (form.id && form.name) || t('mcp.add')

  async function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // A second submit during a save is dropped, so the server is not stored twice.
    if (isSaving) return
    // Checked before the form turns busy, so a fault leaves it ready for another try. The text is
    // put in the user's language here and stays as it is until the next submit.
    const fault = serverFault(form)
    if (fault) return setError(text(fault))
    setSaving(true)
    setError('')
    try {
      // Stands inside the try, so a form that cannot be turned into a configuration is reported
      // like a refused save.
      const server = configFromForm(form)
      // Read from the store at the moment of saving, since the copy the form started from may be
      // out of date. For a stored server its own switch wins, and a missing flag counts as off; a
      // new server keeps what configFromForm gave it.
      const stored = useAppStore.getState().settings.mcpServers.find(({ id }) => id === server.id)
      // It may have been switched off while it was edited.
      await saveMcpServer(stored ? { ...server, enabled: stored.enabled === true } : server)
      // The form stays busy after a success, which bars another submit until it is gone. A refusal
      // is what makes it usable again.
      onSaved()
    } catch (refusal) {
      setError(errorTextOf(refusal) || t('mcp.err.save'))
      setSaving(false)
    }
  }

  /** A field for what is code in any language. */
  const codeField = (member: 'command' | 'args' | 'cwd' | 'url', label: Text) => (
    <Field label={text(label).replace(WORKSPACE, isolated)}>
      <TextInput
        dir="ltr"
        className="mono"
        spellCheck={false}
        value={form[member]}
        onChange={({ target }) => change({ [member]: target.value })}
      />
    </Field>
  )

  // Switching the transport swaps the fields but not the draft: a command typed for stdio is still
  // there after a look at the other transports. The checks and the conversion therefore get the
  // whole draft, hidden values included.
  return (
    <form className="mcp-form" aria-label={title} onSubmit={save}>
      <header>
        <h3>
          <bdi>{title}</bdi>
        </h3>
        <DocsLink url={form.docsUrl} />
        <IconButton aria-label={t('ws.cancel')} title={t('ws.cancel')} onClick={onCancel}>
          <X size={15} aria-hidden />
        </IconButton>
      </header>
      {form.fromPreset && form.envRows.length > 0 && <p className="mcp-todo">{t('mcp.envHint')}</p>}
      <div className="mcp-form-pair">
        <Field label={text(FIELDS.name)}>
          <TextInput
            autoFocus
            dir={form.name ? 'auto' : undefined}
            value={form.name}
            onChange={({ target }) => change({ name: target.value })}
          />
        </Field>
        <Field label={t('mcp.transport')}>
          <SelectInput
            value={form.transport}
            onChange={({ target }) => change({ transport: target.value as McpServerForm['transport'] })}
          >
            {MCP_TRANSPORTS.map((transport) => (
              <option key={transport} value={transport}>
                {t(`mcp.transport.${transport}`)}
              </option>
            ))}
          </SelectInput>
        </Field>
      </div>
      {form.transport === 'stdio' ? (
        <>
          {codeField('command', FIELDS.command)}
          {codeField('args', FIELDS.args)}
          {codeField('cwd', 'mcp.cwdPlaceholder')}
        </>
      ) : (
        <>
          {codeField('url', 'mcp.url')}
          <Field label={t('mcp.headers')}>
            <TextArea
              dir="ltr"
              className="mono"
              rows={2}
              spellCheck={false}
              value={form.headers}
              onChange={({ target }) => change({ headers: target.value })}
            />
          </Field>
        </>
      )}
      <EnvRows rows={form.envRows} onChange={(envRows) => change({ envRows })} />
      <div className="mcp-form-pair">
        <Field label={t('mcp.timeout')}>
          <TextInput
            dir="ltr"
            inputMode="numeric"
            value={form.timeout}
            onChange={({ target }) => change({ timeout: target.value })}
          />
        </Field>
        <Field label={t('mcp.autoReconnect')}>
          <Switch checked={form.autoReconnect} onChange={(autoReconnect) => change({ autoReconnect })} />
        </Field>
      </div>
      {error && (
        <p role="alert" className="field-error">
          {error}
        </p>
      )}
      <footer>
        <Button type="submit" variant="primary" disabled={isSaving}>
          {isSaving ? <Spinner /> : <Save size={13} aria-hidden />}
          {t('misc.save')}
        </Button>
      </footer>
    </form>
  )
}
