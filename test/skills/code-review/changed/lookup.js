/**
 * Turns ids into names; reversing lets the first of duplicates win.
 */
export function namesOf(ids, people) {
  const names = new Map(people.toReversed().map(({ id, name }) => [id, name]))
  return ids.map((id) => names.get(id) ?? '?')
}
