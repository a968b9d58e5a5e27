/*
 * Checks how groupBands splits rows into bands. Small builders make the messages, and each
 * expected band is written as its kind and its number of rows.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '../../../../shared/session.ts'
import { groupBands } from './bands.ts'

/**
 * Gives each row its own id; the cases compare only how many ids a band has.
 */
let count = 0
const row = (more: Partial<ChatMessage>): ChatMessage => ({
  id: String(++count),
  role: 'assistant',
  content: '',
  timestamp: 10,
  ...more,
})
const user = () => row({ role: 'user', content: 'Go' })
const say = (content: string, more: Partial<ChatMessage> = {}) => row({ content, ...more })
/**
 * The id comes from the tool's name, so `call` and `result` with the same name belong together.
 */
const call = (toolName: string) =>
  row({ role: 'tool', kind: 'tool_call', toolName, toolCallId: `c-${toolName}` })
const result = (toolName: string) => row({ role: 'tool', kind: 'tool_result', toolCallId: `c-${toolName}` })

// In the first case the result and the query join the band of the first call, hence 'work 3'. In
// the last, the call stays out of the user's band although that band's phase is 'think' too.
test.each<[string, ChatMessage[], string[]]>([
  [
    'a run',
    [
      user(),
      say('Let me look'),
      call('read_file'),
      result('read_file'),
      call('mcp__db__query'),
      call('edit_file'),
    ],
    ['user 1', 'think 1', 'work 3', 'build 1'],
  ],
  ['a result without a call', [result('read_file'), call('grep')], ['work 2']],
  [
    'what the gates found',
    [
      call('run_command'),
      say(' [Mutation gate] KILLED 7/9'),
      say('[critic] PASSED'),
      say('الاختبارات تحمي التغيير', { kind: 'notice', noticeKind: 'mutation' }),
      say('{}', { model: 'verify' }),
    ],
    ['run 1', 'prove 4'],
  ],
  ['words after a message', [user(), user(), call('task')], ['user 1', 'user 1', 'think 1']],
])('bands: %s', (_, rows, bands) => {
  const shown = groupBands(rows).map((band) => `${band.user ? 'user' : band.phase} ${band.ids.length}`)
  expect(shown).toEqual(bands)
})
