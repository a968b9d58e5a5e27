import { escapeHtml } from '../../../../shared/base/text.ts'
import { markdownToHtmlHtml } from '../markdown/html.ts'
import { withoutTitle } from '../markdown/title.ts'
import { documentDirection } from '../text.ts'

export interface PageSource {
  /** Markdown, or markup with `isHtml`. */
  body: string
  title: string
  isHtml: boolean
  isRtl: boolean
}

/** The document as a page of markup: as a file of its own, or to be printed. */
export function pageOf({ body, title, isHtml, isRtl }: PageSource, isPrinted: boolean): string {
  const direction = documentDirection(isHtml ? withoutTags(body) : body, isRtl)
  const head = [
    isPrinted && `<meta http-equiv="Content-Security-Policy" content="${POLICY}">`,
    '<meta charset="utf-8">',
    `<title>${escapeHtml(title) || 'Document'}</title>`,
    isPrinted && `<style>${docPrintCss(direction === 'rtl')}</style><style>${SETTING_CSS}</style>`,
  ]
  const attributes = direction === 'rtl' ? ' dir="rtl" lang="ar"' : ''
  const content = isHtml ? body : titled(body, title)
  return `<!doctype html><html${attributes}><head>${head.filter(Boolean).join('')}</head><body>${content}</body></html>`
}

const titled = (body: string, title: string): string =>
  (title ? `<h1>${escapeHtml(title)}</h1>\n` : '') + markdownToHtmlHtml(withoutTitle(body, title))

const withoutTags = (html: string): string =>
  html.replace(/<(style|script)\b.*?<\/\1\s*>/gis, ' ').replace(/<[^>]*>/g, ' ')

/** Markup that a model has written must not read what this machine alone can reach. */
const POLICY =
  "default-src 'none'; img-src https: data:; style-src 'unsafe-inline' https:; font-src https: data:"

export const docPrintCss = (isRtl = false): string =>
  isRtl ? `${PRINT_CSS}\nhtml, body { direction: rtl; unicode-bidi: plaintext }` : PRINT_CSS

const PRINT_CSS = `@page { size: A4; margin: 18mm 16mm }
* { box-sizing: border-box }
body { font-family: "Segoe UI", "Noto Sans", "Noto Naskh Arabic", "IBM Plex Sans Arabic", Tahoma, sans-serif; font-size: 11pt; line-height: 1.65; color: #1a1a1a; margin: 0 }
h1 { font-size: 22pt; margin: 0 0 6pt; letter-spacing: -0.01em }
h2 { font-size: 15pt; margin: 18pt 0 6pt; border-bottom: 1.5px solid #d8d2c4; padding-bottom: 3pt }
h3 { font-size: 12.5pt; margin: 12pt 0 4pt }
p { margin: 5pt 0 }
ul, ol { margin: 5pt 0; padding-inline-start: 20pt }
li { margin: 2.5pt 0 }
table { border-collapse: collapse; width: 100%; margin: 8pt 0; font-size: 10pt }
th, td { border: 1px solid #c9c2b2; padding: 4.5pt 7pt; text-align: start; vertical-align: top }
th { background: #f0ede4; font-weight: 600 }
tr:nth-child(even) td { background: #faf8f2 }
code { font-family: Consolas, "JetBrains Mono", monospace; font-size: 9.5pt; background: #f2efe6; padding: 1pt 4pt; border-radius: 3pt }
pre { background: #f6f4ec; border: 1px solid #e2ddcf; border-radius: 6pt; padding: 8pt 10pt; overflow-x: hidden; white-space: pre-wrap; word-wrap: break-word }
pre code { background: none; padding: 0; font-size: 9pt }
blockquote { margin: 6pt 0; padding: 4pt 12pt; border-inline-start: 3px solid #a7c080; color: #444; background: #fafaf5 }
hr { border: none; border-top: 1px solid #d8d2c4; margin: 14pt 0 }
a { color: #2e5d4b; text-decoration: none }
img { max-width: 100% }
strong { font-weight: 650 }
html[dir="rtl"], body[dir="rtl"] { direction: rtl; unicode-bidi: plaintext }
body[dir="rtl"] p, body[dir="rtl"] li, body[dir="rtl"] h1, body[dir="rtl"] h2, body[dir="rtl"] h3, body[dir="rtl"] td, body[dir="rtl"] th { text-align: right }
body { font-family: "Cairo", "Noto Naskh Arabic", "IBM Plex Sans Arabic", "Segoe UI", Tahoma, Arial, sans-serif }`

/**
 * Each block reads in the direction of its own words, code from the left, and no heading is left alone at the foot of a
 * page. The markup begins each code block with a line break, which nobody should see.
 */
const SETTING_CSS = `h1, h2, h3, h4, h5, h6, p, li, td, th, blockquote { unicode-bidi: plaintext }
li, td, th { text-align: -webkit-match-parent }
pre, code { direction: ltr; unicode-bidi: isolate }
pre { text-align: left }
pre code { display: block; margin-top: -1.65em }
h1, h2, h3, h4 { break-after: avoid }
tr, blockquote { break-inside: avoid }`
