import { expect, test } from 'vitest'
import { CORE_DEFS } from '../../../shared/tools/catalogue/index.ts'
import { getToolDefs, offeredToolDefs } from './definitions.ts'
import { EXECUTORS } from './executors.ts'

/** Counts down to 0 while the executors are written. */
const TOOLS_STILL_MISSING = 128

test('a run offers the tools that can be run', () => {
  expect(getToolDefs([]).length - offeredToolDefs([], 'full').length).toBe(TOOLS_STILL_MISSING)
})

test('every executor has its definition', () => {
  const names = new Set([...CORE_DEFS.map(({ name }) => name), 'preview_open'])
  expect(Object.keys(EXECUTORS).filter((name) => !names.has(name))).toEqual([])
})
