/** The first page is 1. */
export function pageOf(items, page, size = 20) {
  const start = page * size
  return items.slice(start, start + size)
}
