/*
 * Checks the pure functions that decide which rows are shown, grouped, retried and counted as
 * unseen. Conversations are written as short names, which one helper turns into messages whose ids
 * are their positions in the list. An expected "run 0,2" therefore means a band of the run phase
 * with the first and the third row.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '../../../../shared/session.ts'
import {
  firstMounted,
  lastPrompt,
  retryableRow,
  seenMark,
  transcriptBands,
  turnStarts,
  unseenLines,
} from './rowsOnShow.ts'

/** Rows named by what they are: "user", "call:read_file#1", "result#1", "reply", "card:proof", "notice". */
const rows = (...names: string[]): ChatMessage[] =>
  names.map((name, at): ChatMessage => {
    // "call:read_file#1" gives what "call", detail "read_file" and id "1". The detail may hold
    // hyphens, as in "card:task-report", and the id is a single digit.
    const [, what = '', detail, id] = name.match(/^(\w+)(?::([\w-]+))?(?:#(\d))?$/) ?? []
    const row = { id: `${at}`, content: name, timestamp: at, ...(id && { toolCallId: id }) }
    if (what === 'user') return { ...row, role: 'user', ...(detail && { model: detail }) }
    if (what === 'call') return { ...row, role: 'tool', kind: 'tool_call', toolName: detail ?? '' }
    if (what === 'result') return { ...row, role: 'tool', kind: 'tool_result' }
    if (what === 'notice') return { ...row, role: 'assistant', kind: 'notice' }
    // Both "reply" and "card" end here. The detail of a card becomes its model, which is where
    // rowKind looks for the tag.
    return { ...row, role: 'assistant', ...(detail && { model: detail }) }
  })

test.each([
  ['a result stands in the card of its call', ['call:read_file#1', 'result#1'], ['work 0']],
  ['a result whose call is not mounted stands alone', ['result#1', 'user'], ['work 0', 'think 1']],
  ['hidden cards open no band', ['call:run_command#1', 'card:proof', 'call:run_command#2'], ['run 0,2']],
  ['a message never joins the reasoning', ['user', 'reply', 'reply'], ['think 0', 'think 1,2']],
])('%s', (_, names, expected) => {
  const bands = transcriptBands(rows(...names))
  expect(bands.map(({ phase, rows: shown }) => `${phase} ${shown.map(({ id }) => id)}`)).toEqual(expected)
})

test('what can be asked for again is the last reply on show, with the message that began the turn', () => {
  // Row 3 is the last one that counts as a reply, since cards and notices are other kinds. Row 2
  // was typed during the run and began no turn, so the prompt is row 0.
  const turn = rows('user', 'reply', 'user:steer', 'reply', 'card:verify', 'notice', 'card:task-report')
  expect(retryableRow(turn)).toBe('3')
  expect(lastPrompt(turn)?.id).toBe('0')
  expect(retryableRow(rows('reply'))).toBe(undefined)
})

test('the first reply after a message begins the turn, whatever the engine says before it', () => {
  // Row 0 counts because a conversation begins with its turn open. The notice and the hidden card
  // leave it open for row 4, which closes it, so row 6 begins nothing.
  const turn = rows('reply', 'user', 'notice', 'card:receipt', 'reply', 'call:read_file', 'reply')
  expect([...turnStarts(turn)]).toEqual(['0', '4'])
})

// The first case cuts off the three characters already read and counts the line breaks in the
// rest. The second adds text but no break. In the third the row is another one, which counts as
// one even while empty.
test.each([
  ['a', 'one', 'one\ntwo\nthree\n', 3],
  ['a', 'one', 'one and more', 0],
  ['b', 'one', '', 1],
])('row %s, read to %j, now %j: %i unseen', (id, read, now, expected) => {
  const mark = (row: string, content: string) =>
    seenMark({ id: row, role: 'assistant', content, timestamp: 0 })
  expect(unseenLines(mark('a', read), mark(id, now))).toBe(expected)
})

// Going from 250 to 270 adds 20, fewer than the 50 that it takes to let rows go, while 300 reaches
// that number exactly. A smaller surplus is taken over at once.
test.each([
  ['a conversation opens with its newest rows', undefined, 250, true, 250],
  ['more are asked for', 250, 50, true, 50],
  ['a few have come', 250, 270, true, 250],
  ['many have come', 250, 300, true, 300],
  ['many have come while someone reads further up', 250, 400, false, 250],
])('%s', (_, before, surplus, isFollowing, expected) => {
  expect(firstMounted(before, surplus, isFollowing)).toBe(expected)
})
