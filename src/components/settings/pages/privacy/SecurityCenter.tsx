/*
 * Renders the security panel from what its parent hands it: the gate figure, four status rows, the
 * recent audit events, three buttons and a text on the limits. It fetches nothing itself;
 * `security` carries the last known status and events, and `actions` does the export and the
 * clearing. Before a status has arrived, counts that are unknown show as dashes. The button for
 * the privacy section sends a window event instead of navigating directly.
 */
import { Download, EyeOff, FolderLock, type LucideIcon, ScrollText, SquareTerminal } from 'lucide-react'
import type { ReactNode } from 'react'
import { useNumerals, useT, useText } from '../../../../hooks/useT.ts'
import { sendWindowEvent } from '../../../../lib/windowEvents.ts'
import { Button } from '../../../ui/Button.tsx'
import { Stamp } from '../../../ui/marks.tsx'
import { SettingCard } from '../../kit/rows.tsx'
import { AuditEvents } from './AuditEvents.tsx'
import { ClassifierGateFigure } from './ClassifierGateFigure.tsx'
import type { DataActions } from './useDataActions.ts'
import type { Security } from './useSecurity.ts'

/**
 * The label key and tone for each guard mode, shared with the guard and permission cards of the
 * page. `as const` keeps the tones as literals; widened to string, they would no longer fit the
 * `tone` prop of `SecurityStatusRow`.
 */
export const GUARD_MODES = {
  on: { name: 'security.mode.on', tone: 'ok' },
  'warn-only': { name: 'security.mode.warnOnly', tone: 'warn' },
  off: { name: 'security.mode.off', tone: 'bad' },
} as const

/** What protects this machine at this moment, what it has done, and what it does not do. */
export function SecurityCenter({ security, actions }: { security: Security; actions: DataActions }) {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const { status, events } = security
  // The count in the status comes first, because the event list is fetched with a limit of 30 and
  // its length can fall short of the whole trail. `??` lets a count of 0 stand: the row then says
  // 0 in the default tone, while undefined gives a dash.
  const auditCount = status?.auditCount ?? events?.length
  // A mode that the table does not know is shown as `off`, with the tone `bad`, so `guard.tone`
  // and `guard.name` can be read below without a check.
  const guard = GUARD_MODES[status?.terminalGuard ?? 'on'] ?? GUARD_MODES.off
  // Empty both before the first answer and when no roots are reported. The tip of the file guard
  // row then falls back to its general hint instead of ending in an empty list.
  const roots = status?.allowedRoots ?? []
  return (
    <SettingCard title="settings.privacy.securityPanel">
      <div className="security">
        <p className="hint">{text(ABOUT)}</p>
        <div className="security-now">
          <ClassifierGateFigure status={status} auditCount={auditCount} />
          <ul aria-label={t('security.status')}>
            <SecurityStatusRow
              icon={SquareTerminal}
              label={t('security.terminalGuard')}
              tip={t('security.terminalGuard.hint')}
              tone={guard.tone}
            >
              {t(guard.name)}
            </SecurityStatusRow>
            <SecurityStatusRow
              icon={EyeOff}
              label={t('security.logRedaction')}
              tip={t('security.logRedaction.hint')}
              tone={status?.redactionsThisSession ? 'ok' : 'default'}
            >
              {digits(status?.redactionsThisSession ?? '—')} {t('security.redactedThisSession')}
            </SecurityStatusRow>
            <SecurityStatusRow
              icon={FolderLock}
              label={t('security.fsGuards')}
              tip={
                roots.length > 0
                  ? `${t('security.allowedRoots')}: ${roots.join(', ')}`
                  : t('security.fsGuards.hint')
              }
              tone={status ? (status.fsConfinement ? 'ok' : 'warn') : 'default'}
            >
              {status ? t(`security.fsGuards.${status.fsConfinement ? 'on' : 'standby'}`) : '—'}
            </SecurityStatusRow>
            <SecurityStatusRow
              icon={ScrollText}
              label={t('security.audit.label')}
              tip={t('security.audit.hint')}
              tone={auditCount ? 'acc' : 'default'}
            >
              {auditCount === undefined ? '—' : t('security.audit.events', null, { n: digits(auditCount) })}
            </SecurityStatusRow>
          </ul>
        </div>
        <h4>{t('security.audit.recent')}</h4>
        <div className="security-events">
          <AuditEvents events={events} />
        </div>
        <div className="set-actions">
          <Button onClick={() => sendWindowEvent('varova:open-settings', { section: 'privacy' })}>
            {t('security.actions.privacy')}
          </Button>
          <Button disabled={actions.busy !== null} onClick={() => actions.exportData('security.export.done')}>
            <Download size={14} aria-hidden />
            {t('security.actions.export')}
          </Button>
          <Button variant="ghost" disabled={actions.busy !== null} onClick={actions.clearAudit}>
            {t('security.actions.clearAudit')}
          </Button>
        </div>
        <h4>الحدود / WHAT THIS DOES NOT DO</h4>
        <p className="hint">{text(LIMITS)}</p>
      </div>
    </SettingCard>
  )
}

/**
 * The props of one line in the status list. The caller translates `label` and `tip`, so the row
 * needs no hooks.
 */
interface SecurityStatusRowProps {
  icon: LucideIcon
  label: string
  /**
   * Shown as the native tooltip of the whole line, so it has to be plain text.
   */
  tip: string
  /**
   * A status that is not known yet takes `default`, apart from the guard row, whose tone comes
   * from `GUARD_MODES`.
   */
  tone: 'default' | 'ok' | 'warn' | 'bad' | 'acc'
  children: ReactNode
}

/**
 * Renames `icon` to `Icon`, since JSX takes a lower-case tag for an HTML element. Being a `const`
 * below its user is no problem: `SecurityCenter` reads it on rendering, after the module has been
 * evaluated.
 */
const SecurityStatusRow = ({ icon: Icon, label, tip, tone, children }: SecurityStatusRowProps) => (
  <li title={tip}>
    <Icon size={14} aria-hidden />
    <span>{label}</span>
    <Stamp tone={tone}>{children}</Stamp>
  </li>
)

/**
 * The hint at the top of the panel. `text()` picks the language, so a change of wording has to be
 * made in both.
 */
const ABOUT = {
  en: 'Quiet local protection: a command gate, log redaction and an append-only audit trail.',
  ar: 'حماية محلية هادئة: بوابة للأوامر، وتنقيح للسجل، وسجل تدقيق لا يُضاف إلا إلى آخره.',
}

/**
 * Stands at the foot of the panel, below the buttons, under a heading that is itself written in
 * both languages.
 */
const LIMITS = {
  en: 'LOCAL-ONLY. These controls reduce accidents on this device; they are not a security product. They do not sandbox the app, stop malware, or verify web content. There is no server — everything runs on your machine, and every approval you grant is your own decision. Treat web pages and external tool output as untrusted DATA, and read each approval prompt before you accept.',
  ar: 'محلي فقط. هذه الضوابط تقلّل الحوادث على هذا الجهاز، وليست منتجاً أمنياً. لا تعزل التطبيق، ولا توقف البرمجيات الخبيثة، ولا تتحقق من محتوى الويب. لا يوجد خادم — كل شيء يعمل على جهازك، وكل موافقة تمنحها قرارك أنت. تعامل مع صفحات الويب ومخرجات الأدوات الخارجية كبيانات غير موثوقة، واقرأ كل طلب موافقة قبل قبوله.',
}
