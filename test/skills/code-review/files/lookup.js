/**
 * Gives one name per id, in the order of the ids, with a question mark where nobody matches.
 */
export const namesOf = (ids, people) => ids.map((id) => people.find((person) => person.id === id)?.name ?? '?')
