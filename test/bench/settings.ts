/*
 * Times repeated reads of unchanged settings against a bare `stat` of their file, and counts how
 * often the disk was really read. The settings are saved once into a temporary folder first, so
 * the file exists and stays the same throughout.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { getSettings, getSettingsDiskReadCount, saveSettings } from '../../main/services/settings/store.ts'
import { DEFAULT_SETTINGS } from '../../shared/settings/settings.ts'

const CALLS = 100_000

/** Everybody reads the settings at the moment of use, so a read of an unchanged file must cost next to nothing. */
export default async function settings() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-settings-'))
  process.env.VAVEDI_TEST_USERDATA = folder
  try {
    saveSettings(DEFAULT_SETTINGS)
    const file = join(folder, 'settings.json')
    // Taken before the loop that warms up, so a read by the very first call counts too.
    const reads = getSettingsDiskReadCount()
    const read = microseconds(() => getSettings())
    const stat = microseconds(() => statSync(file))
    return [
      { what: 'getSettings on an unchanged file', figure: `${read} µs`, against: `one stat: ${stat} µs` },
      {
        what: `disk reads in ${CALLS} calls`,
        figure: String(getSettingsDiskReadCount() - reads),
        against: 'at most 1',
      },
    ]
  } finally {
    delete process.env.VAVEDI_TEST_USERDATA
    rmSync(folder, { recursive: true })
  }
}

/**
 * A tenth of the calls runs untimed first. Then milliseconds become microseconds a call: 50 ms for
 * 100,000 calls give 0.50.
 */
function microseconds(call: () => unknown): string {
  for (let i = 0; i < CALLS / 10; i++) call()
  const start = performance.now()
  for (let i = 0; i < CALLS; i++) call()
  return (((performance.now() - start) * 1000) / CALLS).toFixed(2)
}
