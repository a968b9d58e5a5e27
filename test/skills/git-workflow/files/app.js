/**
 * Works out the price of an item and turns values and items into text; a value of 5 reads "5 EUR".
 */
export function price(item) {
  return item.price * item.count
}

export const CURRENCY = 'EUR'

export function format(value) {
  return `${value} ${CURRENCY}`
}

export function label(item) {
  return item.name
}
