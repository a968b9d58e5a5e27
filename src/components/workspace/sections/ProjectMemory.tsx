/*
 * Shows the first lines of the project's memory file and lets the user edit the whole of it.
 * `useMemoryFile` keeps the page's copy and reads it anew when the folder changes or a run begins
 * or ends. Editing works on a separate draft, which such a read leaves alone. Saving reads the
 * file once more, to notice changes made since the draft was begun, before it writes.
 */
import { PencilLine } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useActions } from '../../../hooks/useActions.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { confirmed } from '../../../lib/confirm.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { Panel, type SectionHead } from './Panel.tsx'

const LINES = 8

/** What the agent remembers of the project, as the file that it is. */
export function ProjectMemory(head: SectionHead) {
  const t = useT()
  const text = useText()
  const folder = useAppStore((s) => s.workspace)
  const [content, setContent] = useMemoryFile(folder)
  // Null while nothing is being edited. `begun` is the file as it was when the editing began and
  // stays the same while `text` follows the typing.
  const [draft, setDraft] = useState<{ begun: string; text: string } | null>(null)
  const { busy, run } = useActions()

  const edit = async () => {
    // Read anew, so that the draft starts from the file as it is and not from an older copy. If
    // that fails, the copy at hand has to do.
    const now = await readMemory(folder).catch(() => content ?? '')
    setContent(now)
    setDraft({ begun: now, text: now })
  }
  const save = async (begun: string, written: string) => {
    // The agent may have added something since the editing began.
    const now = await readMemory(folder)
    const question = text({
      en: '“MEMORY.md” changed on disk. Overwrite it?',
      ar: 'تغيّر «MEMORY.md» على القرص. هل تستبدله؟',
    })
    // Asks only if the file is neither what the editing began with nor already what is to be
    // written. A user who declines keeps the draft, and nothing is written.
    if (now !== begun && now !== written && !confirmed(question)) return
    const answer = await ask('memoryWrite', folder, written)
    // Thrown before the draft is dropped, so a failed write loses no typed text.
    if (!answer.ok) throw new Error(answer.error)
    setContent(written)
    setDraft(null)
    useAppStore.getState().notify(t('misc.saved'))
  }
  const trySave = () => {
    // The keyboard shortcut also leads here, and a disabled button does not hold that back.
    if (busy || draft === null) return
    // Rejects again with a fuller message, since `run` makes its toast from what it catches.
    // Success is told by `save` itself, because a declined overwrite also ends without an error.
    const failed = (error: unknown) => Promise.reject(`${t('wscc.memoryFailed')}: ${errorTextOf(error)}`)
    void run('save', () => save(draft.begun, draft.text).catch(failed))
  }

  const controls =
    draft === null ? (
      <IconButton
        aria-label={text({ en: 'Edit', ar: 'تعديل' })}
        title={text({ en: 'Edit', ar: 'تعديل' })}
        disabled={!content}
        onClick={() => void edit()}
      >
        <PencilLine size={13} aria-hidden />
      </IconButton>
    ) : (
      <>
        <Button variant="primary" disabled={busy !== null} onClick={trySave}>
          {busy && <Spinner size={12} />}
          {t('misc.save')}
        </Button>
        <Button variant="ghost" onClick={() => setDraft(null)}>
          {t('ws.cancel')}
        </Button>
      </>
    )
  return (
    <Panel {...head} controls={controls}>
      {draft === null ? (
        <Beginning of={content} />
      ) : (
        <textarea
          ref={takeFocus}
          className="input ws-memory"
          dir="auto"
          spellCheck={false}
          aria-label="MEMORY.md"
          value={draft.text}
          onChange={({ target }) => setDraft({ ...draft, text: target.value })}
          onKeyDown={(event) => {
            if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) trySave()
          }}
        />
      )}
    </Panel>
  )
}

/**
 * Kept outside the component so that it stays the same function. React calls a new ref function
 * after each render, which would fetch the focus back with every key typed.
 */
const takeFocus = (field: HTMLTextAreaElement | null): void => field?.focus()

function Beginning({ of: content }: { of: string | null }) {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  if (content === null) {
    return (
      <div className="tree-waiting" role="status" aria-label={t('misc.loading')}>
        <i />
        <i />
        <i />
      </div>
    )
  }
  // A file with nothing but white space counts as empty.
  if (!content.trim()) return <p className="hint">{t('wscc.memoryEmpty')}</p>
  const lines = content.split('\n')
  // With 11 lines, 8 are shown and “+3” stands below. With 8 or fewer, this is 0 or less and the
  // note is left out.
  const more = lines.length - LINES
  return (
    <>
      <pre className="ws-memory" dir="auto">
        {lines.slice(0, LINES).join('\n')}
      </pre>
      {more > 0 && (
        <p className="hint">
          +{digits(more)} {text({ en: 'more lines', ar: 'سطراً' })}
        </p>
      )}
    </>
  )
}

/** Null until it has been read. A file that can't be read looks like none. */
function useMemoryFile(folder: string) {
  const [content, setContent] = useState<string | null>(null)
  // What the agent has learned shows when it is done.
  const running = useAppStore((s) => s.running)
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    // Each effect has its own flag. An answer that comes after the folder or the run state has
    // changed is dropped, so a slow read can't replace a newer one.
    let isLeft = false
    void readMemory(folder)
      .catch(() => '')
      .then((text) => !isLeft && setContent(text))
    return () => {
      isLeft = true
    }
  }, [folder, running])
  return [content, setContent] as const
}

/**
 * Turns an answer that is not `ok` into an exception, so that each caller chooses: loading and
 * editing fall back to a text, saving stops.
 */
async function readMemory(folder: string): Promise<string> {
  const answer = await ask('memoryRead', folder)
  if (!answer.ok) throw new Error(answer.error)
  return answer.content
}
