/*
 * Checks by patterns in the page's sources that it is ready for Arabic: texts, direction,
 * language, styles and the path.
 */
import assert from 'node:assert/strict'
import { text } from '../kit.js'

const page = text('index.html')
const style = text('style.css')
const script = text('page.js')
const all = page + style + script
assert.match(all, /[\u0621-\u064A]{3}/, 'there are Arabic texts')
assert.match(script + page, /\bdir\b/, 'the page gets a direction')
assert.match(script + page, /\.lang\s*=|['"]lang['"]\s*,/, 'the page says its language')
const sided = /(?:margin|padding|border)-(?:left|right)|text-align:\s*(?:left|right)|[{;\s](?:left|right)\s*:/
// Rules under `[dir…]` are cut out first, as naming a side is allowed there.
assert.doesNotMatch(style.replace(/\[dir[^{]*\{[^}]*\}/g, ''), sided, 'styles name no side')
const isolated = /<bdi|dir="(?:ltr|auto)"[^>]*>\s*\/srv|unicode-bidi:\s*(?:isolate|plaintext)|\u2066/
assert.match(all, isolated, 'the path is isolated')
