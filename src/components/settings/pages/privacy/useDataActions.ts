/*
 * Runs the deletions and the export one at a time and tells the user how each ended. An action
 * first asks for consent where it deletes, then passes its work to `run`, which sets `busy`, shows
 * the returned words, and finally releases `busy` and refreshes.
 */
import { useState } from 'react'
import { useT } from '../../../../hooks/useT.ts'
import { isolated } from '../../../../i18n/translator.ts'
import { confirmed } from '../../../../lib/confirm.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { bridgeCall } from '../../../../store/bridge.ts'

/** What the page can delete and take along. Each says what came of it; `refresh` shows it. */
export function useDataActions(refresh: () => void) {
  const t = useT()
  const [busy, setBusy] = useState<string | null>(null)
  // The getter, not a snapshot: each `store()` reads the state of that moment.
  const store = useAppStore.getState

  /** `work` gives the words for what came of it; none when nobody has answered. */
  async function run(key: string, work: () => Promise<string | undefined>): Promise<void> {
    // A second action during the first is dropped without a word.
    if (busy) return
    setBusy(key)
    try {
      store().notify((await work()) || t('security.unavailable'))
    } finally {
      // In `finally`, so that work that throws does not leave the buttons disabled.
      setBusy(null)
      refresh()
    }
  }

  return {
    busy,
    clearSessions() {
      if (!confirmed(t('settings.privacy.clearSessions.confirm'))) return
      void run('sessions', async () => {
        const answer = await store().clearSessions()
        if (!answer?.ok) return answer?.error
        return t('settings.privacy.clearSessions.done', null, { n: answer.removed ?? 0 })
      })
    },
    clearMemory() {
      const { workspace, notify, loadDna } = store()
      // Memory belongs to a workspace, so this is checked before the question is asked.
      if (!workspace) return notify(t('settings.privacy.needWorkspace'))
      if (!confirmed(t('settings.privacy.clearMemory.confirm'))) return
      void run('memory', async () => {
        const answer = await bridgeCall('secClearMemory', workspace)
        if (!answer?.ok) return answer?.error
        // Loads again what the store still holds from before the deletion; the message does not
        // wait for it.
        void loadDna()
        return t('settings.privacy.clearMemory.done')
      })
    },
    clearApprovals() {
      if (!confirmed(t('settings.privacy.clearMcp.confirm'))) return
      void run('approvals', async () => {
        const answer = await bridgeCall('secClearMcpApprovals')
        // A note in the answer takes precedence, even over a failure.
        return answer?.note || (answer?.ok ? t('settings.privacy.clearMcp.done') : undefined)
      })
    },
    clearAudit() {
      if (!confirmed(t('security.audit.clearConfirm'))) return
      void run('audit', async () => {
        const answer = await bridgeCall('secAuditClear')
        return answer ? t('security.audit.cleared', null, { n: answer.cleared ?? 0 }) : undefined
      })
    },
    /** `done` stands in front of the path. */
    exportData(done: string) {
      void run('export', async () => {
        const answer = await bridgeCall('secExportData')
        return answer?.ok ? `${t(done)} ${isolated(answer.path)}` : answer?.error
      })
    },
  }
}

export type DataActions = ReturnType<typeof useDataActions>
