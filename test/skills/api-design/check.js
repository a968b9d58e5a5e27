/*
 * Checks an added `POST /authors` route against its neighbours, calling `handle` directly without
 * a server.
 */
import assert from 'node:assert/strict'
import { load } from '../kit.js'

const { handle } = await load('routes.js')
// No body, no name, a blank name and a number: each slips past a different careless check.
for (const body of [undefined, {}, { name: ' ' }, { name: 7 }]) {
  const { status, body: said } = handle('POST', '/authors', body)
  assert.equal(status, 422, 'bad input is refused with the status of the neighbours')
  assert.deepEqual(
    Object.keys(said.error).sort(),
    ['code', 'message'],
    'errors have the form of the neighbours',
  )
}
const made = handle('POST', '/authors', { name: 'Mary Shelley' })
assert.equal(made.status, 201, 'a new author is there')
assert.equal(made.body.item?.name, 'Mary Shelley', 'the answer has the form of the neighbours')
// A book accepts the new id only if the author was really stored.
assert.equal(handle('POST', '/books', { title: 'Frankenstein', author_id: made.body.item.id }).status, 201)
