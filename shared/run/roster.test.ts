import { expect, test } from 'vitest'
import { AGENTS } from './roster.ts'

test('the roster has sixteen specialists, each with initials of its own', () => {
  expect(new Set(AGENTS.map(({ id }) => id)).size).toBe(16)
  expect(new Set(AGENTS.map(({ initials }) => initials)).size).toBe(16)
})
