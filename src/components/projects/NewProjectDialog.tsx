/*
 * Shows a form for a name and a location and makes an empty project folder from them. The name
 * becomes a slug, which is joined to the location, created by makeFolder and then opened as the
 * workspace; only after that does the dialog notify and close. A failure leaves the dialog open
 * with its fields, and the error's text decides which message is shown.
 */
import './texts.ts'
import { FolderPlus } from 'lucide-react'
import { type SubmitEvent, useId, useState } from 'react'
import { useT } from '../../hooks/useT.ts'
import { errorTextOf } from '../../lib/errors.ts'
import { joinWorkspacePath } from '../../lib/paths.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Button } from '../ui/Button.tsx'
import { Field, TextInput } from '../ui/inputs.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { makeFolder } from './makeFolder.ts'
import { Failure, PlaceField, ProjectDialog } from './parts.tsx'
import { projectSlug } from './projectSlug.ts'

/** Makes an empty folder and opens it. */
export function NewProjectDialog() {
  const t = useT()
  const form = useId()
  const [name, setName] = useState('')
  const [location, setLocation] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const { setNewProject, openWorkspace, notify } = useAppStore.getState()
  const close = () => setNewProject(false)
  // Worked out on each render, so the path on show and the path that is made come from the same
  // value. A name such as "!!!" gives an empty slug, which keeps the button disabled.
  const slug = projectSlug(name)
  const canCreate = slug !== '' && location.trim() !== '' && !busy

  const create = async (event: SubmitEvent) => {
    event.preventDefault()
    if (!canCreate) return
    setError(null)
    setBusy(true)
    try {
      // makeFolder puts the former workspace back before it returns, so opening the new one has to
      // come after it. With the home /home/me, "~/projects/" and "My App 2" give
      // /home/me/projects/my-app-2.
      await openWorkspace(await makeFolder(joinWorkspacePath(location.trim(), slug)))
      notify(t('np.created'))
      close()
    } catch (failure) {
      setError(errorTextOf(failure))
      // Only a failure frees the form; after a success the dialog closes while still busy.
      setBusy(false)
    }
  }
  // That the folder exists already can be told only by the error's text, such as "MKDIR_FAILED:
  // EEXIST: file already exists". This case gets a message of its own; the others show the raw
  // text as well.
  const isTaken = error !== null && /EEXIST|EXISTS/i.test(error)
  return (
    <ProjectDialog
      busy={busy}
      onClose={close}
      title={t('np.title')}
      footer={
        <>
          <Button disabled={busy} onClick={close}>
            {t('common.cancel')}
          </Button>
          <Button type="submit" form={form} variant="primary" disabled={!canCreate}>
            {busy ? <Spinner /> : <FolderPlus size={14} aria-hidden />}
            {t('np.create')}
          </Button>
        </>
      }
    >
      <form id={form} className="project-form" onSubmit={(event) => void create(event)}>
        <Field label={t('np.name')}>
          <TextInput
            autoFocus
            dir="auto"
            aria-label={t('np.name')}
            placeholder={t('np.name')}
            autoComplete="off"
            disabled={busy}
            value={name}
            onChange={(event) => setName(event.target.value)}
          />
        </Field>
        <PlaceField label={t('np.location')} value={location} onChange={setLocation} disabled={busy} />
        <code className="project-path" dir="ltr">
          {slug && (location.trim() ? joinWorkspacePath(location.trim(), slug) : `→ ${slug}/`)}
        </code>
        <p className="project-note">{t('np.scratch')}</p>
        {error !== null && (
          <Failure>
            {t(isTaken ? 'np.exists' : 'np.createFailed')}
            {!isTaken && <code dir="ltr">{error}</code>}
          </Failure>
        )}
      </form>
    </ProjectDialog>
  )
}
