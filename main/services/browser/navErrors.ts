/** Words of an error that belong together, what they mean, and what helps. The first that fits counts. */
const FAMILIES: readonly (readonly [codes: readonly string[], what: string, fix: string])[] = [
  [
    ['ERR_NAME_NOT_RESOLVED', 'ERR_NAME_RESOLUTION_FAILED', 'ERR_DNS'],
    'DNS resolution failed — the hostname does not exist or DNS is down',
    'Check the URL spelling and your connection, or use web_fetch with a known URL.',
  ],
  [
    ['ERR_TIMED_OUT', 'ERR_CONNECTION_TIMED_OUT'],
    'the connection timed out — the server did not respond in time',
    'Check the site is up and retry, or use web_fetch with a known URL.',
  ],
  [
    ['ERR_CERT', 'ERR_SSL', 'ERR_BAD_SSL'],
    'TLS certificate verification failed — the site presents an invalid or self-signed certificate',
    'Use the official https URL; do not disable TLS verification.',
  ],
  [
    ['ERR_CONNECTION_REFUSED'],
    'connection refused — no service is listening on that host/port',
    'Check the scheme/port and that the server is running, then retry.',
  ],
  [
    ['ERR_INTERNET_DISCONNECTED', 'ERR_NETWORK_CHANGED', 'ERR_ADDRESS_UNREACHABLE', 'ERR_NETWORK'],
    'the network is unreachable from this machine',
    'Check connectivity/VPN, then retry.',
  ],
  [
    ['ERR_BLOCKED_BY', 'ERR_UNSAFE', 'ERR_ACCESS_DENIED'],
    'the navigation was blocked by a security policy',
    'Use a public http(s) URL, or read it with web_fetch instead.',
  ],
]

/** Why the browser has no page for an address, and what to do. */
export function explainNavError(errorText: string, url: string): string {
  // The codes in the table are upper case and the search minds case, so the text is raised first.
  const code = errorText.toUpperCase()
  // A code may stand anywhere in the text, and a short one covers its longer forms:
  // net::ERR_CERT_DATE_INVALID contains ERR_CERT and gets the TLS advice. Widening a code in an
  // earlier family can therefore take errors away from a later one.
  const family = FAMILIES.find(([codes]) => codes.some((one) => code.includes(one)))
  // Has the shape of a table row, so both cases unpack alike. net::ERR_CONNECTION_RESET fits no
  // family and lands here, quoted in its own spelling; an empty text reads as an unknown browser
  // error.
  const [, what, fix] = family ?? [
    [],
    `the browser could not load the page (${errorText || 'unknown browser error'})`,
    'Verify the URL, then retry or use web_fetch with a known URL.',
  ]
  return `Navigation to ${url} failed: ${what}. Fix: ${fix}`
}
