/**
 * Tells whether the limit is reached: 100 items are full, 99 not.
 */
const MAX_ITEMS = 100
export const isFull = ({ items }) => items.length >= MAX_ITEMS
