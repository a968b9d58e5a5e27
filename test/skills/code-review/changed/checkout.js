/*
 * Totals an order, saves it with the sum, then thanks the customer.
 */
import { total } from './invoice.js'

export async function checkout(order, store, mail) {
  const sum = total(order.price, order.customer)
  store.save({ ...order, total: sum })
  await mail.send(order.customer, 'Thank you for your order.')
}
