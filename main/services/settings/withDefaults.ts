import { isRecord } from '../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import {
  type AppSettings,
  DEFAULT_SETTINGS,
  normalizeAllowModelFailover,
} from '../../../shared/settings/settings.ts'

/** Laid over their defaults, one level deep. Everything else comes from the file whole. */
const GROUPS = ['model', 'apiServer', 'editor', 'terminal', 'logs', 'voice', 'embeddings', 'agent'] as const
/** Groups without defaults: they are records, or not there. */
const FREE_GROUPS = ['ui', 'preview', 'remote', 'updates'] as const

/**
 * The settings as both halves may take them. The file may hold anything: a member of the wrong kind has its default,
 * like one that is missing, and an entry of the wrong kind is left out of its list. Members without a default pass
 * as they are.
 */
export function withDefaults(stored: Record<string, unknown>): AppSettings {
  const defaults = structuredClone(DEFAULT_SETTINGS)
  const whole = laidOver(defaults, stored)
  const groups = GROUPS.map((group) => [group, laidOver<object>(defaults[group], whole[group])])
  const settings: AppSettings = { ...whole, ...Object.fromEntries(groups) }
  for (const group of FREE_GROUPS) if (!isRecord(settings[group])) delete settings[group]
  const { recentPaths, mcpServers, usageLog, shortcuts, agent } = settings
  return {
    ...settings,
    language: readField(fields.language, settings),
    permissionMode: readField(fields.permissionMode, settings) ?? defaults.permissionMode,
    recentPaths: recentPaths.filter(isText),
    mcpServers: mcpServers.filter(isRecord),
    usageLog: usageLog.filter(isRecord),
    shortcuts: Object.fromEntries(Object.entries(shortcuts).filter(([, keys]) => isText(keys))),
    providers: providerEntries(settings.providers),
    agent: { ...agent, allowModelFailover: normalizeAllowModelFailover(agent.allowModelFailover) },
  }
}

/** The entries that are records, each with its address trimmed and an empty one left out. */
export function providerEntries(providers: unknown): AppSettings['providers'] {
  if (!isRecord(providers)) return {}
  const entries = Object.entries(providers).flatMap(([id, entry]) => {
    if (!isRecord(entry)) return []
    const { baseUrl, ...rest } = entry
    const address = trimmedText(baseUrl)
    return [[id, address === '' ? rest : { ...rest, baseUrl: address }]]
  })
  return Object.fromEntries(entries)
}

function laidOver<T extends object>(defaults: T, stored: object): T {
  const kinds = new Map(Object.entries(defaults).map(([name, value]) => [name, kindOf(value)]))
  const sound = Object.entries(stored).filter(
    ([name, value]) => (kinds.get(name) ?? kindOf(value)) === kindOf(value),
  )
  return { ...defaults, ...Object.fromEntries(sound) }
}

function kindOf(value: unknown): string {
  if (Array.isArray(value)) return 'list'
  return value === null ? 'nothing' : typeof value
}

const isText = (value: unknown): value is string => typeof value === 'string'
