/*
 * Runs the four helpers of this folder on small inputs made by hand: mentions, change digests,
 * hand-off cards and recovery hints. Most checks compare the finished text line by line, so a
 * change of wording or order in a renderer shows up here. Nothing is read from disk: the files,
 * the symbol index and the tool outputs are all handed in.
 */
import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { digestFileChanges } from './changes.ts'
import { formatAgentHandoff, parseAgentHandoff } from './handoff.ts'
import { renderMentionContext, resolveContextMentions } from './mentions.ts'
import { errorRecoveryHint } from './recovery.ts'

const workspace = resolve('/ws')
/**
 * Paths are resolved as the platform does it and then written with "/", as the renderer writes
 * them, so the expected lines also hold on Windows.
 */
const place = (path: string) => resolve(workspace, path).replaceAll('\\', '/')

test('mentions become files, folders and symbols, or say why not', () => {
  const files = ['Src/login.py', resolve(workspace, 'api/login.py'), './api/users.py', '../secret.py']
  const definition = { name: 'Total', path: 'api/users.py', line: 3, endLine: 9, signature: 'def  total():' }
  // The empty hit has no name and must lose to the real one, whose "Total" matches "total" because
  // case is ignored.
  const index = { findDefinitions: (name: string) => (name === 'total' ? [{}, definition] : []) }
  const prompt =
    'See @src/login.py, @login.py, @users.py, @src/, @total and @total, not @gone/ or @secret.py.'
  const resolution = resolveContextMentions(prompt, { workspace, files, index })
  expect(renderMentionContext(resolution).split('\n')).toEqual([
    '[Context mentions]',
    `- file: Src/login.py → ${place('Src/login.py')}`,
    '! ambiguous: @login.py — 2 files share this name; candidates: api/login.py, Src/login.py',
    `- file: api/users.py → ${place('api/users.py')}`,
    `- folder: Src/ → ${place('Src')} (1 file(s) under this folder)`,
    '- symbol: total → api/users.py:3-9 — def total():',
    '! unresolved: @gone/ — no indexed file under this folder',
    '! unresolved: @secret.py — no matching file, folder or symbol in the provided context',
  ])
  expect(resolution).toMatchObject({ resolved: 4, unresolved: 3, truncated: false })
})

test('a prompt with too many mentions says so', () => {
  const prompt = Array.from({ length: 40 }, (_, index) => `@file${index}`).join(' ')
  const resolution = resolveContextMentions(prompt, { workspace })
  // Only the usual 32 of the 40 are looked at, and without files or an index none of them
  // resolves.
  expect(resolution).toMatchObject({ unresolved: 32, truncated: true })
  expect(renderMentionContext(resolution)).toContain('! truncated: mention cap reached')
})

/**
 * The second file has no "diff --git" line and a space in its name, so its path must come whole
 * from the "+++" line.
 */
const DIFF = `diff --git a/src/a.ts b/src/a.ts
--- a/src/a.ts
+++ b/src/a.ts
@@ -1,2 +1,2 @@
-const a = 1
+const a = 2
 export { a }
--- /dev/null
+++ b/new file.txt
@@ -0,0 +1 @@
+hello`

test('tool results become one list of changes', () => {
  // The failed edit names src/a.ts by its absolute path and must land in the entry that the patch
  // has made. The command names no file, so its failure becomes an error.
  const digest = digestFileChanges(
    [
      { tool: 'apply_patch', output: DIFF },
      { tool: 'edit_file', file: resolve(workspace, 'src/a.ts'), ok: false, output: '\nno match\n' },
      { tool: 'write_file', output: 'Wrote docs/b.md' },
      { tool: 'run_command', ok: false, output: '' },
    ],
    { workspace, maxSample: 1 },
  )
  // With one sample line allowed, src/a.ts is cut at its second change, which also ends the
  // sampling for new file.txt.
  expect(digest.markdown.split('\n')).toEqual([
    '## Changes (3 files, +2 -1)',
    '- `docs/b.md` — write_file: +0 -0 (0 hunks)',
    '- `new file.txt` — apply_patch: +1 -0 (1 hunk)',
    '- `src/a.ts` — edit_file: +1 -1 (1 hunk) [FAILED]',
    '  - const a = 1',
    '  … [sample truncated]',
    '  ! no match',
    '- ! run_command: tool reported failure',
  ])
  // The two failures are src/a.ts and the command.
  expect(digest).toMatchObject({ clean: false, truncated: false, totals: { failed: 2 } })
  expect(digestFileChanges([])).toMatchObject({ files: [], markdown: '', clean: true })
})

test('a hand-off card is read as it was written', () => {
  // The summary holds the end mark in the middle of a line, where it must not end the card. Empty
  // fields travel as "(none)" and come back empty.
  const card = {
    role: 'explore',
    status: 'done',
    summary: 'Ends with === END HANDOFF ===',
    id: '',
    label: 'Find the bug',
    files: ['a.ts', 'b.ts'],
    verified: [],
    unverified: ['speed'],
    tests: 'npm test: 3 passed',
    prompt: '',
  }
  expect(parseAgentHandoff(`Here it is:\n${formatAgentHandoff(card)}\nBye`)).toEqual(card)
  // An empty card is written with "unknown" as role and status; blanking the status is enough to
  // make the parser refuse it.
  expect(parseAgentHandoff(formatAgentHandoff({}).replace('status: unknown', 'status: (none)'))).toBeNull()
  expect(parseAgentHandoff('role: explore')).toBeNull()
})

// In the first row the status 503 wins over a text that would mean auth by itself.
test.each([
  [Object.assign(new Error('unauthorized'), { status: 503 }), 'network', true],
  ["This model's maximum context length is 8192 tokens", 'context-overflow', true],
  ['read ECONNRESET', 'network', true],
  ['ENOENT: no such file', 'not-found', false],
  ['what?', 'unknown', false],
])('%s is a failure of kind %s', (error, category, retryable) => {
  expect(errorRecoveryHint(error, 'read_file')).toMatchObject({ category, retryable })
})

test('a hint knows the tool, and when it knows nothing', () => {
  // The first sentence comes from the timeout rule, the second from the name of the tool.
  expect(errorRecoveryHint('timed out', 'edit_file').nextAction).toBe(
    'Retry once with a smaller scope or a longer timeout. Re-read the file and retry with an exact match.',
  )
  expect(errorRecoveryHint(undefined, '')).toMatchObject({
    category: 'unknown',
    tool: 'unknown',
    note: 'No usable error information was provided.',
  })
})
