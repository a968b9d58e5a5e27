import { expect, test } from 'vitest'
import { CORE_DEFS } from '../../../shared/tools/catalogue/index.ts'
import { offeredToolDefs } from './definitions.ts'
import { EXECUTORS } from './executors.ts'

test('a run offers the tools that can be run', () => {
  const offered = offeredToolDefs([], 'full').map(({ name }) => name)
  expect(offered).toContain('read_file')
  expect(offered.filter((name) => !EXECUTORS[name])).toEqual([])
})

test('every executor has its definition', () => {
  const names = new Set([...CORE_DEFS.map(({ name }) => name), 'preview_open'])
  expect(Object.keys(EXECUTORS).filter((name) => !names.has(name))).toEqual([])
})

test('every tool of the catalogue can be called', () => {
  expect(CORE_DEFS.map(({ name }) => name).filter((name) => !(name in EXECUTORS))).toEqual([])
})
