import './texts.ts'
import { useT, useText } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Modal } from '../ui/Modal.tsx'
import { SectionList } from './SectionList.tsx'
import { SectionStrip } from './SectionStrip.tsx'
import { resolveSettingsSection } from './sections.tsx'

/** Where every setting is. Any screen opens it at a section, through the store. */
export function SettingsModal() {
  const t = useT()
  const text = useText()
  const open = useAppStore((s) => s.settingsOpen)
  const section = resolveSettingsSection(useAppStore((s) => s.settingsSection))

  return (
    <Modal
      open={open}
      onClose={close}
      width={1120}
      ariaLabel={t('settings.title')}
      title={
        <>
          {/* Without the blank, Arabic letters would join across the two. */}
          {t('settings.title')} <span className="settings-about">{text(section.description)}</span>
        </>
      }
    >
      <div className="settings">
        <SectionList active={section} onSelect={select} />
        <SectionStrip active={section} onSelect={select} />
        <div className="settings-content" aria-live="polite">
          {/* Each page begins at its top. */}
          <div className="settings-scroll" key={section.id}>
            <section.page />
          </div>
        </div>
      </div>
    </Modal>
  )
}

const select = (section: string) => useAppStore.getState().setSettings(true, section)

function close(): void {
  // A text counts when its field is left, and this is leaving it.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  useAppStore.getState().setSettings(false)
}
