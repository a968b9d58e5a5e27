import { createHash } from 'node:crypto'
import { pageScript } from '../../../platform/pageScript.ts'
import { REMOTE_ERROR_TEXT } from '../errorTexts.ts'
import draw from './draw.js?raw'
import styles from './phone.css?raw'
import body from './phone.html?raw'
import phone from './phone.js?raw'
import words from './words.js?raw'

export interface PhonePage {
  html: string
  /** Its `content-security-policy`: the page runs its own script, and reaches nobody but the desktop. */
  policy: string
}

let page: PhonePage | undefined

/** The page for a phone, in one piece. */
export function phonePage(): PhonePage {
  page ??= putTogether()
  return page
}

function putTogether(): PhonePage {
  // In a script, a "<" of the data could end it.
  const errorTexts = JSON.stringify(REMOTE_ERROR_TEXT).replaceAll('<', '\\u003c')
  const script = pageScript([words, draw, phone], `openPhone(${errorTexts})`)
  const html = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover, interactive-widget=resizes-content">
<meta name="theme-color" content="#0a0e14">
<meta name="theme-color" media="(prefers-color-scheme: light)" content="#ffffff">
<title>VAVEDI Remote</title>
<style>${styles}</style>
</head>
<body>
${body}<script>${script}</script>
</body>
</html>
`
  const policy = [
    "default-src 'none'",
    "connect-src 'self'",
    `script-src '${hashOf(script)}'`,
    `style-src '${hashOf(styles)}'`,
    "frame-ancestors 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ')
  return { html, policy }
}

const hashOf = (text: string): string => `sha256-${createHash('sha256').update(text).digest('base64')}`
