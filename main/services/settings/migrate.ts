import { isRecord } from '../../../shared/base/isRecord.ts'
import { CURRENT_SCHEMA_VERSION, normalizeAllowModelFailover } from '../../../shared/settings/settings.ts'

/** Brings a stored record to the current schema; a current or newer one comes back as it is. */
export function migrateSettings(stored: Record<string, unknown>): Record<string, unknown> {
  const version = typeof stored.schemaVersion === 'number' ? stored.schemaVersion : 2
  if (version >= CURRENT_SCHEMA_VERSION) return stored
  const agent = isRecord(stored.agent) ? stored.agent : {}
  return {
    ...stored,
    schemaVersion: CURRENT_SCHEMA_VERSION,
    ...(!stored.modelRefreshedTo2026 && refreshedModel(stored.model)),
    agent: { ...agent, allowModelFailover: normalizeAllowModelFailover(agent.allowModelFailover) },
  }
}

/** The default model of 2025 becomes the one of 2026, once: whoever chooses the old one later keeps it. */
function refreshedModel(model: unknown): Record<string, unknown> {
  const stamp = { modelRefreshedTo2026: true }
  if (!isRecord(model) || model.model !== 'claude-sonnet-4-5') return stamp
  return { ...stamp, model: { provider: model.provider || 'anthropic', model: 'claude-sonnet-5.5' } }
}
