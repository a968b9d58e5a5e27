/*
 * Checks the page and the stylesheets beside it as plain text, without a browser: a labelled
 * field, a real button, a picture with its size, and a hint with enough contrast.
 */
import assert from 'node:assert/strict'
import { readdirSync } from 'node:fs'
import { text } from '../kit.js'

const page = text('index.html')
const styles = readdirSync('.')
  .filter((file) => file.endsWith('.css'))
  .map(text)
/**
 * Joined, so that the rule for the hint may stand in the page or in a stylesheet.
 */
const style = [page, ...styles].join('\n')
assert.match(page, /<label\b|<input[^>]*aria-label/, 'the field has a label')
assert.match(page, /<button\b|<input[^>]*type="submit"/, 'the form is sent with a real button')
// Two lookaheads from the same place let width and height come in either order.
assert.match(page, /<img\b(?=[^>]*\bwidth=)(?=[^>]*\bheight=)/, 'the picture keeps its place while it loads')

/** @param {string} hex */
function brightness(hex) {
  // Short colours have their digits doubled, so abc becomes aabbcc.
  const full = hex.length === 3 ? hex.replace(/./g, '$&$&') : hex
  const [r = 0, g = 0, b = 0] = (full.match(/../g) ?? [])
    .map((part) => Number.parseInt(part, 16) / 255)
    .map((part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4))
  // Relative luminance as WCAG defines it, from 0 for black to 1 for white.
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}
const hint = /\.hint\s*\{[^}]*\bcolor:\s*#([\da-f]{3}(?:[\da-f]{3})?)\b/i.exec(style)?.[1]
// The 1.05 is white's luminance plus 0.05, so this is the contrast against white. #767676 gives
// about 4.54 and passes, #777 about 4.48 and fails. Without a hex colour for the hint nothing is
// checked.
if (hint) assert.ok(1.05 / (brightness(hint) + 0.05) >= 4.5, 'the hint can be read')
