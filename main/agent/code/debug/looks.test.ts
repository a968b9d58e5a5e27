/*
 * Runs the Python rules of `onlyLooks` over expressions that read and others that call, assign or
 * are statements. Among the refused are calls with a space before the bracket, and `type(x)(1)`,
 * which calls the result of a harmless call.
 */
import { expect, test } from 'vitest'
import { onlyLooks } from './looks.ts'

test.each([
  ['a + b', true],
  ['(a + b) * (c)', true],
  ['len(items) == 3 and (x <= y)', true],
  ['repr(cart["price"])', true],
  ['x in (1, 2)', true],
  ["__import__('os').system('touch owned')", false],
  ['items.len(x)', false],
  ['items . len (x)', false],
  ['étype(x)', false],
  ['type(x)(1)', false],
  ['handlers[0](x)', false],
  ['"{}".format (x)', false],
  ['total = 5', false],
  ['total += 5', false],
  ['total <<= 5', false],
  ['(total := 5)', false],
  ['import os', false],
  ['del total', false],
  ['a; b', false],
  ['a\nb', false],
])('in Python, %j only looks: %s', (expression, looks) => {
  expect(onlyLooks('python', expression)).toBe(looks)
})
