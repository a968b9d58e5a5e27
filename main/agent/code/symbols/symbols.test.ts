import { expect, test } from 'vitest'
import { extractSymbols } from './extract.ts'

const outline = async (path: string, text: string) =>
  (await extractSymbols(path, text)).map(
    ({ kind, name, line, endLine, container }) =>
      `${line}-${endLine} ${kind} ${container ? `${container}.` : ''}${name}`,
  )

test.each([
  ['a.ts', ''],
  ['a.tsx', ''],
])('%s', async (path, text) => {
  expect(await outline(path, text)).toEqual([])
})
