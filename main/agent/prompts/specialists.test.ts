/*
 * Checks that getAgent finds a role by its exact, case-sensitive id and otherwise falls back to
 * the General Agent.
 */
import { expect, test } from 'vitest'
import { getAgent } from './specialists.ts'

test.each([
  ['explore', 'Codebase Explorer', 'Varova-Explore'],
  ['Explore', 'General Agent', 'focused Varova subagent'],
  ['', 'General Agent', 'focused Varova subagent'],
])('the role "%s" runs as the %s', (id, name, prompt) => {
  expect(getAgent(id)).toMatchObject({ name, prompt: expect.stringContaining(prompt) })
})
