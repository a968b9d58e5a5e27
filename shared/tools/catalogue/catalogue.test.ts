/*
 * Guards the tool catalogue as a whole, where a slip in one row would otherwise go unnoticed. The
 * first half pins counts: the total, the size of each profile and the size of each family. The
 * second half checks the texts against the data, so that names in descriptions, required arguments
 * and the list of specialists stay true. Adding or removing a tool means updating the numbers here
 * and the total in the text of tool_help.
 */
import { expect, test } from 'vitest'
import { AGENTS } from '../../run/roster.ts'
import { toolFamily } from '../family.ts'
import { ADVANCED_TOOL_NAMES, defsForProfile, ESSENTIAL_TOOL_NAMES } from '../profiles.ts'
import { CORE_DEFS } from './index.ts'

/**
 * A set drops duplicates, so comparing its size and the length of the list with the same number
 * shows that no name occurs twice.
 */
const names = new Set(CORE_DEFS.map(({ name }) => name))

test('every tool stands in the catalogue once, under the number that the texts state', () => {
  expect(names.size).toBe(145)
  expect(CORE_DEFS).toHaveLength(145)
  expect(CORE_DEFS.find(({ name }) => name === 'tool_help')?.description).toContain('the 145 tools')
})

test.each([
  ['full', 145],
  ['balanced', 120],
  ['essential', 40],
  ['core', 43],
  ['desktop', 8],
  ['no such profile', 0],
])('the profile "%s" shows %i tools', (profile, count) => {
  expect(defsForProfile(CORE_DEFS, profile)).toHaveLength(count)
})

test('no tool is both essential and advanced', () => {
  expect([...ESSENTIAL_TOOL_NAMES].filter((name) => ADVANCED_TOOL_NAMES.has(name))).toEqual([])
})

// The seven counts add up to 145 (19 + 49 + 19 + 8 + 13 + 20 + 17), so no tool falls outside these
// families.
test.each([
  ['fs', 19],
  ['exec', 49],
  ['meta', 19],
  ['web', 8],
  ['lsp', 13],
  ['documents', 20],
  ['device', 17],
])('the family %s has %i tools', (family, count) => {
  expect(CORE_DEFS.filter((def) => toolFamily(def) === family)).toHaveLength(count)
})

// The search runs from "Do NOT" to the next full stop and takes brackets that hold just lower-case
// names, so "(browser_eval, browser_select)" yields two names to look up. Brackets with capitals
// or other signs are passed over. Names must be parted by a comma and one blank, or they are
// looked up as a single name.
test('a description sends the model to tools that exist', () => {
  // The form is "Do NOT use it to … (other_tool, another_tool)".
  const strangers = CORE_DEFS.flatMap(({ name, description }) =>
    [...description.matchAll(/Do NOT [^.]*/g)]
      .flatMap(([sentence]) => [...sentence.matchAll(/\(([a-z0-9_, ]+)\)/g)])
      .flatMap(([, siblings = '']) => siblings.split(', '))
      .filter((sibling) => !names.has(sibling))
      .map((sibling) => `${name}: ${sibling}`),
  )
  expect(strangers).toEqual([])
})

test('every required argument is declared', () => {
  // The empty defaults let a tool without arguments pass. The pairs of tool and key are collected,
  // so a failure prints what is missing and where.
  const missing = CORE_DEFS.flatMap(({ name, parameters: { properties = {}, required = [] } }) =>
    required.filter((key) => !(key in properties)).map((key) => `${name}: ${key}`),
  )
  expect(missing).toEqual([])
})

test('the task tool names every specialist', () => {
  // Without a task tool the description is empty, and the test then fails by listing the
  // specialists instead of throwing.
  const { description = '' } = CORE_DEFS.find(({ name }) => name === 'task') ?? {}
  expect(AGENTS.filter(({ id, name }) => !description.includes(`${id} (${name})`))).toEqual([])
})
