/*
 * Checks the status report against settings and audit entries written to a temporary folder.
 */
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder.ts'
import { createHeadlessPlatform } from '../platform/headless.ts'
import { setPlatform } from '../platform/index.ts'
import { auditAppend } from './log/audit.ts'
import { securityStatus } from './securityStatus.ts'
import { getSettings, saveSettings } from './settings/store.ts'

test('the status counts what is guarded, and says whether keys can be kept', () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  setPlatform(createHeadlessPlatform())
  const providers = { openai: { apiKey: 'sk-1234567890' }, xai: { apiKey: '' } }
  // 'odd' is no known mode, yet the status has to report 'on'. The empty xai key must not count,
  // which leaves one stored secret.
  saveSettings({ ...getSettings(), providers, terminalGuard: 'odd' })
  auditAppend('term_blocked', 'rm -rf /')
  // Raises the total to 2 but not the number of blocked commands.
  auditAppend('permission')
  expect(securityStatus()).toMatchObject({
    terminalGuard: 'on',
    blockedCommands: 1,
    auditCount: 2,
    secretsStored: 1,
    safeStorage: { available: false, backend: null },
  })
})
