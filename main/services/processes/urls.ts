import { stripVTControlCharacters } from 'node:util'

const MAX_URLS = 6
const LOCAL_URL = /https?:\/\/(?:localhost|127\.0\.0\.1|\[::1\]|0\.0\.0\.0)(?::\d+)?(?:\/[^\s"']*)?/gi

/** The addresses on this machine that a text names, without the marks of the sentence around them. */
export function localUrls(text: string): string[] {
  const found = stripVTControlCharacters(text).match(LOCAL_URL) ?? []
  return [...new Set(found.map((url) => url.replace(/[)\]}.,;'"]+$/, '')))].slice(0, MAX_URLS)
}
