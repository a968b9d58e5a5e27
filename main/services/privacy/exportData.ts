/*
 * Gathers settings, memory, usage log, conversations, user model and audit trail into one zip
 * under the user data folder, then reveals it. The settings are read once and redacted before
 * anything is taken from them, so the memory and usage log entries come from that same copy.
 * Conversations, user model and audit trail drop out when they can't be read, while a failure to
 * build or write the archive is returned as an error.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { Reply } from '../../../shared/bridge/member.ts'
import type { AppSettings } from '../../../shared/settings/settings.ts'
import { platform } from '../../platform/index.ts'
import { writeAtomic } from '../files/atomicWrite.ts'
import { jsonText } from '../files/jsonStore.ts'
import { auditPath } from '../log/audit.ts'
import { REDACTED } from '../log/redact.ts'
import { list } from '../sessions/store.ts'
import { mapSecrets } from '../settings/secretPlaces.ts'
import { readSettings } from '../settings/store.ts'
import { makeZip, type ZipEntry } from '../zip.ts'

/**
 * Puts what the program keeps of its user into an archive beside it, without the secrets, and shows the file. The user
 * model is handed in: its store stands above.
 */
export async function exportDataZip(
  userModel: () => Promise<unknown>,
  now = new Date(),
): Promise<Reply<{ path: string }>> {
  // In UTC and without colons, which Windows refuses in file names: 03:04:05.678Z turns into
  // 03-04-05-678Z, and the cut at 19 characters drops the milliseconds. Two exports within one
  // second share a name.
  const name = `varova-data-${now.toISOString().replace(/[:.]/g, '-').slice(0, 19)}.zip`
  const path = join(platform().paths.userData(), 'exports', name)
  try {
    await writeAtomic(path, makeZip(await entries(userModel, now), { now }))
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
  await platform().reveal(path)
  return { ok: true, path }
}

/** What cannot be read is left out. */
async function entries(userModel: () => Promise<unknown>, now: Date): Promise<ZipEntry[]> {
  const settings = exportedSettings()
  const json = (name: string, value: unknown): ZipEntry => ({ name, data: jsonText(value) })
  const sessions = await list().catch(() => null)
  const dna = await userModel().catch(() => null)
  const trail = await readFile(auditPath()).catch(() => null)
  return [
    json('manifest.json', {
      app: 'Varova',
      exportedAt: now.toISOString(),
      format: 'varova-data-export/1',
    }),
    json('settings.json', settings),
    json('memory.json', { global: settings.memory ?? '' }),
    json('usage-log.json', settings.usageLog ?? []),
    ...(sessions ? [json('sessions.json', sessions)] : []),
    ...(dna ? [json('dna.json', dna)] : []),
    ...(trail ? [{ name: 'audit.jsonl', data: trail }] : []),
  ]
}

/**
 * Settings that can't be read or redacted give an empty object, so the export goes on with empty
 * memory and usage log.
 */
function exportedSettings(): Partial<AppSettings> {
  try {
    // An empty secret stays empty, so the archive still tells which ones were set.
    const settings = mapSecrets({ ...readSettings() }, (secret) => secret && REDACTED)
    // Replaces the whole entry, so the port is not exported either.
    return { ...settings, apiServer: { enabled: false, token: REDACTED } }
  } catch {
    return {}
  }
}
