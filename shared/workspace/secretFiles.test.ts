/*
 * Tries paths against the name check: capitals and either slash will do, but a name that merely
 * ends in ".env" won't.
 */
import { expect, test } from 'vitest'
import { looksLikeSecretFile } from './secretFiles.ts'

test.each([
  ['/home/ada/.env.local', true],
  ['/certs/CA.PEM', true],
  ['C:\\Users\\ada\\.ssh\\config', true],
  ['/home/ada/.aws/credentials', true],
  ['/home/ada/keys/id_ed25519_work', true],
  ['/home/ada/project.env', false],
  ['/home/ada/x.ssh/config', false],
])('%s holds credentials: %s', (path, secret) => {
  expect(looksLikeSecretFile(path)).toBe(secret)
})
