/** The first page is 1. */
export const pageOf = (items, page, size = 20) => items.slice((page - 1) * size, page * size)
