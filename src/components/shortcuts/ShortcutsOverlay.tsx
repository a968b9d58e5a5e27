/*
 * Shows the sheet of keys in a dialog, one numbered section for each group, opened and closed by a
 * flag in the store.
 */
import { useNumerals, useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Modal } from '../ui/Modal.tsx'
import { Kbd, SectionTitle } from '../ui/marks.tsx'
import { KeyRows } from './KeyRows.tsx'
import { shortcutSheet } from './sheet.ts'

/** All keys at a glance, also over the settings. */
export function ShortcutsOverlay() {
  const t = useT()
  const digits = useNumerals()
  // The sheet is built anew on each render, and a change of this flag causes one, so opening shows
  // the commands offered at that moment. Section numbers put a 0 before the position: the first
  // group is 01.
  const open = useAppStore((s) => s.shortcutsOpen)
  return (
    <Modal
      open={open}
      onClose={() => useAppStore.getState().setShortcuts(false)}
      title={t('shortcuts.title')}
      width={760}
      z={55}
      footer={
        <div className="key-foot">
          <span>{t('sc.footerHint')}</span>
          <span>
            <Kbd>esc</Kbd> {t('shortcuts.close')}
          </span>
        </div>
      }
    >
      <div className="key-sheet">
        {shortcutSheet().map(({ title, rows }, at) => (
          <section key={title}>
            <SectionTitle no={digits(`0${at + 1}`)} title={t(title)} />
            <KeyRows rows={rows} />
          </section>
        ))}
      </div>
    </Modal>
  )
}
