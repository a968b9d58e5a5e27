/*
 * Cuts the section for 2.0 out of the changelog and checks what it names and in which order.
 */
import assert from 'node:assert/strict'
import { text } from '../kit.js'

/**
 * The section ends at the heading with 1.4, so a new entry placed below the old one is not found.
 */
const entry = /^## [^\n]*2\.0[^\n]*\n(.*?)^## [^\n]*1\.4/ms.exec(text('CHANGELOG.md'))?.[1]
assert.ok(entry, 'the entry stands above the last one')
/**
 * Bullets and numbered lines count here, so an introduction may stand before the breaking change.
 */
const lines = entry.split('\n').filter((line) => /^\s*(?:[-*]|\d+\.)\s/.test(line))
assert.match(lines[0] ?? '', /--(?:out|target)\b/, 'what breaks stands first')
assert.match(entry, /--out\b/, 'it names the old option')
assert.match(entry, /--target\b/, 'it names the new option')
assert.match(entry, /semicolon|;/i, 'it names what is new')
