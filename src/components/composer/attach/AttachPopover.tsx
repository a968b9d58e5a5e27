/*
 * Shows the menu of things to add to a message: images, documents, saved texts, and a rewind where
 * that command exists. Rows are built as data first and drawn afterwards, so that the count in the
 * header and the list agree. The saved texts replace the menu inside the same popover, while the
 * other rows close it before they act.
 */
import { FileText, History, Image, MessageSquareQuote, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { isOffered, isThere, runCommand } from '../../../commands/run.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { chooseFiles } from '../../../lib/chooseFile.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { useDraft } from '../../../store/conversation/draft.ts'
import { moveByArrow } from '../../ui/arrowKeys.ts'
import { IconButton } from '../../ui/Button.tsx'
import { MenuItem } from '../../ui/Menu.tsx'
import { focusField } from '../field.ts'
import { attachFiles, DOCUMENT_TYPES, IMAGE_TYPES, IMAGES_MAX } from './attachFiles.ts'
import { Presets } from './Presets.tsx'

interface Row {
  label: string
  icon: ReactNode
  /** Without one, the row is off. */
  act: (() => void) | undefined
}

export function AttachPopover({ close }: { close(): void }) {
  const t = useT()
  const digits = useNumerals()
  // A full draft turns the image row off but leaves it in place; documents are not counted, since
  // they go in as text.
  const isFull = useDraft((s) => s.images.length >= IMAGES_MAX)
  // Two questions to the same command: this one decides whether the row exists, the next whether
  // it can be used.
  const hasRewind = useAppStore((s) => isThere('rewindPicker', s))
  const canRewind = useAppStore((s) => isOffered('rewindPicker', s))
  const [choosesPreset, choosePreset] = useState(false)
  // Stands after all hooks, because their number must not change when the view switches to the
  // presets.
  if (choosesPreset) return <Presets close={close} />

  // The menu closes before the file dialog opens. The field gets the focus last, once the files
  // are in the draft.
  const attach = async (types: readonly string[]) => {
    close()
    // Joined by commas, as the accept attribute of a file input writes its types.
    await attachFiles(await chooseFiles(types.join()))
    focusField()
  }
  const rewind = () => {
    close()
    // The state is read at the click, so the command sees the current one and not that of the last
    // render.
    void runCommand('rewindPicker', useAppStore.getState())
  }
  const rows: (Row | false)[] = [
    {
      label: 'chat.attachImage',
      icon: <Image size={14} aria-hidden />,
      act: isFull ? undefined : () => void attach(IMAGE_TYPES),
    },
    {
      label: 'chat.attach.document',
      icon: <FileText size={14} aria-hidden />,
      act: () => void attach(DOCUMENT_TYPES),
    },
    {
      label: 'presets.title',
      icon: <MessageSquareQuote size={14} aria-hidden />,
      // Does not close the popover: the presets appear in it and receive the same close.
      act: () => choosePreset(true),
    },
    hasRewind && {
      label: 'chat.rewind',
      icon: <History size={14} aria-hidden />,
      act: canRewind ? rewind : undefined,
    },
  ]
  // Drops the false that stands in for a missing rewind row, which leaves three rows or four.
  const shown = rows.filter((row) => row !== false)
  return (
    <>
      <header className="pop-head">
        <b>{t('chat.attach.menu')}</b>
        <span>{digits(shown.length)}</span>
        <IconButton aria-label={t('presets.close')} title={t('presets.close')} onClick={close}>
          <X size={13} aria-hidden />
        </IconButton>
      </header>
      <div
        role="menu"
        tabIndex={-1}
        aria-label={t('chat.attach.menu')}
        onKeyDown={(event) => moveByArrow(event)}
      >
        {shown.map(({ label, icon, act }) => (
          <MenuItem key={label} icon={icon} onClick={act}>
            {t(label)}
          </MenuItem>
        ))}
      </div>
    </>
  )
}
