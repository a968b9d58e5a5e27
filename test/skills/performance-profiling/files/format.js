/**
 * Writes id, name and price in the order of COLUMNS, whatever the order of the keys, then the tax,
 * as in "7; Ann; 20; 1.00".
 */
const COLUMNS = ['id', 'name', 'price']

export function format(order, tax) {
  let line = ''
  for (const column of COLUMNS) {
    for (const [name, value] of Object.entries(order)) {
      if (name === column) line = line + String(value) + '; '
    }
  }
  return line + tax.toFixed(2)
}
