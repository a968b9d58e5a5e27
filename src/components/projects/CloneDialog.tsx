/*
 * Shows a form for cloning a repository and keeps it open until the clone has ended. Submitting
 * makes the destination folder first, then hands its whole path to the store's cloneRepo; success
 * notifies and closes, failure shows a text and frees the form again. The busy flag ties this
 * together: it locks the fields and the dialog, and while it is set, useProgress collects the
 * messages that Progress draws.
 */
import './texts.ts'
import { Check } from 'lucide-react'
import { type SubmitEvent, useEffect, useId, useState } from 'react'
import { useText } from '../../hooks/useT.ts'
import { uiStrings } from '../../i18n/dictionary.ts'
import { useAppStore } from '../../store/appStore.ts'
import { bridgeSubscribe } from '../../store/bridge.ts'
import { BranchIcon } from '../icons/index.tsx'
import { Button } from '../ui/Button.tsx'
import { Field, TextInput } from '../ui/inputs.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { makeFolder } from './makeFolder.ts'
import { Failure, PlaceField, ProjectDialog } from './parts.tsx'

/**
 * Handed to text in place of a key, for errors that the dictionary has no entry for.
 */
const FAILED = {
  en: 'Clone failed — check the URL and network',
  ar: 'فشل الاستنساخ — تحقق من الرابط والشبكة',
}
/**
 * Older lines drop out beyond this: after 25 messages, 5 to 25 are left.
 */
const LINES = 21

/** Clones a repository, tells how far it is, and opens it. */
export function CloneDialog() {
  const text = useText()
  const form = useId()
  const [url, setUrl] = useState('')
  const [place, setPlace] = useState('')
  const [name, setName] = useState('')
  const [branch, setBranch] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const lines = useProgress(busy)
  const { setCloneOpen, cloneRepo, notify } = useAppStore.getState()
  const close = () => setCloneOpen(false)
  // False once both fields are filled, otherwise the key of the first gap: an empty form gives
  // 'cl.needUrl', one with only a URL 'cl.needDest'. Blanks count as empty.
  const missing = (!url.trim() && 'cl.needUrl') || (!place.trim() && 'cl.needDest')

  const clone = async (event: SubmitEvent) => {
    event.preventDefault()
    // Holds for a submit event that doesn't come through the button, which is disabled in the same
    // cases.
    if (missing || busy) return
    setError(null)
    setBusy(true)
    // The folder comes first because makeFolder turns a typed path such as "~" into a whole one. A
    // blank name or branch adds no key to the request, rather than an empty string. A throw from
    // either step becomes a failed result, so the code below is reached and can release busy.
    const result = await makeFolder(place)
      .then((destDir) =>
        cloneRepo({
          url: url.trim(),
          destDir,
          ...(name.trim() && { name: name.trim() }),
          ...(branch.trim() && { branch: branch.trim() }),
        }),
      )
      .catch(() => ({ ok: false, error: '' }) as const)
    // Busy stays set on success, so the form doesn't unlock while the dialog is closing.
    if (result.ok) {
      notify(text('cl.done'))
      return close()
    }
    // The error 'exists' looks up 'cl.err.exists'; a code that the dictionary doesn't know falls
    // back to FAILED.
    const key = `cl.err.${result.error}`
    setError(text(uiStrings.has(key) ? key : FAILED))
    setBusy(false)
  }
  // Called as a plain function during render. As a component defined in here it would be a new
  // type on each render, and its input would be remounted and lose focus with every letter.
  const optional = (label: string, placeholder: string, value: string, onChange: (value: string) => void) => (
    <Field label={text(label)}>
      <TextInput
        dir="ltr"
        className="mono"
        aria-label={text(label)}
        spellCheck={false}
        autoComplete="off"
        disabled={busy}
        {...{ value, placeholder }}
        onChange={(event) => onChange(event.target.value)}
      />
    </Field>
  )
  return (
    <ProjectDialog
      busy={busy}
      onClose={close}
      width={520}
      title={
        <span className="project-title">
          <BranchIcon size={16} />
          {text('cl.title')}
        </span>
      }
      footer={
        <>
          <Button disabled={busy} onClick={close}>
            {text('diff.close')}
          </Button>
          <Button
            type="submit"
            form={form}
            variant="primary"
            disabled={busy || Boolean(missing)}
            title={missing ? text('cl.needFields') : undefined}
          >
            {busy ? <Spinner /> : <Check size={14} aria-hidden />}
            {text(busy ? 'cloning' : 'cl.go')}
          </Button>
        </>
      }
    >
      <form id={form} className="project-form" onSubmit={(event) => void clone(event)}>
        <p className="project-note" role="status">
          {!busy && missing && text(missing)}
        </p>
        <Field label={text('cl.url')}>
          <TextInput
            autoFocus
            dir="ltr"
            className="mono"
            aria-label={text('cl.url')}
            placeholder={text('cl.urlPh')}
            spellCheck={false}
            autoComplete="off"
            disabled={busy}
            value={url}
            onChange={(event) => setUrl(event.target.value)}
          />
        </Field>
        <PlaceField label={text('cl.dest')} value={place} onChange={setPlace} disabled={busy} />
        <div className="project-pair">
          {optional('cl.name', 'my-repo', name, setName)}
          {optional('cl.branch', 'main', branch, setBranch)}
        </div>
        {busy && lines.length > 0 && <Progress lines={lines} />}
        {error && <Failure>{error}</Failure>}
      </form>
    </ProjectDialog>
  )
}

/** What git says while it works, the newest last. */
function useProgress(busy: boolean): readonly string[] {
  const [lines, setLines] = useState<readonly string[]>([])
  useEffect(() => {
    // When busy ends, the lines stay in the state, though the dialog no longer shows them; the
    // next run empties them before it listens.
    if (!busy) return
    setLines([])
    // What the subscription returns becomes the effect's cleanup, so listening ends when busy
    // falls or the dialog goes.
    return bridgeSubscribe('onCloneProgress', ({ message }) =>
      setLines((before) => [...before, message].slice(-LINES)),
    )
  }, [busy])
  return lines
}

/**
 * The newest line stands first in the markup. toReversed gives a copy, so the state's own array
 * keeps its order.
 */
function Progress({ lines }: { lines: readonly string[] }) {
  return (
    <div className="frame clone-progress" dir="ltr">
      <header>
        <BranchIcon size={13} />
        git clone
        <Spinner size={12} />
      </header>
      <pre>
        {lines.toReversed().map((line, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines may repeat, and have no state
          <span key={at}>{line}</span>
        ))}
      </pre>
    </div>
  )
}
