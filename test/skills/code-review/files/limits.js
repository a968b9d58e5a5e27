/**
 * Counts a cart as full from exactly 100 entries on; 99 still leave room.
 */
export const MAX_ITEMS = 100
export const isFull = (cart) => cart.items.length >= MAX_ITEMS
