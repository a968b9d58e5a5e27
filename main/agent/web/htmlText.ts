/** What is done to a page until only its text is left, in this order. */
const STEPS: [found: RegExp, becomes: string][] = [
  ...elements('script', 'style', 'noscript', 'template', 'svg', 'form'),
  [/<!--[\s\S]*?-->/g, ' '],
  ...elements('nav', 'header', 'footer', 'aside'),
  // The beginning of a name is enough, so `pre` ends a line too; the cells of a table stay on one.
  [/<\/?(?:p|div|section|article|br|li|tr|h[1-6]|blockquote|table|ul|ol|dd|dt)[^>]*>/gi, '\n'],
  [/<[^>]*>/g, ' '],
  [/&nbsp;/gi, ' '],
  [/&amp;/gi, '&'],
  [/&lt;/gi, '<'],
  [/&gt;/gi, '>'],
  [/&quot;/gi, '"'],
  [/&#39;/g, "'"],
  [/[ \t]+/g, ' '],
  [/(?<!\s)\s*\n\s*/g, '\n'],
]

/** A page as plain text, a line for each block, with its title on top. */
export function htmlToText(html: string): string {
  const text = STEPS.reduce((rest, [found, becomes]) => rest.replace(found, becomes), html).trim()
  const title = /<title(?:\s[^>]*)?>([\s\S]*?)<\/title\s*>/i.exec(html)?.[1]?.trim()
  return title ? `TITLE: ${title}\n\n${text}` : text
}

/** For bodies whose type leaves it open. */
export const looksLikeHtmlDocument = (text: string): boolean =>
  /<\s*(?:!doctype|html|head|body|title)\b/i.test(text.slice(0, 4_096))

function elements(...names: string[]): [RegExp, string][] {
  return names.map((name) => [new RegExp(`<${name}(?=[\\s>])[\\s\\S]*?</${name}\\s*>`, 'gi'), ' '])
}
