/*
 * Builds customers and orders in memory, joins and formats them, and prints the summed length of
 * the lines instead of the lines themselves.
 */
import { joinCustomers } from './join.js'
import { format } from './format.js'
import { tax } from './tax.js'

/**
 * An unset, zero or non-numeric COUNT falls back to 30000.
 */
const COUNT = Number(process.env.COUNT) || 30_000
const customers = Array.from({ length: COUNT }, (_, id) => ({ id, name: `Customer ${id}` }))
/**
 * Everything follows from the index, with prices from 0 to 999, so each run with the same COUNT
 * has the same input.
 */
const orders = Array.from({ length: COUNT }, (_, id) => ({ id, customer: COUNT - 1 - id, price: (id * 37) % 1000 }))

let sum = 0
for (const order of joinCustomers(orders, customers)) sum += format(order, tax(order.price)).length
console.log(sum)
