/*
 * Checks what the readers behind the setting fields make of stored values, and what changeOf
 * writes for the switch that approves edits. One helper feeds a raw value and a set of settings to
 * a field's reader; the tables hold the expected meanings. The last test goes the full way round:
 * change, merge, then read back through readField.
 */
import { expect, test } from 'vitest'
import { changeOf, readField } from './field.ts'
import { fields as f } from './fields.ts'
import type { Reader } from './readers.ts'
import { type AppSettings, DEFAULT_SETTINGS } from './settings.ts'

/**
 * The stored value goes in directly, while the settings serve readers whose missing value depends
 * on another member, as codeSize does with fontSize.
 */
const meant = (of: { reader: Reader<unknown> }, stored: unknown, settings: Partial<AppSettings> = {}) =>
  of.reader.read(stored, { ...DEFAULT_SETTINGS, ...settings })

test.each([
  ['a number between two steps', f.codeSize, 9.6, 10],
  ['one beyond the range', f.codeSize, 30, 22],
  ['none', f.codeSize, undefined, 13],
  ['text in place of a number', f.scrollback, '5000', 1000],
  ['a zoom beyond the range, as stored', f.interfaceZoom, 2, 2],
  ['an unknown tab size', f.tabSize, 3, 2],
  ['an unknown shell', f.shell, 'fish', 'default'],
  ['an unknown guard', f.terminalGuard, 'strict', 'on'],
  ['a speed that is no option', f.motionSpeed, 2, null],
  ['no speed', f.motionSpeed, undefined, 1],
  ['a switch that is on unless it was switched off', f.autoDetect, undefined, true],
  ['a switch that only true switches on', f.minimap, 'yes', false],
])('%s', (_what, of, stored, expected) => {
  expect(meant(of, stored)).toBe(expected)
})

test('the editor takes the common font size until it has its own', () => {
  expect(meant(f.codeSize, undefined, { fontSize: 16 })).toBe(16)
})

test.each([
  ['default', true, 'autoEdit'],
  ['autoEdit', false, 'default'],
  ['fullAccess', false, 'default'],
  ['plan', false, 'plan'],
] as const)('in the mode %s, edits unasked: %s makes it %s', (permissionMode, edits, mode) => {
  // The flag starts as the opposite of what is asked for, so the final check cannot pass just
  // because the wanted value was already stored.
  const settings = { ...DEFAULT_SETTINGS, permissionMode, autoApproveEdits: !edits }
  const changed = { ...settings, ...changeOf(f.autoApproveEdits, settings, edits) }
  expect(changed.permissionMode).toBe(mode)
  expect(readField(f.autoApproveEdits, changed)).toBe(edits)
})
