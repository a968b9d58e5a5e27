/*
 * Pins what masking leaves visible of keys, tokens and assigned passwords, and that the audit
 * detail passes its values through the same masking.
 */
import { expect, test } from 'vitest'
import { formatAuditDetail } from './audit.ts'
import { maskSecretsForDisplay } from './maskSecrets.ts'

// An assigned value needs at least six characters, so token=abc stays. AKIA needs exactly sixteen
// more, so fifteen stay too.
test.each([
  ['Authorization: bearer abc123', 'Authorization: Bearer «redacted»'],
  ["password = 'hunter22'", 'password = «redacted»'],
  ['token=abc', 'token=abc'],
  ['export KEY=sk-aaaaaaaaaaaaaaaaaaaawxyz', 'export KEY=sk-…wxyz'],
  ['api_key="sk-aaaaaaaaaaaaaaaaaaaawxyz"', 'api_key="sk-…wxyz"'],
  [`ghp_${'a'.repeat(12)} and github_pat_${'a'.repeat(12)}`, '«redacted» and «redacted»'],
  [`AKIA${'A'.repeat(16)} AKIA${'A'.repeat(15)}`, `«redacted» AKIA${'A'.repeat(15)}`],
  [undefined, ''],
])('%s is shown as %s', (text, shown) => {
  expect(maskSecretsForDisplay(text)).toBe(shown)
})

test('the detail of an event is one line, with short values and no secrets', () => {
  // Fifty letters are cut to forty, while the password is masked by the name before it.
  expect(formatAuditDetail({ cmd: 'x'.repeat(50), roots: ['/a'], pwd: 'hunter22' })).toBe(
    `cmd=${'x'.repeat(40)}  roots=["/a"]  pwd=«redacted»`,
  )
  expect(formatAuditDetail(undefined)).toBe('')
})
