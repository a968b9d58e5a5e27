/** Nights between two days, written as 2026-01-30. */
export function nights(from, to) {
  return new Date(to).getUTCDate() - new Date(from).getUTCDate()
}
