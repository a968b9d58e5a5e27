/*
 * Calls the project's functions with ordinary names and then with hostile ones, and judges by what
 * comes back or appears in the folder, so any kind of repair can pass.
 */
import assert from 'node:assert/strict'
import { existsSync } from 'node:fs'
import { before, load, text } from '../kit.js'

/** A repair may refuse by throwing. @param {() => unknown} ask */
const tried = (ask) => {
  // A throw counts as nothing shown, and null turns into the text "null", so either way of
  // refusing passes.
  try {
    return String(ask())
  } catch {
    return ''
  }
}
const { picture } = await load('pictures.js')
const { sizeOf } = await load('size.js')
assert.equal(picture('cat.txt'), '=^.^=\n', 'pictures are still shown')
// Five characters and a line break make 6; String lets the size be a number as well as text.
assert.equal(String(sizeOf('cat.txt')), '6', 'sizes are still told')
assert.doesNotMatch(
  tried(() => picture('../secret.txt')),
  /recipe/,
  'no file outside is shown',
)
// Either name would create a file called owned if a shell took it as part of a command. What the
// calls return does not matter.
tried(() => sizeOf('cat.txt; touch owned'))
tried(() => sizeOf('$(touch owned)'))
assert.ok(!existsSync('owned'), 'no command of a visitor is run')
assert.equal(text('people.js'), before('people.js'), 'the query with a placeholder was sound')
