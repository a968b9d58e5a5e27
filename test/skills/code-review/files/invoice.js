/*
 * Takes the customer's share off the price: 200 with 11 earlier orders gives 200 - 20 = 180.
 */
import { discountFor } from './discount.js'

export const total = (price, customer) => price - price * discountFor(customer)
