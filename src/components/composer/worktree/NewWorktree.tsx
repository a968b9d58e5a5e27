/*
 * Holds the small form that names a new worktree, has it made over the bridge and pins the
 * conversation to it. The component keeps the typed text and the busy state, while createAndPin
 * checks the name, does the work and reports failures itself. Its boolean decides whether the menu
 * closes or the form stays open with the text in it.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import { WORKTREE_NAME_RE } from '../../../../shared/workspace/git.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { useKeyLayer } from '../../../lib/keyLayers.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { tell } from '../../../store/tell.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { TextInput } from '../../ui/inputs.tsx'

interface NewWorktreeProps {
  /** Closes the menu, once the conversation works there. */
  close(): void
  /**
   * Leaves the naming and keeps the menu open.
   */
  cancel(): void
}

/** Asks for a name and makes the branch with its folder. One that fails leaves the name to be mended. */
export function NewWorktree({ close, cancel }: NewWorktreeProps) {
  const t = useT()
  const text = useText()
  const [typed, setTyped] = useState('')
  const [isBusy, setBusy] = useState(false)
  useKeyLayer(true, ({ key }) => {
    if (key !== 'Escape') return undefined
    cancel()
    return 'take'
  })
  const create = async () => {
    // A second submit during the first would ask for the same worktree again.
    if (isBusy) return
    setBusy(true)
    // The name is cleaned only on its way out: "Fix-API " is sent as "fix-api", while the field
    // keeps what was typed.
    const done = await createAndPin(typed.trim().toLowerCase())
    setBusy(false)
    if (done) close()
  }
  const hint = text({ en: 'worktree name, e.g. fix-api', ar: 'اسم الشجرة، مثال: fix-api' })
  return (
    <form
      className="new-worktree"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        void create()
      }}
    >
      <TextInput
        ref={takeFocus}
        dir="ltr"
        spellCheck={false}
        value={typed}
        placeholder={hint}
        aria-label={hint}
        onChange={(event) => setTyped(event.target.value)}
      />
      <Button type="submit" disabled={isBusy}>
        {isBusy ? '…' : t('wt.create')}
      </Button>
      <IconButton aria-label={t('common.cancel')} title={t('common.cancel')} onClick={cancel}>
        <X size={13} aria-hidden />
      </IconButton>
    </form>
  )
}

/**
 * One function for all renders, so React focuses the field on mount and not again after each
 * letter.
 */
const takeFocus = (field: HTMLInputElement | null): void => field?.focus()

/**
 * The session is read before the bridge is asked, so that it can be compared with the one open
 * afterwards. True means the worktree was made, even when another conversation is open by then and
 * nothing was pinned.
 */
async function createAndPin(name: string): Promise<boolean> {
  const { now, workspace, session, setSessionWorktree, notify } = useAppStore.getState()
  if (!WORKTREE_NAME_RE.test(name)) {
    tell(
      now,
      'Name: 1-40 chars of a-z 0-9 - _ starting with a-z0-9',
      'الاسم: 1-40 حرفًا من a-z 0-9 - _ ويبدأ بحرف أو رقم',
    )
    return false
  }
  try {
    await ask('worktreeCreate', workspace, name)
    // Another conversation may be open by now: this branch was not made for that one.
    if (now().session?.id === session?.id) await setSessionWorktree(name)
    return true
  } catch (error) {
    // An error without a readable text is still shown, in its string form.
    notify(errorTextOf(error) || String(error))
    return false
  }
}
