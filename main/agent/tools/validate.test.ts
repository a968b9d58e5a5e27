import { expect, test } from 'vitest'
import { int, obj } from '../../../shared/tools/schema.ts'
import { validateToolArgs } from './validate.ts'

test.each([
  [12, true],
  [1.5, true],
  [' 12 ', true],
  [null, true], // counts as absent
  ['12px', false],
  ['', false],
  ['Infinity', false],
  [true, false],
])('%j may stand for a number: %s', (limit, passes) => {
  const parameters = obj({ limit: int('Most lines') })
  const def = { name: 'read', description: '', kind: 'fs', parameters } as const
  expect(validateToolArgs('read', def, { limit }) === null).toBe(passes)
})
