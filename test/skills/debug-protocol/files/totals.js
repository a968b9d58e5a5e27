/*
 * Adds up the prices that readSales gives; a file without rows totals 0.
 */
import { readSales } from './parse.js'

export const totalOf = (file) => readSales(file).reduce((sum, { price }) => sum + price, 0)
