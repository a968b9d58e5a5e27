/* The places on the web that the program itself knows. */

/** The search engine's full page of results, and the lean one for when that fails. */
export const SEARCH_PAGES = [
  'https://html.duckduckgo.com/html/',
  'https://lite.duckduckgo.com/lite/',
] as const

export const IMAGE_LIBRARY = { name: 'openverse.org', api: 'https://api.openverse.org' }

export const EXAMPLE_PAGE = 'https://nodejs.org/api/fs.html'
export const EXAMPLE_PDF = 'https://example.com/report.pdf'
