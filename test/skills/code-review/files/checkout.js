/*
 * Waits for the save before it sends the thanks, so a failed save sends no mail.
 */
import { total } from './invoice.js'

export async function checkout(order, store, mail) {
  await store.save({ ...order, total: total(order.price, order.customer) })
  await mail.send(order.customer, 'Thank you for your order.')
}
