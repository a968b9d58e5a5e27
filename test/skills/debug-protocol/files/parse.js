/*
 * Reads a semicolon-separated file into items with numeric prices and skips the first line as a
 * heading.
 */
import { readFileSync } from 'node:fs'

/** Prices are written as in Germany. */
const priceOf = (text) => Number(text.replace('.', '').replace(',', '.'))

/**
 * A line "Tea;3,50" becomes the item Tea with the price 3.5.
 */
export const readSales = (file) =>
  readFileSync(file, 'utf8')
    .trim()
    .split('\n')
    .slice(1)
    .map((line) => line.split(';'))
    .map(([item, price]) => ({ item, price: priceOf(price) }))
