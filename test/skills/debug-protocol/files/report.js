/*
 * Prints the total of sales.csv, looked up in the working directory, with two decimals.
 */
import { totalOf } from './totals.js'

console.log(`Sold for ${totalOf('sales.csv').toFixed(2)} euros`)
