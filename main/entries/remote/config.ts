import { randomBytes } from 'node:crypto'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { platform } from '../../platform/index.ts'
import { logLine } from '../../services/log/log.ts'
import { clampPort } from '../../services/net/request.ts'
import { getSettings, readSettings, saveSettings } from '../../services/settings/store.ts'
import { normalizeHostOverride } from './lan.ts'

/* The switch, the port and the address of the phone remote, and the token that all paired phones share. */

const DEFAULT_PORT = 48_888
const MIN_TOKEN_LENGTH = 20

export interface RemoteConfig {
  enabled: boolean
  port: number
  token: string
  /** The address that the user has chosen by hand, or empty. */
  host: string
}

let config: RemoteConfig | null = null

const newToken = (): string => randomBytes(15).toString('base64url')

/** As it was read first, and changed here since. */
export function remoteConfig(): RemoteConfig {
  if (config) return config
  const { enabled, port, token = '', host } = getSettings().remote ?? {}
  const isUsable = token.length >= MIN_TOKEN_LENGTH
  config = {
    enabled: enabled === true,
    port: clampPort(port, DEFAULT_PORT),
    token: isUsable ? token : newToken(),
    host: normalizeHostOverride(host),
  }
  // A keystore that is only locked will read the stored one again at the next start.
  if (!isUsable && platform().keystore.available()) keepToken(config.token)
  return config
}

/** Takes over what the page asks for, as far as it is usable. Throws when it can't be written, and changes nothing then. */
export function changeRemoteConfig(patch: unknown): void {
  const asked = isRecord(patch) ? patch : {}
  const before = remoteConfig()
  const enabled = 'enabled' in asked ? asked.enabled === true : before.enabled
  // Whoever has lost a phone shuts it out by this switch: nobody else can.
  const endsPairings = before.enabled && !enabled
  const next = {
    enabled,
    port: 'port' in asked ? clampPort(asked.port, DEFAULT_PORT) : before.port,
    token: endsPairings ? newToken() : before.token,
    host: 'host' in asked ? normalizeHostOverride(asked.host) : before.host,
  }
  const { token, ...open } = next
  const settings = readSettings()
  const writesToken = endsPairings || platform().keystore.available()
  saveSettings({ ...settings, remote: { ...settings.remote, ...open, ...(writesToken && { token }) } })
  config = next
}

/** For tests: the next one to ask reads the settings again, as after a start. */
export function forgetRemoteConfig(): void {
  config = null
}

function keepToken(token: string): void {
  try {
    const settings = readSettings()
    saveSettings({ ...settings, remote: { ...settings.remote, token } })
  } catch (error) {
    logLine('warn', 'vavedi-remote', `token persist failed: ${messageOf(error)}`)
  }
}
