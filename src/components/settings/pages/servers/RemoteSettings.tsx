/*
 * Switches the phone service on and off, sets its port and LAN address, and shows the QR code and
 * link for pairing. Status arrives by polling through useLocalService, and the stored settings
 * supply the switch position and the chosen address. Pairing appears only when the status says a
 * phone can get in, whereas the address card needs just a running service. Faults come either from
 * the status, with a label and perhaps a tip, or from polling while there is no status yet.
 */
import { RefreshCw } from 'lucide-react'
import type { LanCandidate, RemotePatch, RemoteStatus } from '../../../../../shared/remote.ts'
import { useNow } from '../../../../hooks/useNow.ts'
import { useT, useText } from '../../../../hooks/useT.ts'
import { formatClock } from '../../../../lib/format/durations.ts'
import { showToast } from '../../../../lib/toasts.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { ask } from '../../../../store/bridge.ts'
import { CopyButton } from '../../../ui/CopyButton.tsx'
import { classes } from '../../../ui/classes.ts'
import { TextInput } from '../../../ui/inputs.tsx'
import { Switch } from '../../../ui/Switch.tsx'
import { SettingNote } from '../../../ui/settings.tsx'
import { Row, SettingCard } from '../../kit/rows.tsx'
import { SettingsSection } from '../../kit/SettingsSection.tsx'
import { keepKeys, usePending } from '../../kit/usePending.ts'
import { REMARKS } from '../../remarks.ts'
import { PortField } from './PortField.tsx'
import { REMOTE_DEFAULT_PORT, REMOTE_PORT } from './ports.ts'
import { REMOTE_TIPS, remoteErrorText } from './remoteErrors.ts'
import { useLocalService } from './useLocalService.ts'

/** Lets the user's phone follow the agent and answer for them. */
export function RemoteSettings() {
  const text = useText()
  const stored = useAppStore((s) => s.settings.remote)
  // The stored value, so the switch moves after change has re-read the settings, not at the click.
  const isEnabled = stored?.enabled === true
  const { status, error, busy, change } = useLocalService<RemoteStatus, RemotePatch>(
    () => ask('remoteGet'),
    (patch) => ask('remoteSet', patch),
  )
  // Waits for the service's answer, because the toast reports whether it is running and not merely
  // that the request went out.
  const turn = async (enabled: boolean) => {
    const answer = await change({ enabled })
    // Null means the change failed, and useLocalService has already shown a toast for that.
    if (!answer) return
    const [severity, title] = outcomeOf(enabled, answer.running)
    showToast({ severity, title: text(title) })
  }
  const port = status?.port ?? stored?.port ?? REMOTE_DEFAULT_PORT
  // All four must hold before a QR code is offered. Only an explicit false in reachable blocks it.
  // Keeping the test in a const also lets TypeScript treat status as non-null where Pairing is
  // rendered.
  const isReady = status?.running && status.url && status.reachable !== false && !status.errorCode
  // LanAddress does not wait for isReady: a chosen address that has gone wrong hides the QR code,
  // and this card is where the user replaces it.
  return (
    <SettingsSection id="remote">
      <SettingCard>
        <Row k="remote.enabled" remark={REMARKS.remote} isCareful={isEnabled}>
          {(label) => <Switch label={label} checked={isEnabled} onChange={(on) => void turn(on)} />}
        </Row>
        <Row k="remote.port">
          {(label) => (
            <PortField
              {...{ label, port, busy }}
              rules={REMOTE_PORT}
              onChange={(next) => change({ port: next })}
            />
          )}
        </Row>
        <SettingNote>
          <span className="remote-state" dir="ltr">
            <RefreshCw size={11} className={status?.running ? 'turning' : ''} aria-hidden />
            {stateLine(status)}
          </span>
        </SettingNote>
      </SettingCard>
      {isReady && <Pairing status={status} />}
      {status?.running && (
        <LanAddress
          // What the user has chosen, also when this machine no longer has it.
          chosen={stored?.host || (status.lanAddress ?? '')}
          candidates={status.lanCandidates ?? []}
          onChoose={(host) => void change({ host })}
        />
      )}
      {status?.error && (
        <div className="server-fault" role="alert">
          <b>{text(remoteErrorText(status.errorCode, status.error))}</b>
          {status.errorCode && <p>{text(REMOTE_TIPS[status.errorCode] ?? '')}</p>}
        </div>
      )}
      {!status && error !== null && (
        <div className="server-fault" role="alert">
          <b>{error}</b>
        </div>
      )}
      <SettingNote>{text(SECURITY)}</SettingNote>
    </SettingsSection>
  )
}

/**
 * Declared below the component that uses it, which works because it is read at render time, after
 * the whole module has been evaluated.
 */
const SECURITY = {
  en: 'Security: the service runs only when you enable it, on your local network (LAN/hotspot) — no cloud tunnel, no servers of ours. The pairing token is random, generated on your machine, and checked on every request. Turn the toggle off to cut access entirely.',
  ar: 'الأمان: تعمل الخدمة فقط عندما تفعّلها، وعلى شبكتك المحلية وحدها (LAN أو نقطة اتصال) — بلا نفق سحابي وبلا خوادم لنا. رمز الاقتران عشوائي يُولَّد على جهازك ويُفحص مع كل طلب. أطفئ المفتاح لقطع الوصول كلياً.',
}

/**
 * Pairs the toast's severity with its title. Switching off gives the same notice whatever running
 * says; switching on succeeds only if the service is running. `as const` keeps the severities as
 * literal types for showToast.
 */
const outcomeOf = (enabled: boolean, running: boolean) => {
  if (!enabled) return ['info', { en: 'VAVEDI Remote stopped', ar: 'توقف zurar عن بُعد' }] as const
  return running
    ? ([
        'success',
        {
          en: 'VAVEDI Remote is live — scan the QR with your phone',
          ar: 'يعمل zurar عن بُعد الآن — امسح رمز QR بهاتفك',
        },
      ] as const)
    : (['error', { en: 'Could not start — try another port', ar: 'تعذّر البدء — جرّب منفذاً آخر' }] as const)
}

/** For whoever has to look into it: the same in every language. */
function stateLine(status: RemoteStatus | null): string {
  // Stands in until the first status, when not even a masked token is known.
  if (!status) return 'stopped · —'
  const { running, port, lanAddress, reachable, tokenMasked } = status
  const state = running
    ? `listening 0.0.0.0:${port} → ${lanAddress || 'no LAN IP'} (${reachable ? 'reachable' : 'unreachable'})`
    : 'stopped'
  // Uses the masked token, since this line is plain text on the page.
  return `${state} · ${tokenMasked}`
}

/** Never below nothing: the next code comes by itself. */
export const secondsLeft = (expiresAt: number, now: number): number =>
  Math.max(0, Math.ceil((expiresAt - now) / 1000))

/**
 * Rendered only under isReady, which is why it can print "reachable" without testing the status
 * again.
 */
function Pairing({ status }: { status: RemoteStatus }) {
  const t = useT()
  const text = useText()
  // Drives the countdown. It is compared with pairingExpiresAt in milliseconds, and secondsLeft
  // rounds up, so 9500 ms count as 10 seconds.
  const now = useNow(1000)
  // The default satisfies the type, since isReady already requires a url. Without qrDataUrl the
  // image is left out and the link can still be copied.
  const { url = '', qrDataUrl, lanAddress, pairingExpiresAt } = status
  return (
    <SettingCard>
      <div className="remote-pairing">
        {qrDataUrl && (
          <img src={qrDataUrl} width={248} height={248} draggable={false} alt="VAVEDI Remote QR" />
        )}
        <div>
          <p>
            {text({ en: 'LAN', ar: 'الشبكة' })}: <bdi dir="ltr">{lanAddress}</bdi>{' '}
            <span className="is-ok">{text({ en: 'reachable', ar: 'متاح' })}</span>
          </p>
          <p>
            {text({ en: 'expires in', ar: 'ينتهي خلال' })}{' '}
            <time dir="ltr">{formatClock(secondsLeft(pairingExpiresAt, now))}</time>
          </p>
          <code>{url}</code>
          <CopyButton text={url} label={t('remote.copyUrl')} ms={1400} isLabelled />
          <p className="set-note">{text(PAIRING_HELP)}</p>
        </div>
      </div>
    </SettingCard>
  )
}

/**
 * The 10 minutes are fixed text, while the countdown follows pairingExpiresAt. If the lifetime
 * changes, this wording must change with it.
 */
const PAIRING_HELP = {
  en: 'Open the camera → scan → the control page opens. The code is one-use and expires in 10 minutes; a fresh QR appears automatically. The token is stored on your phone only.',
  ar: 'افتح الكاميرا ← امسح الرمز ← تُفتح صفحة التحكم. الرمز لمرة واحدة وينتهي خلال 10 دقائق، ثم يظهر رمز QR جديد تلقائياً. يُحفظ رمز الوصول على هاتفك فقط.',
}

interface LanAddressProps {
  /**
   * The stored host, or the status's LAN address when none is stored.
   */
  chosen: string
  candidates: readonly LanCandidate[]
  onChoose: (host: string) => void
}

const ADDRESS = { en: 'LAN address used for the QR', ar: 'عنوان الشبكة المستخدم في رمز QR' }
const ADDRESS_HINT = {
  en: 'Override if auto-pick chose a virtual adapter.',
  ar: 'غيّره إن اختار النظام تلقائياً محوّلاً افتراضياً.',
}

/**
 * Offers two ways to the same onChoose: typing an address or pressing a detected one. A button
 * counts as pressed when its address equals chosen, so none is marked if the chosen one is no
 * longer detected. The usable flag changes only the mark, and the button can be clicked either
 * way.
 */
function LanAddress({ chosen, candidates, onChoose }: LanAddressProps) {
  const { text: shown, typed, type, settle } = usePending(chosen)
  return (
    <SettingCard>
      <Row k={ADDRESS} hint={ADDRESS_HINT}>
        {(label) => (
          <TextInput
            dir="ltr"
            inputMode="decimal"
            className="set-text mono"
            placeholder="192.168.1.24"
            aria-label={label}
            value={shown}
            onChange={({ target }) => type(target.value.replace(/[^\d.]/g, ''))}
            onBlur={() => {
              // typed was captured by this render, so the comparison below still sees what was
              // entered after settle has run.
              settle()
              // One that was only looked at stays the automatic choice.
              if (typed !== null && typed !== chosen) onChoose(typed)
            }}
            onKeyDown={(event) => {
              keepKeys(event)
              // Enter goes through onBlur too, so a typed address is sent from one place.
              if (event.key === 'Enter') event.currentTarget.blur()
            }}
          />
        )}
      </Row>
      <div className="set-actions" dir="ltr">
        {candidates.map(({ address, iface, kind, usable }) => (
          <button
            key={`${iface} ${address}`}
            type="button"
            className={classes('btn press mono', address === chosen && 'btn-primary')}
            aria-pressed={address === chosen}
            title={`${iface} · ${kind}`}
            onClick={() => onChoose(address)}
          >
            {address} · {iface} {usable ? '✓' : '⚠'}
          </button>
        ))}
      </div>
    </SettingCard>
  )
}
