/*
 * Runs the page's file operations on real folders and pins down the message of each refusal.
 * Before every test a new temporary folder becomes the confined workspace, and `at` turns a bare
 * name into a path in it. Expected errors are either a bare code or a longer text behind a prefix,
 * as `shaped` leaves them.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { setConfineRoot } from '../roots.ts'
import { createDir, createFile, deletePath, MAX_FILE_BYTES, readFile, renamePath } from './operations.ts'

let ws: string
const at = (name: string) => join(ws, name)

beforeEach(() => {
  ws = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  setConfineRoot(ws)
})

test('reading tells why a file cannot be shown', async () => {
  mkdirSync(at('folder'))
  symlinkSync('/etc/hosts', at('link'))
  writeFileSync(at('big'), 'x'.repeat(MAX_FILE_BYTES + 1))
  writeFileSync(at('largest'), 'x'.repeat(MAX_FILE_BYTES))
  writeFileSync(at('utf16'), Buffer.from('text', 'utf16le'))
  execFileSync('mkfifo', [at('pipe')])

  await expect(readFile(at('folder'))).rejects.toThrow(/^IS_A_DIRECTORY$/)
  // By its text the link lies in the workspace; only its real path shows that it leads out.
  await expect(readFile(at('link'))).rejects.toThrow(/^READ_OUTSIDE_WORKSPACE$/)
  await expect(readFile(at('big'))).rejects.toThrow(/^FILE_TOO_LARGE$/)
  await expect(readFile(at('utf16'))).rejects.toThrow(/^BINARY_FILE$/)
  await expect(readFile(at('pipe'))).rejects.toThrow(/^READ_FAILED: not a regular file/)
  await expect(readFile(at('MISSING_FILE'))).rejects.toThrow(/^READ_FAILED: ENOENT/)
  // The limit itself still passes: 2,097,152 bytes are read, one more is refused.
  expect(await readFile(at('largest'))).toHaveLength(MAX_FILE_BYTES)
})

test('nothing that exists is replaced by creating or renaming', async () => {
  await createFile(at('a'), 'a')
  await createFile(at('b'), 'b')
  await createDir(at('folder'))
  // The second call succeeds because a recursive `mkdir` accepts a folder that is there, though
  // not a file.
  await createDir(at('folder'))
  await expect(createFile(at('a'), 'new')).rejects.toThrow(/^CREATE_FAILED: EEXIST/)
  await expect(createDir(at('a'))).rejects.toThrow(/^MKDIR_FAILED: EEXIST/)
  // The system's own rename could replace `b` without a word, so `isTaken` has to look first.
  await expect(renamePath(at('a'), at('b'))).rejects.toThrow(/^RENAME_FAILED: EEXIST/)
  await expect(renamePath(at('a'), at('folder'))).rejects.toThrow(/^RENAME_FAILED: EEXIST/)
  await expect(renamePath(at('a'), at('a'))).rejects.toThrow(/^RENAME_SAME_PATH$/)
  await renamePath(at('a'), at('new/A'))
  expect([readFileSync(at('new/A'), 'utf8'), readFileSync(at('b'), 'utf8')]).toEqual(['a', 'b'])
})

test('deleting takes folders whole, misses nothing, and spares the root', async () => {
  await createFile(at('folder/sub/file'), '')
  await deletePath(at('folder'))
  await deletePath(at('folder'))
  setConfineRoot(null)
  // Refused before the guards are asked, which without a workspace would let `/` through.
  await expect(deletePath('/')).rejects.toThrow(/^REFUSING_TO_DELETE_ROOT$/)
  await expect(deletePath('')).rejects.toThrow(/^PATH_REQUIRED$/)
})
