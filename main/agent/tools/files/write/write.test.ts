/*
 * Runs the file-editing tools end to end against a workspace of real files: each test fills a
 * workspace, invokes tools by name through `call`, and checks the answer together with what is on
 * disk. `asked` collects the approval requests, so a test can also show that a call failed before
 * anybody was asked. What counts as read belongs to the session, so the order of the calls within
 * a test matters: a read or a write decides whether the next edit is let through.
 */
import { createHash } from 'node:crypto'
import { symlinkSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { toolWorkspace } from '../../../../../test/support/toolWorkspace.ts'
import { turnWroteFiles } from '../../../../services/turnWrites.ts'
import { createRunGates } from '../../../gates/runGates.ts'
import { clearGuard } from '../../../toolkit/files/readGuard.ts'

const TEXT = 'begin\n        x = 1\nend\n'

test('a file is edited once it was read, also with other blanks', async () => {
  const { call, at, text, ctx } = toolWorkspace({ 'a.txt': TEXT })
  const edit = () => call('edit_file', { path: 'a.txt', old_string: '  x  =  1', new_string: '  x = 2' })
  expect(await edit()).toEqual({ ok: false, output: expect.stringContaining('READ_BEFORE_EDIT') })
  await call('read_file', { path: 'a.txt', limit: 1 })
  expect(await edit()).toEqual({
    ok: true,
    output: `Edited 1 occurrence(s) in ${at('a.txt')} (lines 2) [matched with normalized tolerance]`,
  })
  expect(text('a.txt')).toBe('begin\n        x = 2\nend\n')

  // The edit that succeeded does not outlast this: with the guard cleared, the refusal is about
  // reading, not about an old text that is gone by now.
  clearGuard(ctx.sessionId)
  expect((await edit()).output).toContain('READ_BEFORE_EDIT')
})

test('a file that changed since it was read has to be read again; its own the agent may edit', async () => {
  const { call, put } = toolWorkspace({ 'a.txt': 'one' })
  const edit = (path: string) => call('edit_file', { path, old_string: 'one', new_string: 'two' })
  await call('read_file', { path: 'a.txt' })
  put('a.txt', 'one more')
  expect((await edit('a.txt')).output).toContain('STALE_READ')

  await call('write_file', { path: 'b.txt', content: 'one' })
  // The same outside change as for a.txt, but this file came from write_file in the same session,
  // so the edit goes through on the current content.
  put('b.txt', 'one more')
  expect(await edit('b.txt')).toMatchObject({ ok: true })
})

test('an edit that fits nowhere names the nearest lines', async () => {
  const { call, at, text } = toolWorkspace({ 'a.txt': TEXT })
  await call('read_file', { path: 'a.txt' })
  const { output } = await call('edit_file', { path: 'a.txt', old_string: 'y += 15;', new_string: 'z' })
  expect(output).toBe(
    `edit_file: old_string not found in ${at('a.txt')}. Closest line in the current file: line 2: "x = 1". Fix: re-read ${at('a.txt')} with read_file and copy old_string EXACTLY from the current content (include unique surrounding lines if needed), then retry once.`,
  )
  expect(text('a.txt')).toBe(TEXT)
})

test('a text that does not parse is not written, and nobody is asked', async () => {
  const { call, asked, at, text } = toolWorkspace({ 'c.json': '{}' })
  // The comma before the brace is what JSON does not allow. The file keeps its old text, and the
  // empty `asked` shows that the check comes before the card.
  const { output } = await call('write_file', { path: 'c.json', content: '{"a":1,}' })
  expect(output).toMatch(
    /^write_file blocked — JSON parse failed after this edit: .* The file was NOT saved\.$/,
  )
  expect([text('c.json'), asked]).toEqual(['{}', []])
  // Markup in a .js file must get past the syntax check. It is 32 characters of ASCII, hence 32
  // bytes, and the folders src/new are made on the way.
  const markup = 'export const view = <p>Hello</p>'
  expect(await call('write_file', { path: 'src/new/view.js', content: markup })).toEqual({
    ok: true,
    output: `Wrote 32 bytes to ${at('src/new/view.js')}`,
  })
  // The first request on record belongs to this second write, as the blocked one left none.
  expect([text('src/new/view.js'), asked[0]?.title]).toEqual([markup, 'Create file'])
})

test('overwriting an unread file is always asked', async () => {
  const { call, asked } = toolWorkspace(
    { 'a.txt': 'old', 'latin.txt': Buffer.from([0xe4, 10]) },
    { fullAccess: true },
  )
  const write = (path: string) => call('write_file', { path, content: 'new' })
  // The first write makes the file count as read, so the second gets the ordinary card without
  // `force`. Full access does not drop `force` from the card of an unread file.
  await write('a.txt')
  await write('a.txt')
  await call('read_file', { path: 'latin.txt' })
  // Read or not, it cannot be written back as it was.
  await write('latin.txt')
  expect(asked.map(({ title, force }) => [title, force])).toEqual([
    ['Overwrite UNREAD file', true],
    ['Edit file', undefined],
    ['Overwrite UNREAD file', true],
  ])
})

test.each(['a.txt', 'new.txt'])('what the user does to %s while the card is open is kept', async (path) => {
  const { call, ctx, put, text } = toolWorkspace({ 'a.txt': 'old' })
  // The change happens inside the approval, after the tool has looked at the file and before it
  // writes. For new.txt this means that a file appears where there was none, which has to stop the
  // write just as a changed text does.
  ctx.approve = async () => {
    put(path, 'by hand')
    return true
  }
  const { ok, output } = await call('write_file', { path, content: 'new' })
  expect([ok, output]).toEqual([false, expect.stringMatching(/^STALE_READ: /)])
  expect(text(path)).toBe('by hand')
})

test('a refusal leaves everything as it was', async () => {
  // The hint that comes with the refusal is the whole output, so the agent learns the reason
  // instead of a general failure.
  const { call, text } = toolWorkspace({ 'a.txt': 'old' }, { allow: false, denyHint: 'Only reading now.' })
  expect(await call('write_file', { path: 'a.txt', content: 'new' })).toMatchObject({
    ok: false,
    output: 'Only reading now.',
  })
  expect(text('a.txt')).toBe('old')
})

test('texts of other encodings and folders are not edited', async () => {
  const { call, put, at } = toolWorkspace({ 'latin.txt': Buffer.from([0xe4, 10]), 'src/a.txt': '' })
  const edit = (path: string) => call('edit_file', { path, old_string: 'a', new_string: 'b' })
  // The read comes first so that the refusal is about the encoding and not about a missing read.
  await call('read_file', { path: 'latin.txt' })
  expect((await edit('latin.txt')).output).toContain('refusing to edit a binary file')
  expect((await edit('src')).output).toContain('path is a directory, not a file')
  expect((await edit('none.txt')).output).toMatch(/ENOENT.*\n\nPath resolution: "none\.txt" is relative/)
  expect((await call('write_file', { path: 'src', content: '' })).output).toContain('EISDIR')
  // A plain file where the path needs a folder.
  put('file', '')
  expect((await call('write_file', { path: 'file/a.txt', content: '' })).output).toContain('ENOTDIR')
  // By its name etc/new lies in the workspace. It is refused because the link is followed before
  // the place is judged.
  symlinkSync('/etc', at('etc'))
  expect((await call('write_file', { path: 'etc/new', content: '' })).output).toMatch(
    /^PathEscapesWorkspace: /,
  )
})

test('a write is noted where later steps look for it', async () => {
  const latin = Buffer.from([0xe4, 10])
  const { call, ctx, at } = toolWorkspace({ 'a.txt': TEXT, 'latin.txt': latin })
  // The gates have to exist before the writes, since they collect the spans and hashes while the
  // tools run.
  const gates = createRunGates(ctx.sessionId)
  await call('read_file', { path: 'a.txt' })
  expect(turnWroteFiles(ctx.sessionId)).toBe(false)
  await call('edit_file', { path: 'a.txt', old_string: 'end', new_string: 'one\ntwo' })
  for (const path of ['new.txt', 'latin.txt']) await call('write_file', { path, content: 'one\ntwo' })
  // This edit finds nothing to replace, and new.txt keeps the single span [1, 2] from its
  // creation.
  await call('edit_file', { path: 'new.txt', old_string: 'three', new_string: 'four' })
  expect(turnWroteFiles(ctx.sessionId)).toBe(true)
  expect(gates.lineSpans()).toEqual({
    [at('a.txt')]: [[3, 4]],
    [at('new.txt')]: [[1, 2]],
    [at('latin.txt')]: [[1, 2]],
  })
  // The hashes are taken over the bytes that were on disk. For latin.txt a hash of the decoded
  // text would differ.
  const hashOf = (bytes: string | Buffer) => createHash('sha256').update(bytes).digest('hex')
  expect(Object.fromEntries(gates.beforeHashes)).toEqual({
    [at('a.txt')]: hashOf(TEXT),
    [at('new.txt')]: '',
    [at('latin.txt')]: hashOf(latin),
  })
})

test('multi_edit makes all its edits or none', async () => {
  const { call, asked, at, text } = toolWorkspace({ 'a.txt': TEXT })
  await call('read_file', { path: 'a.txt' })
  const edit = (...edits: unknown[]) => call('multi_edit', { path: 'a.txt', edits })
  const first = { old_string: 'begin', new_string: 'start' }
  // This old text exists only after the first edit has turned `begin` into `start`: the edits
  // build on each other in the order given.
  const second = { old_string: 'start\nx  = 1', new_string: 'start\nx = 2' }
  // A bare string has no old_string. The message counts from 0, so the second edit is edits[1].
  expect((await edit(first, 'end')).output).toMatch(/^multi_edit: edits\[1\]: old_string is required\. /)
  // The same edit twice fails the second time, as `begin` is gone from the text in memory, while
  // the file still has it.
  expect((await edit(first, first)).output).toMatch(
    /^multi_edit: edits\[1\]: old_string not found in .* \(after applying earlier edits in this call; nothing was saved\)\. Fix: /,
  )
  expect([text('a.txt'), asked]).toEqual([TEXT, []])
  expect((await edit(first, second)).output).toBe(
    `Applied 2 edit(s) to ${at('a.txt')} (atomic — single write).\nedits[1] matched with normalized tolerance`,
  )
  expect(text('a.txt')).toBe('start\nx = 2\nend\n')
  // Two replacements, one card: the failed calls before it asked for nothing.
  expect(asked).toMatchObject([{ title: 'Multi-edit a.txt', detail: `${at('a.txt')}\n2 replacement(s)` }])
})

test('multi_file_edit writes all its files or none', async () => {
  const { call, asked, at, text, ctx } = toolWorkspace({ 'a.txt': 'one', 'b/c.txt': 'one' })
  const edits = [{ old_string: 'one', new_string: 'two' }]
  const edit = (...paths: string[]) =>
    call('multi_file_edit', { files: paths.map((path) => ({ path, edits })) })
  await call('read_file', { path: 'a.txt' })
  // b/c.txt has not been read, and that holds back a.txt too, which alone could have been edited.
  const { ok, output } = await edit('a.txt', 'b/c.txt')
  expect([ok, output]).toEqual([false, expect.stringMatching(/^files\[1\] .*Nothing was written\.$/)])
  symlinkSync('a.txt', at('link'))
  // An absolute path and a link both lead to a.txt. Were they taken for different files, two sets
  // of edits would start from the same old text and one would be lost.
  for (const again of [at('a.txt'), 'link'])
    expect((await edit('a.txt', again)).output).toContain('files[1]: duplicate path')
  expect([text('a.txt'), asked]).toEqual(['one', []])

  await call('read_file', { path: 'b/c.txt' })
  const approve = ctx.approve
  ctx.approve = async (request) => {
    // Only the second file changes while the card is open. That a.txt still says `one` shows that
    // the files are compared before the first of them is written.
    writeFileSync(at('b/c.txt'), 'by hand')
    return approve(request)
  }
  expect((await edit('a.txt', 'b/c.txt')).output).toMatch(/^STALE_READ: /)
  expect(text('a.txt')).toBe('one')

  ctx.approve = approve
  await call('read_file', { path: 'b/c.txt' })
  writeFileSync(at('b/c.txt'), 'one')
  await call('read_file', { path: 'b/c.txt' })
  expect(await edit('a.txt', 'b/c.txt')).toEqual({
    ok: true,
    output: `multi_file_edit: 2/2 file(s) written atomically.\n  ✓ ${at('a.txt')}\n  ✓ ${at('b/c.txt')}`,
  })
  expect([text('a.txt'), text('b/c.txt')]).toEqual(['two', 'two'])
  // The last request is the one that went through; the stale attempt passed its own on to
  // `approve` as well. For several files, newText is a JSON list of paths and texts.
  expect(JSON.parse(asked.at(-1)?.payload.newText ?? '')).toEqual([
    { path: at('a.txt'), text: 'two' },
    { path: at('b/c.txt'), text: 'two' },
  ])
})
