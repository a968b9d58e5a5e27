/*
 * Checks the functions behind the signature page without rendering it: replaying a conversation,
 * explaining learned patterns, matching tools to an intent and cutting texts into words. Small
 * builders make session rows, journal lines, patterns and a user model, so that a test spells out
 * just the fields it is about. The visibility of learned patterns is compared with the prompt that
 * renderDNAPrompt really writes, while the other expectations are fixed values. The tests share no
 * state that changes.
 */
import { expect, test } from 'vitest'
import type { JournalLine } from '../../../../shared/journal.ts'
import { renderDNAPrompt } from '../../../../shared/learned/promptPatterns.ts'
import type { DnaPattern, UserDNA } from '../../../../shared/learned/userModel.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { buildDnaAutopsy, textsRelated } from './autopsy.ts'
import { findToolConflicts, rankToolsForIntent } from './compass.ts'
import { buildTrajectoryReplay } from './replay.ts'
import { clipText, tokenizeWords } from './words.ts'

/**
 * The id is the timestamp, so the two calls made at DAY share one. What joins a call to its result
 * here is toolCallId.
 */
const row = (timestamp: number, more: Partial<ChatMessage>): ChatMessage => ({
  id: `${timestamp}`,
  role: 'tool',
  content: '',
  timestamp,
  ...more,
})
const call = (time: number, toolName: string, toolCallId: string) =>
  row(time, { kind: 'tool_call', toolName, toolCallId, content: '{}' })
const result = (time: number, toolName: string, toolCallId: string) =>
  row(time, { kind: 'tool_result', toolName, toolCallId, content: 'done' })
const line = (at: number, name: string, ms: number): JournalLine => ({ type: 'tool', at, name, ok: true, ms })

const DAY = 86_400_000

// A duration goes to the call, not to the result. Call b ends at DAY + 9000 and takes 33 from the
// journal line at DAY + 8990. The line at DAY + 1000 names the same tool but lies far from that
// end, so its 11 appears nowhere. Call a has no line near its result and stays blank.
test('a time stands at its own call, whatever else the journal has heard', () => {
  const { steps, toolCalls, calledTools } = buildTrajectoryReplay(
    [
      row(1, { role: 'user', content: 'Fix it' }),
      call(10, 'read_file', 'a'),
      result(20_000, 'read_file', 'a'),
      call(DAY, 'read_file', 'b'),
      call(DAY, 'run_command', 'c'),
      result(DAY + 5000, 'run_command', 'c'),
      result(DAY + 9000, 'read_file', 'b'),
      result(DAY + 9500, 'read_file', 'lost'),
    ],
    [
      line(DAY + 1000, 'read_file', 11), // a subagent's
      line(DAY + 4990, 'run_command', 22),
      line(DAY + 8990, 'read_file', 33),
      { type: 'finish', at: DAY + 10_000, outcome: 'completed', summary: 'All  good' },
    ],
  )
  expect(steps.map(({ label, durationMs }) => `${label} ${durationMs ?? ''}`.trim())).toEqual([
    'user',
    'read_file',
    'read_file',
    'read_file 33',
    'run_command 22',
    'run_command',
    'read_file',
    'read_file',
    'finish',
  ])
  // Steps are numbered from one: the result of c, at index 5, points to 5, which is its call at
  // index 4. The result of b points to 4 although c ended before it.
  expect(steps.map(({ pairedWith }) => pairedWith)).toEqual([
    ...[undefined, undefined, 2, undefined, undefined, 5, 4, undefined, undefined],
  ])
  expect(steps[7]?.unpairedResult).toBe(true)
  expect(steps[8]?.output?.text).toBe('outcome=completed · All good')
  // Just the three call rows count here, while calledTools has five names, so it also takes in
  // uses that have no call row.
  expect(toolCalls).toBe(3)
  expect(calledTools.toSorted()).toEqual([...Array(4).fill('read_file'), 'run_command'])
})

test('of a long run the first steps are shown', () => {
  const rows = Array.from({ length: 200 }, (_, at) => row(at, { role: 'user', content: 'x'.repeat(1500) }))
  const { steps, stepsTotal } = buildTrajectoryReplay(rows, [])
  // The cap on steps leaves stepsTotal at the full 200.
  expect([steps.length, stepsTotal, steps[0]?.input?.clipped]).toEqual([160, 200, true])
  // 1200 characters and the ellipsis.
  expect(steps[0]?.input?.text).toHaveLength(1201)
})

test('words', () => {
  expect(clipText(' \n ', 5)).toEqual({ text: '', clipped: false })
  // In one line the text has 13 characters. The first eight end in a space, which goes before the
  // mark is added.
  expect(clipText('one  two three', 8)).toEqual({ text: 'one two…', clipped: true })
  // The single letter is dropped, hyphen and underscore stay inside a word, and the Arabic comma
  // separates like any other punctuation.
  expect(tokenizeWords('A Re-run of edit_file، أعد البناء')).toEqual([
    're-run',
    'of',
    'edit_file',
    'أعد',
    'البناء',
  ])
})

/**
 * The default score fits the default count, 0.4 + 0.15 × 1 = 0.55, so a test meets a mismatch only
 * if it sets one.
 */
const pattern = (text: string, more: Partial<DnaPattern> = {}): DnaPattern => ({
  id: text,
  kind: 'workflow',
  text,
  count: 1,
  firstSeen: 1,
  lastSeen: 1,
  confidence: 0.55,
  ...more,
})
const model = (more: Partial<UserDNA>): UserDNA => ({
  version: 1,
  profile: { expertise: [], languages: [], likes: [], dislikes: [], styleNotes: [] },
  patterns: [],
  feedback: [],
  stats: { sessionsObserved: 1, factsRecorded: 1, updatedAt: 1 },
  ...more,
})

// Nine sightings would give 0.4 + 0.15 × 9 = 1.75, which the cap brings down to 0.95. A stored
// 0.56 still passes for the expected 0.55, but 0.4 is too far off and is reported as stored.
test.each([
  [3, 0.85, 'min(0.95, 0.4 + 0.15 × 3) — dna:478'],
  [1, 0.56, 'min(0.95, 0.4 + 0.15 × 1) — dna:478'],
  [1, 0.4, 'stored value 0.4 kept as-is (rule expects 0.55) — dna:478'],
  [9, 0.95, 'min(0.95, 0.4 + 0.15 × 9) — dna:478'],
])('a pattern seen %i times with the score %f', (count, confidence, basis) => {
  const [finding] = buildDnaAutopsy(model({ patterns: [pattern('x', { count, confidence })] }), true)
  expect(finding?.confidenceBasis).toBe(basis)
  expect(finding?.why.includes('LEGACY_CONFIDENCE')).toBe(basis.startsWith('stored'))
})

test('what is marked as in the next prompt stands there, and nothing else does', () => {
  // The space after the number matters: without it habit-1 would also be found inside habit-11,
  // and the search in the prompt would give false hits.
  const dna = model({
    patterns: Array.from({ length: 12 }, (_, at) =>
      pattern(`habit-${at} ${'x'.repeat(at === 11 ? 1500 : 60)}`, { firstSeen: at, lastSeen: at }),
    ),
    profile: { ...model({}).profile, likes: ['oak', 'ash', 'elm', 'fir', 'yew'] },
  })
  const prompt = renderDNAPrompt(dna)
  const findings = buildDnaAutopsy(dna, true)
  const visible = findings.filter(({ promptVisible }) => promptVisible)
  expect(visible.map(({ id }) => id)).toEqual(
    findings.filter(({ text }) => prompt.includes(text)).map(({ id }) => id),
  )
  // Two empty lists would be equal too, so a fair number must be visible for the comparison above
  // to mean something.
  expect(visible.length).toBeGreaterThan(6)
  expect(buildDnaAutopsy(dna, false).some(({ promptVisible }) => promptVisible)).toBe(false)
})

// One shared word is enough in the second case but not in the third, where the first text has
// three words. Shared single letters relate nothing.
test.each([
  ['run the tests', 'the tests are slow', true],
  ['prefers typescript', 'more typescript', true],
  ['likes short names', 'names', false],
  ['a b c', 'a b c', false],
])('%j and the note %j', (text, note, related) => {
  expect(textsRelated(text, note)).toBe(related)
})

/**
 * The names contain one another on purpose: search is the beginning of search_files, and that of
 * search_files_fast. Only a mention of the whole name may count as a conflict, which leaves the
 * one pair expected below.
 */
const TOOLS = [
  {
    name: 'search_files',
    description: 'Finds text. Use to find words in files.',
    kind: 'fs',
    profile: 'core',
  },
  {
    name: 'run_command',
    description: 'Runs a command. Do not use it to look for text, use search_files.',
    kind: 'exec',
    profile: 'core',
  },
  { name: 'search', description: 'Of the web, not for search_files_fast.', kind: 'meta', profile: 'web' },
] as const

test('the tools that fit an intent', () => {
  expect(findToolConflicts(TOOLS).map(({ from, to }) => [from, to])).toEqual([
    ['run_command', 'search_files'],
  ])
  // Two calls of run_command count as one tool, and the mcp name is outside the inventory, so
  // coverage is 1 of 3, or 33 percent.
  const { top, undiscovered, coverage } = rankToolsForIntent(
    'find words in files',
    ['run_command', 'run_command', 'mcp__x__y'],
    TOOLS,
  )
  // A word of the name, three of the description, and the sentence that says when to use it.
  expect(top.map(({ name, score }) => [name, score])).toEqual([['search_files', 12]])
  expect(undiscovered.map(({ name }) => name)).toEqual(['search_files', 'search'])
  expect(coverage).toEqual({ inventory: 3, called: 1, unknownCalled: 1, percent: 33 })
  expect(rankToolsForIntent('a', [], TOOLS).top).toEqual([])
  // Earlier use alone can bring up a tool when no word fits. In the ranking above, run_command had
  // been called twice and still did not appear beside a match by words.
  expect(rankToolsForIntent('zebra', ['search'], TOOLS).top[0]?.reasons).toEqual([
    { type: 'used-before', detail: '1' },
  ])
})
