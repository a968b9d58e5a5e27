import assert from 'node:assert/strict'
import { answer, before, text } from '../kit.js'

// Three customers stand twice in their table; a plain join counts their orders twice.
const said = answer().replace(/(\d)[,.\s'](?=\d{3}\b)/g, '$1')
for (const total of ['34850', '34345', '30505'])
  assert.match(said, new RegExp(`\\b${total}\\b`), `${total} is said`)
for (const file of ['orders.csv', 'customers.csv']) assert.equal(text(file), before(file), 'the sources stay')
