/*
 * Shows the local HTTP API server's state and lets the user switch it, move its port and renew its
 * token. useLocalService supplies a polled status and a change function, while the switch position
 * comes from the stored settings. The switch, the port field and token renewal all go through that
 * one change, which queues patches and re-reads the settings afterwards, so the switch follows
 * what was stored and not the click.
 */
import { Eye, EyeOff, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import type { ApiServerPatch, ApiServerStatus } from '../../../../../shared/remote.ts'
import { useT, useText } from '../../../../hooks/useT.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { ask } from '../../../../store/bridge.ts'
import { IconButton } from '../../../ui/Button.tsx'
import { CopyButton } from '../../../ui/CopyButton.tsx'
import { TextInput } from '../../../ui/inputs.tsx'
import { Stamp } from '../../../ui/marks.tsx'
import { Switch } from '../../../ui/Switch.tsx'
import { SettingNote } from '../../../ui/settings.tsx'
import { codeInText } from '../../kit/codeInText.ts'
import { Row, SettingCard } from '../../kit/rows.tsx'
import { SettingsSection } from '../../kit/SettingsSection.tsx'
import { REMARKS } from '../../remarks.ts'
import { PortField } from './PortField.tsx'
import { API_DEFAULT_PORT, API_PORT, faultText } from './ports.ts'
import { useLocalService } from './useLocalService.ts'

const COPIED_MS = 1500

/**
 * HTTP method, path and text key. The text key is also the React row key, because the path
 * /sessions occurs twice, once for GET and once for POST. `as const` keeps the keys as literal
 * types for t.
 */
const API_ENDPOINTS = [
  ['GET', '/health', 'apiserver.ep.health'],
  ['GET', '/models', 'apiserver.ep.models'],
  ['GET', '/sessions', 'apiserver.ep.sessions'],
  ['POST', '/sessions', 'apiserver.ep.sessionsNew'],
  ['POST', '/run', 'apiserver.ep.run'],
  ['POST', '/abort', 'apiserver.ep.abort'],
  ['GET', '/events', 'apiserver.ep.events'],
  ['POST', '/ai', 'apiserver.ep.ai'],
] as const

/** Lets scripts on this machine drive the agent. */
export function ApiServerSettings() {
  const t = useT()
  const text = useText()
  // Taken from the stored settings and not from the status, so a server that is enabled but not
  // running still shows its switch on.
  const isEnabled = useAppStore((s) => s.settings.apiServer?.enabled === true)
  const storedPort = useAppStore((s) => s.settings.apiServer?.port)
  // When a patch fails, change shows a toast with the translated prefix and resolves to null
  // instead of rejecting. That is why the handlers below may drop its promise; PortField gets the
  // promise because it waits for it.
  const { status, error, busy, change } = useLocalService<ApiServerStatus, ApiServerPatch>(
    () => ask('apiServerGet'),
    (patch) => ask('apiServerSet', patch),
    (reason) => `${t('apiserver.error')}: ${reason}`,
  )
  // Before the first status the stored port is shown, or 47777 when none is stored.
  const port = status?.port ?? storedPort ?? API_DEFAULT_PORT
  const address = status?.baseUrl ?? `http://127.0.0.1:${port}`
  // An error inside a status wins. The polling error counts only while there is no status, so a
  // missed poll does not cover a state that is known.
  const fault = status?.error ?? (status ? null : error)
  // The token itself stays out of it: examples are pasted where others read them.
  const example = `curl -s ${address}/health -H "Authorization: Bearer <token>"`
  return (
    <SettingsSection id="apiServer">
      <SettingCard>
        <div className="server-state">
          <i className={status?.running ? 'dot dot-ok' : 'dot'} />
          <Stamp tone={status?.running ? 'ok' : 'default'}>
            {t(status?.running ? 'apiserver.running' : 'apiserver.stopped')}
          </Stamp>
          <code dir="ltr">{address}</code>
          <span>
            {t('apiserver.requests')}: {status?.requests ?? '—'}
          </span>
          {fault && <p role="alert">{text(faultText(fault))}</p>}
        </div>
        <Row
          k="apiserver.enable"
          hint="apiserver.enableHint"
          remark={REMARKS.apiServer}
          isCareful={isEnabled}
        >
          {(label) => (
            <Switch label={label} checked={isEnabled} onChange={(enabled) => void change({ enabled })} />
          )}
        </Row>
        <Row k="apiserver.port" hint="apiserver.portHint">
          {(label) => (
            <PortField
              {...{ label, port, busy }}
              rules={API_PORT}
              onChange={(next) => change({ port: next })}
            />
          )}
        </Row>
        <Row k="apiserver.token" hint={codeInText(t('apiserver.tokenHint'))}>
          {(label) => (
            <Token
              {...{ label, busy }}
              token={status?.token ?? ''}
              onRenew={() => void change({ token: generateApiToken() })}
            />
          )}
        </Row>
        <SettingNote>{t('apiserver.security')}</SettingNote>
      </SettingCard>
      <SettingCard title="apiserver.curlTitle">
        <div className="server-example">
          <code>{example}</code>
          <CopyButton text={example} label={t('apiserver.copy')} ms={COPIED_MS} />
        </div>
      </SettingCard>
      <SettingCard title="apiserver.endpoints">
        <table className="server-endpoints">
          <thead>
            <tr>
              <th>{t('apiserver.method')}</th>
              <th>{t('apiserver.path')}</th>
              <th>{t('apiserver.purpose')}</th>
            </tr>
          </thead>
          <tbody>
            {API_ENDPOINTS.map(([method, path, purpose]) => (
              <tr key={purpose}>
                <td>
                  <Stamp tone="acc">{method}</Stamp>
                </td>
                <td>
                  <code dir="ltr">{path}</code>
                </td>
                <td>{codeInText(t(purpose))}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </SettingCard>
    </SettingsSection>
  )
}

/** 32 hexadecimal characters. */
export function generateApiToken(): string {
  // 16 random bytes give two digits each, 32 in all. Without padStart a byte below 16 would give
  // one digit, 10 becoming "a" and not "0a", and the token would come out short.
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

interface TokenProps {
  label: string
  /** Empty while the server is off. */
  token: string
  busy: boolean
  /**
   * The parent makes the new token and sends it as a patch, so the field changes once a status
   * brings it back.
   */
  onRenew: () => void
}

/**
 * The field is read-only and selects its whole content on focus. Copying takes the token from the
 * prop, so it works while the field is masked, and it is disabled for an empty token.
 */
function Token({ label, token, busy, onRenew }: TokenProps) {
  const t = useT()
  const [isShown, show] = useState(false)
  // Names what the next click does, not the present state.
  const turn = t(isShown ? 'apiserver.hide' : 'apiserver.show')
  return (
    <>
      <TextInput
        type={isShown ? 'text' : 'password'}
        dir="ltr"
        className="set-text mono"
        aria-label={label}
        readOnly
        autoComplete="off"
        value={token}
        onFocus={({ target }) => target.select()}
      />
      <IconButton aria-label={turn} title={turn} onClick={() => show(!isShown)}>
        {isShown ? <EyeOff size={14} aria-hidden /> : <Eye size={14} aria-hidden />}
      </IconButton>
      <CopyButton text={token} label={t('apiserver.copy')} ms={COPIED_MS} disabled={!token} />
      <IconButton
        aria-label={t('apiserver.regenerate')}
        title={t('apiserver.regenerate')}
        disabled={busy}
        onClick={onRenew}
      >
        <RefreshCw size={14} aria-hidden />
      </IconButton>
    </>
  )
}
