import { useEffect, useState } from 'react'
import { isRecord } from '../../../../../shared/base/isRecord.ts'
import type { CommandNotice } from '../../../../../shared/bridge/pushes.ts'
import type { AuditEntry, SecurityStatus } from '../../../../../shared/security.ts'
import { makeTranslator } from '../../../../i18n/translator.ts'
import { coalesced } from '../../../../lib/coalesced.ts'
import { maskSecretsForDisplay } from '../../../../lib/maskSecrets.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { bridgeCall, bridgeSubscribe } from '../../../../store/bridge.ts'

const EVERY_MS = 6000
const EVENTS = 30
const COMMAND_LENGTH = 64

export interface Security {
  /** Null until the main half has answered. */
  status: SecurityStatus | null
  /** The newest first; null as long as the trail could not be read. */
  events: readonly AuditEntry[] | null
  refresh(): void
}

/** How well this machine is guarded, kept up to date while the page is open. */
export function useSecurity(): Security {
  const [known, setKnown] = useState<Pick<Security, 'status' | 'events'>>({ status: null, events: null })
  // A run can leave fifty events in a second, and the whole trail is read for each answer.
  const [refresh] = useState(() =>
    coalesced(async () => {
      const [status, events] = await Promise.all([
        bridgeCall('secStatus'),
        bridgeCall('secAuditRecent', EVENTS),
      ])
      setKnown((last) => ({
        status: isRecord(status?.safeStorage) ? status : last.status,
        events: Array.isArray(events) ? events : last.events,
      }))
    }),
  )
  useEffect(() => {
    void refresh()
    const timer = setInterval(refresh, EVERY_MS)
    const ends = [
      bridgeSubscribe('onSecurityEvent', () => void refresh()),
      bridgeSubscribe('onTermBlocked', tellBlocked),
    ]
    return () => {
      clearInterval(timer)
      for (const end of ends) end()
    }
  }, [refresh])
  return { ...known, refresh: () => void refresh() }
}

function tellBlocked({ cmd, reasons }: CommandNotice): void {
  const { notify, settings } = useAppStore.getState()
  const t = makeTranslator(settings.language)
  const command = maskSecretsForDisplay(String(cmd ?? '').slice(0, COMMAND_LENGTH))
  notify(`${t('security.blockedToast')}: ${command} — ${reasons?.join(', ') || t('security.blockedReason')}`)
}
