/*
 * Runs flows, repeated requests, corrections and replays against real files in temporary folders.
 * The tests go through the exported functions and look at the files themselves where it matters
 * what reached the disk. Only the window and the question to the user are replaced, so the replay
 * test starts a real command.
 */
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { platform } from '../../platform/index.ts'
import { flowsCorrectionSuggestions, flowsMarkSuggested, flowsRecordCorrection } from './corrections.ts'
import { flowsDelete, flowsList, flowsMarkRun, flowsSave } from './flows.ts'
import { flowsHit, flowsInfo, flowsSuggestions } from './hits.ts'
import { flowsValidateByReplay } from './replay.ts'

let home = ''
const asTyped = (text: string) => text

// A new data folder for each test keeps flows, counts and corrections of one test out of the next.
beforeEach(() => {
  home = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', home)
})

test('flows of the workspace stand behind those for all projects, and keep their runs through a change', () => {
  const workspace = tempFolder()
  flowsSave({ id: 'a', name: ' Daily  Check ', prompt: 'check' })
  // The same name as the global flow but for its case: names have to differ within one scope, not
  // between the two.
  flowsSave({ id: 'b', name: 'daily check', prompt: 'look', scope: 'workspace' }, workspace)
  expect(flowsMarkRun('b', workspace)).toBe(true)
  expect(flowsMarkRun('none', workspace)).toBe(false)
  const flows = flowsSave({ id: 'b', name: 'Look', prompt: 'look', scope: 'workspace' }, workspace)
  expect(flows).toMatchObject([
    { id: 'a', name: 'Daily Check', runCount: 0 },
    { id: 'b', name: 'Look', scope: 'workspace', runCount: 1, lastRun: expect.any(Number) },
  ])
  expect(flowsDelete('b', workspace)).toHaveLength(1)
  // A workspace that is no folder counts as none, so the deletion falls through to the global
  // flows.
  expect(flowsDelete('a', '/none')).toEqual([])
})

test.each([
  [{ name: ' ', prompt: 'p' }, 'A flow name is required.'],
  [{ name: 'n', prompt: ' ' }, 'A flow prompt is required.'],
  [{ name: 'n', prompt: 'p', id: 'a b' }, 'INVALID_FLOW_ID'],
  [{ name: 'TAKEN', prompt: 'p' }, 'duplicate'],
  [
    { name: 'n', prompt: 'p', scope: 'workspace' },
    'A workspace path is required for workspace-scoped flows.',
  ],
])('the flow %j is refused: %s', (flow, message) => {
  flowsSave({ name: 'taken', prompt: 'p' })
  expect(() => flowsSave(flow)).toThrow(message)
})

test('a flow never changes its scope, and the 51st is refused', () => {
  const workspace = tempFolder()
  // Fills the global list exactly to its limit; the next save is the first that has to fail.
  for (let n = 1; n <= 50; n++) flowsSave({ id: `f${n}`, name: `f${n}`, prompt: 'p' })
  expect(() => flowsSave({ name: 'more', prompt: 'p' })).toThrow(
    'Global flow limit reached (50). Delete one first.',
  )
  // The id f1 is already global, so saving it for the workspace fails although the workspace has
  // no flows yet.
  expect(() => flowsSave({ id: 'f1', name: 'x', prompt: 'p', scope: 'workspace' }, workspace)).toThrow(
    'scope-mismatch',
  )
})

test('a flow that somebody wrote by hand can be found by the id that the list gives it', () => {
  // One flow without an id, one whose id has a blank and so would be refused on saving, and one
  // entry that is no record and is left out.
  writeFileSync(
    join(home, 'flows.json'),
    JSON.stringify({ flows: [{ name: 'a', prompt: 'p' }, { id: 'my flow', name: 'b', prompt: 'p' }, 7] }),
  )
  const ids = flowsList().map(({ id }) => id)
  expect(ids).toHaveLength(2)
  // Each call reads the list anew, so an id made up for a flow must come out the same on every
  // reading.
  expect(ids.map((id) => flowsMarkRun(id))).toEqual([true, true])
})

test('a folder whose flows lead elsewhere has none, and nothing is written there', () => {
  const [workspace, elsewhere] = [tempFolder(), tempFolder()]
  mkdirSync(join(workspace, '.varova'))
  const target = join(elsewhere, 'flows.json')
  // The target holds a valid flow, so an empty list below shows that the link was refused and not
  // that there was nothing to read.
  writeFileSync(target, JSON.stringify({ flows: [{ id: 'x', name: 'x', prompt: 'p' }] }))
  symlinkSync(target, join(workspace, '.varova/flows.json'))
  expect(flowsList(workspace)).toEqual([])
  expect(() => flowsSave({ name: 'n', prompt: 'p', scope: 'workspace' }, workspace)).toThrow()
  expect(readFileSync(target, 'utf8')).not.toContain('"n"')
})

test('a request is offered as a flow at its 3rd, 5th and 10th time, until it is one', () => {
  const send = (text: string) => flowsHit(text, asTyped).suggest
  // Ten sends: three written out, then one for each digit of "4567890". Case, digits and the
  // exclamation mark make no difference, so all ten count as "run test".
  const sent = ['Run test 1', 'run test 2!', 'RUN TEST 3', ...'4567890'].map((text) =>
    send(text.length === 1 ? `run test ${text}` : text),
  )
  expect(sent).toEqual([false, false, true, false, true, false, false, false, false, true])
  expect(flowsSuggestions()).toMatchObject([{ text: 'run test', raw: 'Run test 1', count: 10 }])
  const workspace = tempFolder()
  flowsSave({ name: 'Here', prompt: 'run test', scope: 'workspace' }, workspace)
  for (let n = 0; n < 5; n++) expect(flowsHit('run test', asTyped, workspace).suggest).toBe(false)
  flowsSave({ name: 'Test', prompt: 'run test' })
  for (let n = 0; n < 5; n++) expect(send('run test')).toBe(false)
  expect(flowsInfo()).toMatchObject({ globalCount: 1, hitsTracked: 1, repeatedPrompts: 0 })
})

test('what may not be kept is not counted, and the rest without its secrets', () => {
  const masked = (text: string) => (text.includes('password') ? null : text.replace('sk-1', '***'))
  expect(flowsHit('my password is x', masked)).toEqual({ count: 0, suggest: false, text: '' })
  // A request that may not be kept must not even cause the file to be made.
  expect(existsSync(join(home, 'flows.json'))).toBe(false)
  flowsHit('call with sk-1', masked)
  expect(readFileSync(join(home, 'flows.json'), 'utf8')).not.toContain('sk-1')
})

test('the request that was not sent for the longest time makes room', () => {
  // Digits don't tell requests apart, so each number is spelled in letters alone: 0 gives "q", 10
  // gives "a" and 26 gives "rq".
  const word = (n: number) => n.toString(26).replace(/\d/g, (digit) => 'qrstuvwxyz'.charAt(Number(digit)))
  // The number also serves as the time of sending, which makes "w q" the oldest of 201. It is
  // pushed out by the last one, and its count begins again at 1.
  for (let n = 0; n < 201; n++) flowsHit(`w ${word(n)}`, asTyped, '', n)
  expect(flowsInfo().hitsTracked).toBe(200)
  expect(flowsHit('w q', asTyped).count).toBe(1)
})

test('a command that was denied three times becomes a suggestion, once', () => {
  // All three have the shape "cmd:git push" once case and blanks are evened out. The suggested
  // name comes from the first wording, cut to four words.
  for (const command of ['git push --force origin main', 'git   push x', 'Git Push'])
    flowsRecordCorrection('denied-command', command, asTyped)
  // A category that is not in the list is ignored and must not add a second suggestion.
  flowsRecordCorrection('denied-read', 'x', asTyped)
  const [suggestion] = flowsCorrectionSuggestions()
  expect(suggestion).toMatchObject({ count: 3, suggestedName: 'Avoid: git push --force origin' })
  flowsMarkSuggested(suggestion?.id ?? '')
  expect(flowsCorrectionSuggestions()).toEqual([])
})

test('a replay runs exactly what the user has agreed to', async () => {
  const workspace = tempFolder()
  flowsSave({ id: 'f', name: 'f', prompt: 'echo out > made; exit 3' })
  vi.spyOn(platform(), 'window').mockReturnValue({} as never)
  // Answer 0 declines and answer 1 agrees. After the first, the missing file proves that nothing
  // ran; after the second, exit code 3 and the file prove that the whole prompt did.
  const ask = vi.spyOn(platform(), 'ask').mockResolvedValue(0)
  expect(await flowsValidateByReplay('f', workspace)).toMatchObject({ ok: false, exitCode: -1 })
  expect(existsSync(join(workspace, 'made'))).toBe(false)
  ask.mockResolvedValue(1)
  expect(await flowsValidateByReplay('f', workspace)).toMatchObject({ ok: false, exitCode: 3 })
  expect(ask.mock.lastCall?.[0].detail).toContain('echo out > made; exit 3')
  expect(existsSync(join(workspace, 'made'))).toBe(true)

  expect(await flowsValidateByReplay('')).toMatchObject({ detail: 'NO_FLOW_ID' })
  expect(await flowsValidateByReplay('a b')).toMatchObject({ detail: 'INVALID_FLOW_ID' })
  // No flow "g" was saved, yet the message is about the folder: the workspace is checked before
  // the flow is looked up.
  expect(await flowsValidateByReplay('g', '/none')).toMatchObject({
    detail: 'invalid replay workspace: Workspace folder not found: /none',
  })
})
