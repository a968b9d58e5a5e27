/*
 * The page on which prompts are listed, searched, edited, deleted and handed to the composer. The
 * list comes over the bridge through useLoad, and after a save, a deletion or an undo it is loaded
 * again instead of being patched here. The state "editing" decides whether the editor is open and
 * for which prompt. Clicks in a row arrive as action names and are looked up in "actions".
 */
import './texts.ts'
import { MessageSquareQuote, Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { SavedPrompt } from '../../../../shared/learned/prompts.ts'
import { useFlash } from '../../../hooks/useFlash.ts'
import { useLoad } from '../../../hooks/useLoad.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { forgetTyped } from '../../../hooks/useTyped.ts'
import { copyText } from '../../../lib/clipboard.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { formatPromptForAI } from '../../../lib/savedPrompt.ts'
import { showToast } from '../../../lib/toasts.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { ItemList } from '../kit/ItemList.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { SearchField } from '../kit/SearchField.tsx'
import { draftOf, EDITOR, promptSaveError } from './library.ts'
import { PromptEditor } from './PromptEditor.tsx'
import { type PromptAction, PromptRow } from './PromptRow.tsx'
import { UNDO, UNREADABLE } from './texts.ts'

const FLASH_MS = 1700
/**
 * How long the toast offers to undo a deletion: 8 seconds.
 */
const UNDO_MS = 8000

/**
 * Stands outside the component, so that ItemList gets the same object on each render.
 */
const ROWS = { idOf: (prompt: SavedPrompt) => prompt.id, height: 76 }

/** Texts that the user has written once, and hands to the agent again and again. */
export function PromptsPanel() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  // Read once per render without subscribing, so this line does not make the page follow the
  // store.
  const { notify, insertIntoComposer } = useAppStore.getState()
  const [search, setSearch] = useState('')
  /** The id of the prompt in the editor, "new" for one to come. */
  const [editing, setEditing] = useState<string | null>(null)
  // An undefined id marks no row, since prompts without an id are dropped on loading.
  const [flashed, flash] = useFlash<{ id: string | undefined; label: string }>(FLASH_MS)
  const list = useLoad(async () => {
    const prompts: unknown = await ask('promptsList')
    // An answer that is no list becomes an error. Taken as an empty list, it would tell the user
    // that the library holds nothing.
    if (!Array.isArray(prompts)) throw new Error(text(UNREADABLE))
    // Entries without an id are left out: opening, marking and deleting a prompt all go by it.
    return prompts.filter((prompt): prompt is SavedPrompt => isRecord(prompt) && Boolean(prompt.id))
  }, [])

  const prompts = list.data ?? []
  const sought = search.trim().toLowerCase()
  // The line break keeps name and text apart: with the name "Code" and the text "review", a search
  // for "codereview" finds nothing. An empty search is part of any string and so keeps the whole
  // list.
  const isFound = (prompt: SavedPrompt) => `${prompt.name}\n${prompt.text}`.toLowerCase().includes(sought)
  // Gives the count in the header and the row numbers, so three matches are numbered 1 to 3
  // wherever they stand in the library. ItemList filters by the same isFound, which keeps both in
  // step.
  const found = prompts.filter(isFound)
  const begin = () => setEditing('new')
  // Undefined for a new prompt, for which draftOf then gives blank fields.
  const edited = prompts.find(({ id }) => id === editing)
  function close() {
    // Takes the same two arguments as useTyped in the editor, so that the matching entry is
    // dropped. Opening another row does not come through here, and what was typed before stays.
    forgetTyped(EDITOR, draftOf(edited))
    setEditing(null)
  }

  // Deletes without asking first and offers an undo instead. Name and text are held by the toast's
  // callback, as the library no longer has them by then.
  async function remove({ id, name, text: body }: SavedPrompt) {
    try {
      const { ok } = await ask('promptsDelete', id)
      // A refusal and a thrown error both stop here, with the list and the editor left as they
      // are.
      if (!ok) return notify(t('prompts.deleteFailed'))
    } catch (error) {
      return notify(`${t('prompts.deleteFailed')}: ${errorTextOf(error)}`)
    }
    // Looks at the current value, not at the one from before the wait: the user may have opened
    // another prompt meanwhile, and that one must stay open.
    setEditing((current) => (current === id ? null : current))
    list.reload()
    showToast({
      title: t('prompts.deleted'),
      actionLabel: text(UNDO),
      onAction: () => void bringBack(name, body),
      duration: UNDO_MS,
    })
  }

  // Saves the deleted prompt again by name and text. Its former id and dates are not sent along.
  async function bringBack(name: string, body: string) {
    try {
      const { ok, error } = await ask('promptsSave', name, body)
      if (!ok) notify(promptSaveError(error, t))
    } catch (error) {
      notify(promptSaveError(errorTextOf(error), t))
    }
    // Done after a failure as well, so that the page shows what the library really holds.
    list.reload()
  }

  // Common end of both ways into the composer, which differ only in the text they insert and in
  // the notice.
  function insert(id: string, body: string, notice: string) {
    insertIntoComposer(body)
    flash({ id, label: 'prompts.flash.used' })
    notify(t(notice))
  }

  // Typed over PromptAction, so that a button without a handler does not compile.
  const actions: Record<PromptAction, (prompt: SavedPrompt) => unknown> = {
    edit: ({ id }) => setEditing(id),
    async copy({ id, text: body }) {
      const isCopied = await copyText(body)
      // The row is marked only if the copy succeeded; the notice comes either way.
      if (isCopied) flash({ id, label: 'prompts.flash.copied' })
      notify(t(isCopied ? 'prompts.copied' : 'prompts.copyFailed'))
    },
    // Unlike a plain insert, this wraps the text: "Look closely" arrives between a line that
    // begins with [SAVED PROMPT and one that begins with [/SAVED.
    useWithAI: ({ id, text: body }) => insert(id, formatPromptForAI(body), 'prompts.useWithAI.done'),
    insert: ({ id, text: body }) => insert(id, body, 'prompts.inserted'),
    delete: remove,
  }

  return (
    <div className="page">
      <PanelHeader
        eyebrow={t('prompts.eyebrow')}
        title={t('prompts.title')}
        description={t('prompts.desc')}
        meta={
          <Stamp>
            {list.data ? digits(found.length) : '…'} {t('prompts.unit')}
          </Stamp>
        }
        actions={
          <>
            <IconButton aria-label={t('prompts.refresh')} title={t('prompts.refresh')} onClick={list.reload}>
              <RefreshCw size={15} aria-hidden />
            </IconButton>
            {editing === null ? (
              <Button variant="primary" onClick={begin}>
                <Plus size={14} aria-hidden />
                {t('prompts.new')}
              </Button>
            ) : (
              <Button variant="ghost" onClick={close}>
                {t('prompts.cancel')}
              </Button>
            )}
          </>
        }
      />
      {editing !== null && (
        <PromptEditor
          key={editing}
          edited={edited}
          prompts={prompts}
          onSaved={(id) => {
            // The id comes from the save, so a new prompt is marked too, once the reload has
            // brought its row.
            flash({ id, label: 'prompts.flash.saved' })
            // Still sees the prompt as it was before the save, and so forgets the draft under
            // which the typing was kept.
            close()
            list.reload()
          }}
          onClose={close}
        />
      )}
      {list.data?.length === 0 && list.error === null ? (
        editing === null && <NoPrompts onBegin={begin} />
      ) : (
        <section className="prompt-list" aria-label={t('prompts.listLabel')}>
          <SearchField label={t('prompts.search')} value={search} onChange={setSearch} />
          <ItemList
            of={list}
            keeps={isFound}
            empty={t('prompts.empty')}
            noMatch={t('prompts.noMatch')}
            rows={ROWS}
          >
            {(prompt, isActive) => (
              <PromptRow
                prompt={prompt}
                place={found.indexOf(prompt) + 1}
                isActive={isActive}
                isEdited={prompt.id === editing}
                flash={flashed?.id === prompt.id ? flashed.label : undefined}
                onAction={(action) => void actions[action](prompt)}
              />
            )}
          </ItemList>
        </section>
      )}
      <footer className="prompt-help hint">
        <h3>{t('prompts.howTitle')}</h3>
        <p>{t('prompts.how')}</p>
        <p>{t('prompts.firstHint')}</p>
      </footer>
    </div>
  )
}

/**
 * Takes the place of search and list once the library has been read without error and holds
 * nothing. It gives way as soon as the editor opens.
 */
function NoPrompts({ onBegin }: { onBegin: () => void }) {
  const t = useT()
  return (
    <EmptyState
      icon={<MessageSquareQuote size={26} strokeWidth={1.4} aria-hidden />}
      title={t('prompts.empty')}
      sub={t('prompts.emptySub')}
    >
      <Button onClick={onBegin}>
        <Plus size={14} aria-hidden />
        {t('prompts.new')}
      </Button>
    </EmptyState>
  )
}
