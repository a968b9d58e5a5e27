/*
 * Checks how a model's raw output becomes a list of calls, and how calls that fail or repeat are
 * recognised. Most cases go through the assembly, fed either with reported calls or with fenced
 * blocks in the text. The rest test its neighbours directly: the fix drawn from an error, the keys
 * that make two calls equal, and the detection of alternating loops.
 */
import { expect, test } from 'vitest'
import { assembleCalls } from './assemble.ts'
import { alternatingDoom } from './doomLoop.ts'
import { actionableFixFrom } from './failureBreaker.ts'
import { malformedToolCallKey, normalizedToolCallKey } from './keys.ts'

/**
 * No tools are offered here, so a name is known just when it is among the built-in definitions.
 */
const assemble = (text: string, ...calls: [id: string, name: string, args: string][]) =>
  assembleCalls(new Map(calls.map(([id, name, args]) => [id, { name, args }])), text, [])

const block = (name: string, args: object) =>
  `\`\`\`varova-tool\n${JSON.stringify({ tool: name, args })}\n\`\`\``

// Each row holds the reported name and arguments, then the expected ones. Arguments that cannot be
// repaired come back as they were sent, as the cut-off object shows, so that the failure surfaces
// later instead of a guess being run.
test.each([
  ['a call without arguments', 'sys_info', '', 'sys_info', '{}'],
  ['a closing brace too many', 'read_file', '{"path":"a"}}', 'read_file', '{"path":"a"}'],
  ['the same object twice', 'read_file', '{"path":"a"} {"path":"a"}', 'read_file', '{"path":"a"}'],
  ['an object behind a word', 'read_file', 'note: {"path":"a"}', 'read_file', 'note: {"path":"a"}'],
  [
    'a wrapper behind a word',
    'call',
    'note: {"tool":"read_file","args":{"path":"a"}}',
    'read_file',
    '{"path":"a"}',
  ],
  [
    'a wrapper under an unknown name',
    'call',
    '{"name":"read_file","arguments":{"path":"a"}}',
    'read_file',
    '{"path":"a"}',
  ],
  // The tool's own arguments may look like a wrapper.
  [
    'a wrapper under a known name',
    'remember',
    '{"name":"read_file","args":{}}',
    'remember',
    '{"name":"read_file","args":{}}',
  ],
  ['a brace in a text', 'read_file', '{"path":"a}\\"{"}.', 'read_file', '{"path":"a}\\"{"}'],
  ['a cut-off object', 'read_file', '{"path":"a', 'read_file', '{"path":"a'],
])('%s', (_what, name, args, cleanName, cleanArgs) => {
  expect(assemble('', ['id', name, args]).calls).toEqual([{ id: 'id', name: cleanName, args: cleanArgs }])
})

// The temporary call goes because a final call of the same name starts with its text, '{"pa'. Then
// "b" goes as a repeat of "a", while "c" stays because the name is part of the comparison.
test('a call is run once, under its final id', () => {
  const { calls } = assemble(
    '',
    ['varova_tmp_call_0', 'read_file', '{"pa'],
    ['a', 'read_file', '{"path":"x"}'],
    ['b', 'read_file', '{"path":"x"}'],
    ['c', 'list_dir', '{"path":"x"}'],
  )
  expect(calls.map((call) => call.id)).toEqual(['a', 'c'])
  // A temporary call that no final one replaces is kept, or the call would be lost.
  expect(assemble('', ['varova_tmp_call_0', 'list_dir', '{}']).calls).toHaveLength(1)
})

test('calls written into the text become calls, and leave it', () => {
  const said = assemble(
    `First.\n\n${block('read_file', { path: 'a' })}\n\n${block('no_such_tool', {})}\n\nThen.`,
  )
  // Two blocks less one call leaves one dropped. Once any block gives a call, all blocks are cut
  // from the text, so the unknown one leaves no mark here.
  expect(said).toMatchObject({
    text: 'First.\n\nThen.',
    fromText: true,
    dropped: 1,
    calls: [{ id: expect.stringMatching(/^txt_0_/), name: 'read_file', args: '{"path":"a"}' }],
  })
})

// The inner fence sits inside a JSON string, where its line breaks are escaped. It must neither
// end the outer block nor count as a block of its own.
test('a written file may hold code of its own', () => {
  const args = { path: 'README.md', content: '# Use\n```js\nrun()\n```\n' }
  const said = assemble(`Here:\n${block('write_file', args)}\nDone.`)
  expect(said).toMatchObject({ text: 'Here:\n\nDone.', dropped: 0, calls: [{ args: JSON.stringify(args) }] })
  const closedBeside = '```varova-tool\n{"tool":"list_dir","args":{}}```\nThen.'
  expect(assemble(closedBeside)).toMatchObject({ text: 'Then.', calls: { length: 1 } })
})

test('of nine written calls eight are run, of equal ones the first', () => {
  const nine = Array.from({ length: 9 }, (_, n) => block('read_file', { path: `${n}` })).join('\n')
  expect(assemble(nine)).toMatchObject({ text: '', dropped: 1, calls: { length: 8 } })
  // Without a separator the closing fence of the first block touches the opening fence of the
  // second, and both must still be found.
  const twice = block('read_file', { path: 'a' }).repeat(2)
  expect(assemble(twice)).toMatchObject({ text: '', dropped: 1, calls: { length: 1 } })
})

test('a written block that gives no call is marked for the model', () => {
  const unknown = assemble(`So: ${block('no_such_tool', {})}`)
  expect(unknown).toMatchObject({
    calls: [],
    dropped: 1,
    text: expect.stringMatching(/^So: \[system note: .*DROPPED/),
  })
  // A reported call wins, so the written block is not even parsed: it counts as dropped although
  // its tool exists.
  const beside = assemble(block('read_file', { path: 'a' }), ['n', 'list_dir', '{}'])
  expect(beside).toMatchObject({ dropped: 1, text: expect.stringContaining('DROPPED'), calls: [{ id: 'n' }] })
})

// A text behind "Fix:" must have at least eight characters. "no" is too short and the line has no
// dash, so the whole line is returned.
test.each([
  ['Error: file not found — create the file first', 'create the file first'],
  ['[tool error] Fix: use an absolute path\n\n', 'use an absolute path'],
  ['first\nIt broke. Fix: no\r\n', 'It broke. Fix: no'],
  ['', 'Change the arguments or use a different tool.'],
])('what to do about %j', (output, fix) => {
  expect(actionableFixFrom(output)).toBe(fix)
})

// Slashes, doubled separators, outer spaces, the drive letter's case and the argument name's case
// do not count; the case of the path itself does.
test('calls that mean the same have one key', () => {
  const key = (args: object) => normalizedToolCallKey('read_file', { ...args })
  expect(key({ path: 'C:\\Src\\App.md' })).toBe(key({ Path: ' c:/Src//App.md ' }))
  expect(key({ path: 'src/app.md' })).not.toBe(key({ path: 'src/App.md' }))
  expect(malformedToolCallKey('x', '{"path": "a"')).toBe(malformedToolCallKey('x', '{"path":"a"}}'))
})

// AABAA is caught with five calls: A stands at 0, 1, 3 and 4, never more than two places apart.
// The patterns of two or three kinds need a full window of six, so ABAB is still let through, and
// AABBAB fails because equal calls stand side by side.
test.each([
  ['ABABAB', true],
  ['ABCABC', true],
  ['AABAA', true],
  ['ABAB', false],
  ['ABACAD', false],
  ['AABBAB', false],
])('%s is a loop: %s', (recent, looping) => {
  expect(alternatingDoom([...recent])).toBe(looping)
})
