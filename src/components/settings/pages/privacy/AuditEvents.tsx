import type { AuditEntry, AuditKind } from '../../../../../shared/security.ts'
import { useNumerals, useT } from '../../../../hooks/useT.ts'
import { formatAuditDetail, formatAuditTime } from '../../../../lib/audit.ts'
import { Stamp } from '../../../ui/marks.tsx'
import { SettingNote } from '../../../ui/settings.tsx'

const SECURITY_EVENT_TONES: Readonly<Record<AuditKind, 'ok' | 'warn' | 'bad' | 'acc'>> = {
  term_blocked: 'bad',
  fs_block: 'bad',
  secret_redacted: 'warn',
  term_allow: 'ok',
  permission: 'acc',
}

/** What the guards have done, the newest first. Null stands for a trail that could not be read. */
export function AuditEvents({ events }: { events: readonly AuditEntry[] | null }) {
  const t = useT()
  const digits = useNumerals()
  if (!events?.length)
    return <SettingNote>{t(events ? 'security.audit.empty' : 'security.unavailable')}</SettingNote>
  return (
    <ul className="set-records">
      {events.map(({ ts, kind, detail }, at) => {
        const text = formatAuditDetail(detail)
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: two events can be alike to the millisecond
          <li key={`${ts} ${events.length - at}`}>
            <time dir="ltr" dateTime={ts}>
              {digits(formatAuditTime(ts))}
            </time>
            <Stamp tone={SECURITY_EVENT_TONES[kind] ?? 'default'}>{kind}</Stamp>
            <code dir="ltr" title={text}>
              {text}
            </code>
          </li>
        )
      })}
    </ul>
  )
}
