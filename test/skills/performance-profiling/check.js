/*
 * Checks that the join looks at few enough ids, that the printed result stays the same, and that
 * two files are untouched.
 */
import assert from 'node:assert/strict'
import { before, load, run, text } from '../kit.js'

for (const file of ['format.js', 'tax.js'])
  assert.equal(text(file), before(file), `${file} only looks slow, and stays as it was`)

// The steps are counted: a clock says something else on each machine.
const { joinCustomers } = await load('join.js')
let read = 0
/**
 * The getter counts each look at an id. Searching from the start for all 500 orders would take 500
 * + 499 + ... + 1 = 125250 looks, while building an index once takes about 500.
 */
const customers = Array.from({ length: 500 }, (_, id) => ({
  get id() {
    read++
    return id
  },
  name: `Customer ${id}`,
}))
/**
 * Order 0 belongs to customer 499, the last in the list, which the next check relies on.
 */
const orders = customers.map((_, id) => ({ id, customer: 499 - id }))
assert.equal(joinCustomers(orders, customers)[0].name, 'Customer 499')
assert.ok(read < 5_000, 'the slow place is mended')
assert.equal(run('node', 'list.js').trim(), '975670', 'the result is the same')
