/*
 * Sets the log level and offers three actions on the log: open its folder, export it, clear it.
 * Export and clear both go through `run`, which marks the action as busy, waits for a sentence,
 * and shows it as the notice. They share one busy state, so neither can start while the other is
 * at work. Opening the folder stays outside that and speaks up only when it fails.
 */
import { Download, FolderOpen, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { fields as f } from '../../../../shared/settings/fields.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { copyText } from '../../../lib/clipboard.ts'
import { download } from '../../../lib/download.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { bridgeCall } from '../../../store/bridge.ts'
import { Stamp } from '../../ui/marks.tsx'
import { SettingNote } from '../../ui/settings.tsx'
import { ActionRow, ChoiceRow, SettingCard } from '../kit/rows.tsx'
import { SettingsSection } from '../kit/SettingsSection.tsx'

const FILE_NAME = 'varova-main-log.txt'

const NOTICES = {
  notOpened: { en: 'Could not open the log folder', ar: 'تعذّر فتح مجلد السجلات' },
  notExported: { en: 'Could not export the log', ar: 'تعذّر تصدير السجل' },
  empty: { en: 'The log is empty — nothing to export yet.', ar: 'السجل فارغ — لا شيء لتصديره بعد.' },
  copied: { en: 'Log copied to the clipboard', ar: 'نُسخ السجل إلى الحافظة' },
  cleared: { en: 'Log cleared', ar: 'مُسح السجل' },
  notCleared: { en: 'Could not clear the log', ar: 'تعذّر مسح السجل' },
}

/**
 * Takes the count as text, because the caller has already put it into the user's numerals.
 */
const exported = (redactions: string) => ({
  en: `Log exported (secret-sanitized — ${redactions} redactions this session)`,
  ar: `صُدّر السجل (منقّحاً من الأسرار — التنقيحات في هذه الجلسة: ${redactions})`,
})

/** What the program writes about itself, without the secrets in it. */
export function LogsSettings() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  // Names the running action and not just that there is one: both rows are disabled while it is
  // set, but only the matching row shows itself as busy.
  const [busy, setBusy] = useState<'export' | 'clear' | null>(null)
  const { notify } = useAppStore.getState()

  async function openFolder(): Promise<void> {
    const answer = await bridgeCall('logsOpenFolder')
    if (!answer?.ok) notify(answer?.error || text(NOTICES.notOpened))
  }
  // Returns the notice instead of showing it. No answer at all means the export failed; an answer
  // without content means that there is nothing to export yet.
  async function exportLog(): Promise<string> {
    const answer = await bridgeCall('logsExport')
    if (!answer) return text(NOTICES.notExported)
    if (!answer.content) return text(NOTICES.empty)
    // If the download throws, the same content goes to the clipboard, and the notice says which of
    // the two happened. Only when copying fails as well is the export reported as failed.
    try {
      download(FILE_NAME, answer.content, 'text/plain')
      return text(exported(digits(answer.sessionRedactions ?? 0)))
    } catch {
      return text((await copyText(answer.content)) ? NOTICES.copied : NOTICES.notExported)
    }
  }
  async function clearLog(): Promise<string> {
    const answer = await bridgeCall('logsClear')
    // The error text from the answer comes before the general sentence, which also covers a
    // missing answer.
    return answer?.ok ? text(NOTICES.cleared) : answer?.error || text(NOTICES.notCleared)
  }
  // `work` has to put its failures into the text it returns, since both the notice and the release
  // of the buttons wait for it to resolve.
  async function run(action: 'export' | 'clear', work: () => Promise<string>): Promise<void> {
    setBusy(action)
    notify(await work())
    setBusy(null)
  }

  return (
    <SettingsSection id="logs">
      <SettingCard title="settings.logs.level">
        <ChoiceRow of={f.logLevel} k="settings.logs.level" />
      </SettingCard>
      <SettingCard title="settings.logs.actions">
        <ActionRow
          k="settings.logs.openFolder"
          action="settings.logs.openFolder.go"
          icon={<FolderOpen size={14} aria-hidden />}
          onClick={() => void openFolder()}
        />
        <ActionRow
          k="settings.logs.export"
          action="settings.logs.export.go"
          icon={<Download size={14} aria-hidden />}
          busy={busy === 'export'}
          disabled={busy !== null}
          onClick={() => void run('export', exportLog)}
        />
        <ActionRow
          k="settings.logs.clear"
          action="settings.logs.clear.go"
          icon={<Trash2 size={14} aria-hidden />}
          tone="danger"
          busy={busy === 'clear'}
          disabled={busy !== null}
          onClick={() => void run('clear', clearLog)}
        />
      </SettingCard>
      <SettingNote>
        {t('settings.logs.note')} <Stamp>{t('settings.logs.file')}</Stamp>
      </SettingNote>
    </SettingsSection>
  )
}
