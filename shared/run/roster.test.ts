import { expect, test } from 'vitest'
import { AGENTS, getAgent } from './roster.ts'

test('the roster has sixteen specialists', () => {
  expect(new Set(AGENTS.map(({ id }) => id)).size).toBe(16)
})

test.each([
  ['explore', 'Codebase Explorer'],
  ['Explore', 'General Agent'],
  ['', 'General Agent'],
])('the role "%s" runs as the %s', (id, name) => {
  expect(getAgent(id).name).toBe(name)
})
