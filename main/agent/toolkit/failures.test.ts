/*
 * Pins the texts that a model gets when a tool fails: file-system errors explained, error messages
 * cut to one line, and the advice that the two wrappers append.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { fail, ok } from './context.ts'
import { coreFail, errLine, fsFault, lspAssisted, pathAssisted } from './failures.ts'

test('a file that is missing is explained', async () => {
  // A real failed read supplies the ENOENT code by which fsFault picks its text.
  const error = await readFile('/no/such').catch((thrown: unknown) => thrown)
  const { what, fix } = fsFault(error, '/no/such', 'read')
  expect(coreFail('read_file', what, fix, 'note').output).toBe(
    'read_file: path does not exist: /no/such (ENOENT). Fix: check the exact name with list_dir or glob_files, create the file if it is meant to exist, then retry.\nnote',
  )
  // Without a known code the general wording is used, with only the first line of the message.
  expect(fsFault(new Error('odd\nstack'), '/x', 'list').what).toBe('cannot list /x: odd')
})

test.each([
  [new TypeError('TypeError: x is odd\r\n at y'), 'x is odd'],
  [new Error('SyntaxError: x'), 'SyntaxError: x'],
  ['x'.repeat(300), 'x'.repeat(240)],
])('the line of an error is short', (error, line) => {
  // SyntaxError stays because only Error, TypeError and RangeError are stripped.
  expect(errLine(error)).toBe(line)
})

test('assisted tools end their failures with what to do', async () => {
  const output = async (pending: Promise<{ output: string }>) => (await pending).output
  // A success passes unchanged, even if its text looks like a failure.
  expect(await output(pathAssisted('notebook_read', Promise.resolve(ok('not found'))))).toBe('not found')
  expect(await output(pathAssisted('notebook_read', Promise.resolve(fail('cell not found'))))).toContain(
    '\nFix: ',
  )
  expect(await output(pathAssisted('notebook_read', Promise.resolve(fail('not found. Fix: x'))))).toBe(
    'not found. Fix: x',
  )
  // The word "exited" selects the install advice.
  expect(await output(lspAssisted('lsp_hover', Promise.reject(new Error('server exited'))))).toMatch(
    /^lsp_hover failed: server exited\nFix: install the matching language server/,
  )
})
