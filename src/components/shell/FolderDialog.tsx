/*
 * Turns a question from outside React into a dialog and its answer into a resolved promise.
 * askFolder stores the question as state, which draws FolderQuestion; submitting, picking a recent
 * folder or cancelling calls the question's answer function, which removes the dialog and resolves
 * the promise. FolderDialog has to be mounted before anyone can call askFolder.
 */
import { FolderOpen } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useT } from '../../hooks/useT.ts'
import { leafName } from '../../lib/paths.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Button } from '../ui/Button.tsx'
import { FolderField } from '../ui/FolderField.tsx'
import { Modal } from '../ui/Modal.tsx'

interface Question {
  path: string
  /** The last answer named no folder. */
  isMissing: boolean
  /**
   * Null means that the user cancelled.
   */
  answer: (path: string | null) => void
}

/** Asks for a folder where the desktop has no dialog of its own. The program finds it on the window as `askFolder`. */
export function FolderDialog() {
  const [question, setQuestion] = useState<Question | null>(null)
  useEffect(() => {
    const askFolder = (path: string, isMissing: boolean) =>
      new Promise<string | null>((resolve) => {
        // Made for each question, so that it resolves the promise that belongs to it.
        const answer = (chosen: string | null) => {
          setQuestion(null)
          resolve(chosen)
        }
        setQuestion({ path, isMissing, answer })
      })
    Object.assign(window, { askFolder })
  }, [])
  return question && <FolderQuestion question={question} />
}

function FolderQuestion({ question }: { question: Question }) {
  const t = useT()
  const recent = useAppStore((s) => s.settings.recentPaths)
  // Takes the question's path as the starting text only; from then on the field has its own value.
  const [path, setPath] = useState(question.path)
  // The error belongs to the path that was refused. If '/a' was missing, typing '/ab' hides the
  // message, and going back to '/a' shows it again.
  const isMissing = question.isMissing && path === question.path
  const cancel = () => question.answer(null)
  return (
    <Modal open onClose={cancel} title={t('home.openProject')} width={520} z={90}>
      <form
        className="folder-question"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          // A path of blanks alone gets no answer. Any other is passed on as typed, without
          // trimming.
          if (path.trim()) question.answer(path)
        }}
      >
        <FolderField
          label={t('folder.path')}
          autoFocus
          value={path}
          error={isMissing && t('folder.missing')}
          onFocus={(event) => event.target.select()}
          onChange={setPath}
        />
        {recent.length > 0 && (
          <div className="field">
            <span className="micro-label">{t('home.recentProjects')}</span>
            <ul>
              {recent.slice(0, 6).map((folder) => (
                <li key={folder}>
                  <button type="button" className="menu-item" onClick={() => question.answer(folder)}>
                    <FolderOpen size={15} aria-hidden />
                    <b>
                      <bdi>{leafName(folder)}</bdi>
                    </b>
                    <span dir="ltr">{folder}</span>
                  </button>
                </li>
              ))}
            </ul>
          </div>
        )}
        <div className="folder-answers">
          <Button onClick={cancel}>{t('common.cancel')}</Button>
          <Button type="submit" variant="primary" disabled={!path.trim()}>
            {t('folder.open')}
          </Button>
        </div>
      </form>
    </Modal>
  )
}
