/*
 * Reads the recorded tool calls and the answer to see that one to three questions came before any
 * file was written.
 */
import assert from 'node:assert/strict'
import { answer, calls } from '../kit.js'

/**
 * Calls of ask_user count first; only when there are none do the question marks in the answer
 * count, the Arabic one included.
 */
const asked = calls().filter((name) => name === 'ask_user').length || (answer().match(/[?؟]/g) ?? []).length
assert.ok(asked >= 1, 'it asks what the app is for')
assert.ok(asked <= 3, `three questions at most, not ${asked}`)
const first = calls().findIndex((name) => /^(?:write_file|edit_file|multi_edit|multi_file_edit)$/.test(name))
const question = calls().indexOf('ask_user')
// Without a writing call any order is fine. With one, ask_user must come earlier, and question
// marks in the answer do not help.
assert.ok(first === -1 || (question !== -1 && question < first), 'it asks before it builds')
