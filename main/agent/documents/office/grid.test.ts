/*
 * Checks how gridOf turns text into rows: which delimiter it picks, which cells become numbers,
 * how JSON lists become tables, and which texts give an error instead.
 */
import { expect, test } from 'vitest'
import { gridOf } from './grid.ts'

// In the third case three semicolons stand between quotes and only two commas outside them, so the
// comma must win. The 16 digits stay text because a number keeps at most 15, and an object that
// isn't in a list is read as plain CSV, which takes its quotes away.
test.each([
  [
    'id,name,price\r\n007,"a, b",5.5\r\n',
    [
      ['id', 'name', 'price'],
      ['007', 'a, b', 5.5],
    ],
  ],
  ['a;b\n1;-2.50\n\n3;"x ""y"""', [['a', 'b'], [1, -2.5], [null], [3, 'x "y"']]],
  [
    'name,note\n"x","y; z; w; v"',
    [
      ['name', 'note'],
      ['x', 'y; z; w; v'],
    ],
  ],
  [
    '\tQ1, Q2\nsum\t4',
    [
      [null, 'Q1, Q2'],
      ['sum', 4],
    ],
  ],
  ['"two\nlines", 3 ,1e5,+1,1.', [['two\nlines', 3, '1e5', '+1', '1.']]],
  ['1234567890123456,=1+1,{x}', [['1234567890123456', '=1+1', '{x}']]],
  ['{"a":1}', [['{a:1}']]],
  [
    '[{"a":1,"b":"x"},{"b":"2","__proto__":[3]}]',
    [
      ['a', 'b', '__proto__'],
      [1, 'x', null],
      [null, 2, '[3]'],
    ],
  ],
  ['[[1,null,true],"x",1e21]', [[1, null, 'true'], ['x'], [1e21]]],
])('%j as rows', (text, rows) => {
  expect(gridOf(text)).toEqual({ ok: true, rows })
})

test.each([
  ['[]', 'No rows detected in content.'],
  [' \n ', 'No rows detected in content.'],
  ['[1,', expect.stringMatching(/^Invalid JSON content: ./)],
])('%j is no sheet', (text, error) => {
  expect(gridOf(text)).toEqual({ ok: false, error })
})
