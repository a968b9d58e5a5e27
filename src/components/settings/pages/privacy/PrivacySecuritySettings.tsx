/*
 * Lays out the privacy page: the security panel, the guard switch, the delete and export rows,
 * read-only views of permissions and secrets, the recent audit trail, the memory text and the
 * usage log. The page calls `useSecurity` and `useDataActions` once and hands the results down, so
 * the cards that need them show the same answer and share one `busy` state. Settings are read and
 * written through the app store. An action from `useDataActions` ends in `security.refresh`, which
 * brings the new counts to the cards.
 */
import { Download, ShieldCheck, Trash2 } from 'lucide-react'
import { fields as f } from '../../../../../shared/settings/fields.ts'
import { useArmed } from '../../../../hooks/useArmed.ts'
import { useField } from '../../../../hooks/useField.ts'
import { useNumerals, useT, useText } from '../../../../hooks/useT.ts'
import { sendWindowEvent } from '../../../../lib/windowEvents.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { Button } from '../../../ui/Button.tsx'
import { Kbd, Stamp } from '../../../ui/marks.tsx'
import { SegmentedControl } from '../../../ui/SegmentedControl.tsx'
import { SettingNote } from '../../../ui/settings.tsx'
import { ActionRow, ArmedRow, Row, SettingCard, TextAreaRow } from '../../kit/rows.tsx'
import { SettingsSection } from '../../kit/SettingsSection.tsx'
import { AuditEvents } from './AuditEvents.tsx'
import { GUARD_MODES, SecurityCenter } from './SecurityCenter.tsx'
import { type DataActions, useDataActions } from './useDataActions.ts'
import { type Security, useSecurity } from './useSecurity.ts'

/**
 * The security panel gets the whole list that was fetched; the card further down shows just the
 * first six, which are the newest.
 */
const SHOWN_BELOW = 6

/** What leaves this machine, what stays on it, and how to get rid of that. */
export function PrivacySecuritySettings() {
  const t = useT()
  // Called here and not in the cards: a second call would start another timer and another
  // subscription to blocked commands, and one blocked command would then be announced twice.
  const security = useSecurity()
  // The panel and the data card get the same object, so an export begun in one also disables the
  // buttons of the other.
  const actions = useDataActions(security.refresh)
  return (
    <SettingsSection id="privacy">
      <div data-card="security">
        <SecurityCenter security={security} actions={actions} />
      </div>
      <div data-card="privacy">
        <TelemetryCard />
      </div>
      <GuardCard security={security} />
      <DataCard actions={actions} />
      <PermissionsCard security={security} />
      <SecretsCard security={security} />
      <SettingCard title="security.audit.label">
        <AuditEvents events={security.events?.slice(0, SHOWN_BELOW) ?? null} />
        <div className="set-actions">
          <Button onClick={() => sendWindowEvent('varova:open-settings', { section: 'security' })}>
            {t('security.audit.openViewer')}
          </Button>
          <Button variant="ghost" disabled={actions.busy !== null} onClick={actions.clearAudit}>
            {t('security.actions.clearAudit')}
          </Button>
        </div>
        <SettingNote>{t('settings.privacy.audit.hint')}</SettingNote>
      </SettingCard>
      <SettingCard>
        <TextAreaRow of={f.memory} k="settings.memory" placeholder={t('settings.memory.ph')} />
      </SettingCard>
      <UsageCard />
      <SettingNote>{t('settings.privacy.footer')}</SettingNote>
    </SettingsSection>
  )
}

/**
 * Held here in both languages and handed to `text()`, unlike the strings around it, which `t()`
 * looks up by key.
 */
const NO_TELEMETRY = {
  en: 'No telemetry. Your code and keys never leave this device.',
  ar: 'لا قياس عن بُعد. لا يغادر كودك ولا مفاتيحك هذا الجهاز أبداً.',
}

function TelemetryCard() {
  const t = useT()
  const text = useText()
  return (
    <SettingCard>
      <div className="telemetry">
        <ShieldCheck size={18} aria-hidden />
        <h3>{text(NO_TELEMETRY)}</h3>
        <Stamp tone="ok">{t('settings.privacy.telemetry.state')}</Stamp>
        <p>{t('settings.privacy.note')}</p>
        <p className="hint">{t('settings.privacy.telemetry.explainer')}</p>
      </div>
    </SettingCard>
  )
}

/** What the guard itself says counts before what is stored. */
function useGuard({ status }: Security) {
  const [stored] = useField(f.terminalGuard)
  // The stored value fills in until the first answer. If `on` is stored but the guard reports
  // `off`, the result is `off`.
  return status?.terminalGuard ?? stored
}

function GuardCard({ security }: { security: Security }) {
  const t = useT()
  const digits = useNumerals()
  const mode = useGuard(security)
  const { status, refresh } = security
  // The choices come from the setting's own reader, so the control offers what the setting
  // accepts. A mode added there needs an entry in `GUARD_MODES` too, or reading `.name` throws
  // here.
  const options = f.terminalGuard.reader.options.map((value) => ({
    value,
    label: t(GUARD_MODES[value].name),
  }))
  return (
    <SettingCard title="settings.privacy.terminalGuard">
      <Row
        k="settings.privacy.terminalGuard.label"
        hint="settings.privacy.terminalGuard.hint"
        isCareful={mode === 'off'}
      >
        {() => (
          <SegmentedControl
            ariaLabel={t('settings.privacy.terminalGuard')}
            value={mode}
            options={options}
            onChange={(terminalGuard) => {
              // Once a status is known, this write alone does not move the control, because `mode`
              // prefers the status. It follows when the refresh brings the new mode.
              useAppStore.getState().updateSettings({ terminalGuard })
              // Asked after the write: the control shows what the guard says.
              refresh()
            }}
          />
        )}
      </Row>
      <SettingNote>
        {status
          ? `${t('settings.privacy.terminalGuard.blocked')}: ${digits(status.blockedCommands)}`
          : t('security.unavailable')}
      </SettingNote>
    </SettingCard>
  )
}

const NOT_DURING_RUN = {
  en: 'Not while the agent is at work.',
  ar: 'ليس أثناء عمل الوكيل.',
}

/**
 * The keys given to `row` must match those that `useDataActions` gives to `run`; a key that
 * differs would still be disabled during its own action, but would not show as busy.
 */
function DataCard({ actions }: { actions: DataActions }) {
  const t = useT()
  // Sessions cannot be cleared while this is true. Their row sets `disabled` after spreading
  // `row('sessions')`, since the later prop wins; the other way round, the check for a run would
  // be lost.
  const isRunning = useAppStore((s) => s.running)
  const { busy } = actions
  // One action blocks the four rows, but just its own shows as busy. With `busy` at 'memory', the
  // memory row gets busy true and disabled true, the export row busy false and disabled true.
  // Clearing the audit trail matches no row and still disables them.
  const row = (key: string) => ({ busy: busy === key, disabled: busy !== null })
  // The label and icon that the three deleting rows share. Export brings its own.
  const clear = { action: 'settings.privacy.clear', icon: <Trash2 size={14} aria-hidden /> }
  return (
    <SettingCard title="settings.privacy.dataControls">
      <ActionRow
        {...clear}
        {...row('sessions')}
        k="settings.privacy.clearSessions.label"
        remark={isRunning ? NOT_DURING_RUN : undefined}
        disabled={busy !== null || isRunning}
        tone="danger"
        onClick={actions.clearSessions}
      />
      <ActionRow
        {...clear}
        {...row('memory')}
        k="settings.privacy.clearMemory.label"
        onClick={actions.clearMemory}
      />
      <ActionRow
        {...clear}
        {...row('approvals')}
        k="settings.privacy.clearMcp.label"
        onClick={actions.clearApprovals}
      />
      <ActionRow
        {...row('export')}
        k="settings.privacy.export.label"
        action="settings.privacy.export"
        icon={<Download size={14} aria-hidden />}
        onClick={() => actions.exportData('settings.privacy.export.done')}
      />
      <SettingNote>{t('settings.privacy.dataControls.hint')}</SettingNote>
    </SettingCard>
  )
}

/**
 * Shows values and changes none. A guard mode that `GUARD_MODES` does not know gets the tone
 * `bad`, and a missing count becomes a dash.
 */
function PermissionsCard({ security }: { security: Security }) {
  const t = useT()
  const digits = useNumerals()
  // The same rule as in `GuardCard`, so the two cards cannot name different modes.
  const guard = useGuard(security)
  const [mode] = useField(f.permissionMode)
  // Edits approved without asking count as the riskier state: on is stamped `warn`, off is stamped
  // `ok`.
  const [isWriting] = useField(f.autoApproveEdits)
  return (
    <SettingCard title="settings.privacy.permissions">
      <Row k="settings.privacy.permissions.mode">{() => <Kbd>{mode}</Kbd>}</Row>
      <Row k="settings.privacy.permissions.guard">
        {() => <Stamp tone={GUARD_MODES[guard]?.tone ?? 'bad'}>{guard}</Stamp>}
      </Row>
      <Row k="settings.privacy.permissions.blocked">
        {() => digits(security.status?.blockedCommands ?? '—')}
      </Row>
      <Row k="settings.privacy.permissions.autoApprove">
        {() => <Stamp tone={isWriting ? 'warn' : 'ok'}>{t(isWriting ? 'common.on' : 'common.off')}</Stamp>}
      </Row>
    </SettingCard>
  )
}

function SecretsCard({ security: { status } }: { security: Security }) {
  const t = useT()
  const digits = useNumerals()
  // Three cases follow from this. Without a status there is a dash; with an available store its
  // backend is named, or 'OS keychain' if that name is empty; with an unavailable one the fallback
  // text appears as a warning.
  const keystore = status?.safeStorage
  return (
    <SettingCard title="settings.privacy.secrets">
      <Row k="settings.privacy.secrets.backend" hint="settings.privacy.secrets.hint">
        {() =>
          !keystore ? (
            <Stamp>—</Stamp>
          ) : keystore.available ? (
            <Stamp tone="ok">{keystore.backend || 'OS keychain'}</Stamp>
          ) : (
            <Stamp tone="warn">{t('settings.privacy.secrets.fallback')}</Stamp>
          )
        }
      </Row>
      <Row k="settings.privacy.secrets.count">{() => digits(status?.secretsStored ?? '—')}</Row>
    </SettingCard>
  )
}

/**
 * This goes past `useDataActions`: the log is part of the settings, so no bridge call, `busy`
 * state or refresh is involved. The armed state is passed to `ArmedRow`, and `clear` itself asks
 * nothing.
 */
function UsageCard() {
  const t = useT()
  const armed = useArmed()
  const clear = () => {
    // Read at the time of the click, so the card does not subscribe to the store.
    const { updateSettings, notify } = useAppStore.getState()
    updateSettings({ usageLog: [] })
    notify(t('settings.usageData.cleared'))
  }
  return (
    <SettingCard>
      <ArmedRow
        of={armed}
        k="settings.usageData"
        action="settings.usageData.clear"
        icon={<Trash2 size={14} aria-hidden />}
        onClick={clear}
      />
    </SettingCard>
  )
}
