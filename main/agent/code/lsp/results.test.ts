/*
 * Checks the wording of server answers with hand-made values, without any server. Well-formed
 * answers stand next to null, wrong types and missing fields, since the formatters must give a
 * line or their "nothing found" sentence for all of these and not throw.
 */
import { expect, test } from 'vitest'
import {
  formatCompletion,
  formatDiagnostics,
  formatHover,
  formatLocations,
  formatRefs,
  formatRename,
} from './results.ts'

/**
 * A range without width, counted from 0 as servers do: at(2, 4) has to be shown as 3 : 5.
 */
const at = (line: number, character: number) => ({ start: { line, character }, end: { line, character } })
/**
 * Encoded, so that the expected path with its space and parentheses proves the decoding.
 */
const uri = 'file:///ws/a%20%28b%29.ts'

// In the list, the selection range wins over the whole target range, a URI that is no local file
// stays as it is, and the 7 still takes up a line with the first position.
test.each<[string, unknown]>([
  ['/ws/a (b).ts : 3 : 5', { uri, range: at(2, 4) }],
  [
    '/ws/a (b).ts : 3 : 5\njdk://x : 1 : 1\n(unknown) : 1 : 1',
    [
      { targetUri: uri, targetRange: at(0, 0), targetSelectionRange: at(2, 4) },
      { uri: 'jdk://x', range: {} },
      7,
    ],
  ],
  ['No definition found.', null],
  ['No definition found.', []],
  ['No definition found.', 'yes'],
])('a definition: %s', (text, answer) => {
  expect(formatLocations(answer)).toBe(text)
})

test('of many references the first are shown, and how many more there are', () => {
  // 300 places and one line for the rest: 400000 - 300 = 399700.
  const lines = formatRefs(Array(400_000).fill({ uri, range: at(2, 4) })).split('\n')
  expect(lines).toHaveLength(301)
  expect(lines.slice(-2)).toEqual(['/ws/a (b).ts : 3 : 5', '… 399700 more'])
  expect(formatRefs({})).toBe('No references found.')
})

test.each<[string, unknown]>([
  ['plain', { contents: 'plain' }],
  ['a\nb', { contents: ['a', { language: 'ts', value: 'b' }] }],
  ['\u241b[31mred', { contents: { kind: 'markdown', value: '\u001b[31mred' } }],
  ['{"other":1}', { other: 1 }],
  ['No hover information.', null],
])('a hover: %s', (text, answer) => {
  expect(formatHover(answer)).toBe(text)
})

test('diagnostics name how bad they are, and where', () => {
  // A missing severity counts as an error, and a number outside 1 to 4 as INFO.
  const severities = [1, 2, 3, 4, undefined, 7]
  const lines = formatDiagnostics(
    severities.map((severity) => ({ severity, range: at(3, 6), message: 'no' })),
  )
  expect(lines.split('\n')).toEqual(
    ['ERROR', 'WARN', 'INFO', 'HINT', 'ERROR', 'INFO'].map((word) => `${word} 4:7  no`),
  )
})

test('a rename lists the edits of both forms, and leaves files that are moved', () => {
  // One edit in each form makes two; the entry of kind "rename" has no edits and adds none.
  const edits = [{ range: at(0, 1), newText: 'new' }]
  const both = {
    changes: { [uri]: edits },
    documentChanges: [{ textDocument: { uri: 'file:///ws/b.ts' }, edits }, { kind: 'rename' }],
  }
  expect(formatRename(both).split('\n')).toEqual([
    'Proposed 2 edit(s). Apply with multi_file_edit (approval-gated):',
    '  /ws/a (b).ts : 1:2  →  "new"',
    '  /ws/b.ts : 1:2  →  "new"',
  ])
  expect(formatRename({ documentChanges: [{ kind: 'rename' }] })).toBe(
    'Rename produced no edits (symbol may not be renamable).',
  )
})

test('completions come as a list or in a record', () => {
  // The limit of 2 drops c, and b has no dash because it has no detail.
  const items = [{ label: 'a', detail: 'number' }, { label: 'b' }, { label: 'c' }]
  expect(formatCompletion({ items }, 2)).toBe('a — number\nb')
  expect(formatCompletion(items, 9)).toBe('a — number\nb\nc')
  expect(formatCompletion({}, 9)).toBe('No completion suggestions.')
})
