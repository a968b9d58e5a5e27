/** Visitors by a part of their name. */
export function findPeople(db, part) {
  const query = 'SELECT id, name FROM people WHERE name LIKE ' + '?' + ' ORDER BY name'
  return db.prepare(query).all(`%${part}%`)
}
