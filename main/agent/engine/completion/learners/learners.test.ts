/*
 * Checks how learned entries join the text of a memory file, and what reaches that file when a run
 * ends. Two tests on plain text call the merge directly. Those that need a run go through finish,
 * which starts a scripted model server and the learners of both moments, then returns while they
 * are still at work. So a test has to await learnersDone before it looks at the file or the
 * lessons.
 */
import { chmodSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '../../../../../shared/session.ts'
import { type ModelServer, startModelServer } from '../../../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../../test/support/testRun.ts'
import { mergeLearnedSection } from '../../../../services/learnedSection.ts'
import { updateMemory } from '../../../../services/workspaceMemory.ts'
import { endLoop, openLoop } from '../../loop/loopState.ts'
import type { LoopOptions } from '../../loop/types.ts'
import { learnersDone, startLearners } from './index.ts'
import { extractKeywords } from './keywords.ts'

let server: ModelServer | undefined
beforeEach(() => vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder()))
afterEach(() => server?.close())

// A row holds a title, the memory before, the additions and the expected text. Entries lose their
// old mark and get "- ", a blank addition vanishes, and the heading is found in capitals too. With
// nothing new the text comes back as it was, even with its CRLF line ends.
test.each([
  ['no file', '', ['a'], '## Learned\n- a\n'],
  ['no section', '# Us\n\n\n', ['* a', ' '], '# Us\n\n## Learned\n- a\n'],
  ['a section at the end', '## Learned\n- a\n', ['b'], '## Learned\n- a\n- b\n'],
  [
    'a section of old marks before another',
    '## LEARNED\r\n* a\r\n•  b\r\n\r\n## Notes\r\nKeep',
    ['- b', 'c'],
    '## Learned\n- a\n- b\n- c\n## Notes\nKeep',
  ],
  ['words of the user', '## Learned\n- a\nMine.\n\nToo.\n', ['b'], '## Learned\n- a\n- b\n\nMine.\n\nToo.\n'],
  ['nothing new', '## Learned\r\n*  a\r\n', ['- a'], '## Learned\r\n*  a\r\n'],
])('what is learned joins the memory: %s', (_, memory, additions, merged) => {
  expect(mergeLearnedSection(memory, additions)).toBe(merged)
})

test('the oldest of 60 entries makes room', () => {
  // Facts 0 to 59 fill the section, so one more entry pushes out fact 0, and the list then begins
  // with fact 1.
  const many = Array.from({ length: 60 }, (_, at) => `fact ${at}`)
  const merged = mergeLearnedSection(mergeLearnedSection('', many), ['new'])
  expect(merged.split('\n').slice(0, 2)).toEqual(['## Learned', '- fact 1'])
  expect(merged).toMatch(/- fact 59\n- new\n$/)
})

const says = (content: string): ChatMessage => ({ id: '1', role: 'user', content, timestamp: 1 })

/**
 * Has to equal the question of the memory learner word for word: by it the server picks the answer
 * under test, and gives the other learners an empty record.
 */
const FACTS = 'Durable facts worth remembering:'

/** The end of a run that has written a file and used so many tools. */
async function finish(answer: string, { toolCalls = 6, workspace = tempFolder() } = {}) {
  const learned = (question: string) => (question === FACTS ? answer : '{}')
  server = await startModelServer([], { learned })
  const { run } = testRun({ url: server.url, workspace })
  run.params.workspace = workspace
  run.params.messages = [says('Mend it.')]
  run.flags.wrote = true
  // The default of 6 just reaches what the session note asks for, and stays under the 8 of the
  // skill factory.
  run.counters.toolCalls = toolCalls
  for (const name of ['a', 'b', 'c', 'd']) run.evidence.touchedFiles.add(name)
  const messages: LoopOptions['messages'] = [
    { role: 'user', text: 'Mend it.' },
    { role: 'assistant', text: 'Mended.' },
  ]
  // startLearners takes nothing but the messages from a pass, so a loop that is ended as soon as
  // it is opened will do.
  const pass = endLoop(openLoop({ messages } as LoopOptions))
  startLearners('work', run, pass)
  startLearners('run', run, pass)
  return { workspace, lessons: server.lessons, file: join(workspace, 'MEMORY.md') }
}

test('whoever remembers something at the same moment, the file holds it all, and stays as readable', async () => {
  const workspace = tempFolder()
  writeFileSync(join(workspace, 'MEMORY.md'), '# Ours\n')
  chmodSync(join(workspace, 'MEMORY.md'), 0o644)
  const { file, lessons } = await finish('Facts:\n- Tests: npm test\n* Tabs\n- Three\n- Four', { workspace })
  // Three writers meet here: this update, the memory learner and the session note. A lost write
  // would show as a missing line below.
  await Promise.all([updateMemory(workspace, (text) => `${text}By hand.\n`), learnersDone()])

  const memory = readFileSync(file, 'utf8')
  expect(memory).toMatch(/^# Ours\n/)
  expect(memory).toContain('\nBy hand.\n')
  expect(memory).toMatch(
    /\n- session \d{4}-\d\d-\d\d \d\d:\d\d — 6 tool calls; touched: a, b, c \(\+1 more\)\n/,
  )
  expect(memory).toContain('\n- Tests: npm test\n- Tabs\n- Three\n')
  // The model sent four bullets, and the learner keeps the first three.
  expect(memory).not.toContain('Four')
  expect(statSync(file).mode & 0o777).toBe(0o644)
  expect(lessons.map(({ conversation }) => conversation.at(-1)?.text)).toContain(
    `Transcript tail:\n\n[user] Mend it.\n[assistant] Mended.\n\n${FACTS}`,
  )
})

test('a memory that leads out of the workspace, or is no text, is left alone', async () => {
  const elsewhere = join(tempFolder(), 'theirs')
  writeFileSync(elsewhere, 'theirs')
  const workspace = tempFolder()
  symlinkSync(elsewhere, join(workspace, 'MEMORY.md'))
  await finish('- a', { workspace })
  await learnersDone()
  expect(readFileSync(elsewhere, 'utf8')).toBe('theirs')

  const other = tempFolder()
  writeFileSync(join(other, 'MEMORY.md'), Buffer.from([0xff, 0xfe, 0x41]))
  // Called directly, because a rejection inside a learner ends in the log and would not reach the
  // test.
  await expect(updateMemory(other, () => 'new')).rejects.toThrow('not a text')
})

test('the words of a request tell what it is about', () => {
  // "parser" occurs twice and leads. The others occur once and keep the order of the text, since
  // the sort is stable; "the" and "on" are too short to be found.
  expect(extractKeywords('Refactor the parser; the parser breaks on quoted fields')).toBe(
    'parser, refactor, breaks, quoted, fields',
  )
})
