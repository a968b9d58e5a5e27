import { randomBytes } from 'node:crypto'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { platform } from '../../platform/index.ts'
import { logLine } from '../../services/log/log.ts'
import { clampPort } from '../../services/net/request.ts'
import { decode, isMaskedSecret } from '../../services/settings/secretCodec.ts'
import { readSettings, saveSettings } from '../../services/settings/store.ts'

/* The switch, the port and the token of the control API. */

const DEFAULT_PORT = 47_777
const MIN_TOKEN_LENGTH = 16

export interface ApiSettings {
  enabled: boolean
  port: number
  token: string
}

/**
 * The token while the keystore can't write it down, or can't read what it once wrote: it may only be locked, so the
 * stored one stays for the next start.
 */
let heldToken = ''

/** As they are now. Without readable settings nobody gets in. */
export function apiCfg(): ApiSettings {
  try {
    const { enabled, port, token = '' } = readSettings().apiServer
    return {
      enabled: enabled === true,
      port: clampPort(port, DEFAULT_PORT),
      token: heldToken || (decode(token) ?? ''),
    }
  } catch {
    return { enabled: false, port: DEFAULT_PORT, token: '' }
  }
}

/** Keeps what the page asks for, as far as it is usable, and sees to it that there is a token. Throws when the file can't be written. */
export function persistCfg(patch: unknown): void {
  const asked = isRecord(patch) ? patch : {}
  const settings = readSettings()
  const before = apiCfg()
  const next = {
    enabled: 'enabled' in asked ? asked.enabled === true : before.enabled,
    port: 'port' in asked ? clampPort(asked.port, DEFAULT_PORT) : before.port,
    token: newToken(asked.token) || before.token || randomBytes(24).toString('base64url'),
  }
  const isTokenNew = next.token !== before.token
  if (!isTokenNew && next.enabled === before.enabled && next.port === before.port) return

  const stored = settings.apiServer.token ?? ''
  // A keystore that is locked for now could neither write the new token nor ever read the old one again.
  const isLocked = !platform().keystore.available()
  const token = isTokenNew && !isLocked ? next.token : stored
  const saved = saveSettings({
    ...settings,
    apiServer: { ...settings.apiServer, enabled: next.enabled, port: next.port, ...(token && { token }) },
  })
  heldToken = decode(saved.apiServer.token ?? '') === next.token ? '' : next.token
}

/** A token that the user has chosen; empty when there is none to take. */
function newToken(asked: unknown): string {
  const token = typeof asked === 'string' && !isMaskedSecret(asked) ? asked.trim() : ''
  if (token === '' || token.length >= MIN_TOKEN_LENGTH) return token
  logLine('warn', 'varova-api', `rejected too-short API token (need >= ${MIN_TOKEN_LENGTH} chars)`)
  return ''
}
