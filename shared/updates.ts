/** Stands for the address that the product's website will have. Nobody can own a name that ends like this. */
export const OFFICIAL_FEED = 'https://varova.invalid/updates/'

const LOOPBACK = ['127.0.0.1', 'localhost', '[::1]']

/** The address as it was typed; empty when no program may be fetched from there. */
export function sanitizeFeedUrl(raw: string): string {
  const text = raw.trim()
  if (!URL.canParse(text)) return ''
  const { protocol, hostname, username, password } = new URL(text)
  if (username || password) return ''
  return protocol === 'https:' || (protocol === 'http:' && LOOPBACK.includes(hostname)) ? text : ''
}
