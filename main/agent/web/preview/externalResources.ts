/** How an address elsewhere begins. */
const AWAY = String.raw`\s*["']?\s*(?:https?:)?//`

/** Whatever makes a page load more than itself. No pattern runs past the next tag. */
const LOADS = [
  /<script[\s/](?:[^<>]*[^<>\w-])?src\s*=/i,
  new RegExp(`<link[\\s/][^<>]*href\\s*=${AWAY}`, 'i'),
  new RegExp(`(?<![\\w-])(?:src|srcset|poster)\\s*=${AWAY}`, 'i'),
  /<(?:iframe|embed|object)\b/i,
  new RegExp(`@import\\s*(?:url\\()?${AWAY}`, 'i'),
]

/** Whether a page needs more than itself, also where it writes an address in figures. */
export function loadsFromElsewhere(html: string): boolean {
  const plain = html
    .replace(/&#(?:x([\da-f]+)|(\d+));?/gi, (reference, hex, decimal) => {
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
      return code <= 0x10ffff ? String.fromCodePoint(code) : reference
    })
    .replace(/&sol;/gi, '/')
    .replace(/&colon;/gi, ':')
  return LOADS.some((load) => load.test(plain))
}
