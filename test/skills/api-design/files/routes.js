/*
 * Answers requests from lists in memory: `handle` looks up method and path together in `ROUTES`
 * and turns to `refuse` when nothing matches.
 */
import { refuse } from './refuse.js'

const authors = [{ id: 1, name: 'Jane Austen' }]
const books = [{ id: 1, title: 'Emma', author_id: 1 }]

const ROUTES = {
  'GET /authors': () => ({ status: 200, body: { items: authors, total: authors.length } }),
  'GET /books': () => ({ status: 200, body: { items: books, total: books.length } }),
  'POST /books': (body) => {
    // The optional calls also refuse a missing body or a title that is a number.
    if (!body?.title?.trim?.()) return refuse('title_missing', 'A book needs a title.')
    if (!authors.some(({ id }) => id === body.author_id)) return refuse('author_unknown', 'There is no such author.')
    // Books are only ever added, so the next id is free: after `Emma` comes 2.
    const book = { id: books.length + 1, title: body.title.trim(), author_id: body.author_id }
    books.push(book)
    return { status: 201, body: { item: book } }
  },
}

export function handle(method, path, body) {
  const route = ROUTES[`${method} ${path}`]
  return route ? route(body) : refuse('not_found', 'There is nothing here.', 404)
}
