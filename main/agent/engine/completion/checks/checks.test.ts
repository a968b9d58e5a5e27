/*
 * Runs the real checks on work that a model has called done, against a scripted model server and
 * folders made for each test. finishedWork builds the run and a finished pass; runChecks then
 * replaces that pass inside the same work object when the model mends something. So the tests look
 * at three things afterwards: the pass, the events sent to the user, and the requests that reached
 * the server.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { gitRepo } from '../../../../../test/support/gitRepo.ts'
import { type Script, startModelServer, turn } from '../../../../../test/support/modelServer/index.ts'
import { notices } from '../../../../../test/support/playPass.ts'
import { tempFolder } from '../../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../../test/support/testRun.ts'
import { platform, setPlatform } from '../../../../platform/index.ts'
import type { HiddenPage } from '../../../../platform/types.ts'
import { offeredToolDefs } from '../../../tools/definitions.ts'
import { countUse } from '../../calls/evidence.ts'
import type { LoopResult } from '../../loop/types.ts'
import { setSessionGoal } from '../../session/goals.ts'
import type { Work } from '../fixRound.ts'
import { runChecks } from './index.ts'

/** Work that a model calls done, and what it answers when it is asked again. */
async function finishedWork(
  turns: Script[],
  given: Parameters<typeof testRun>[0] = {},
  finalText = 'Done it.',
) {
  const server = await startModelServer(turns)
  onTestFinished(() => server.close())
  const workspace = given.workspace ?? tempFolder()
  // What a test gives overrides the address and mode before it; the workspace comes last, so run
  // and test use the same folder.
  const { run, events, abort } = testRun({ url: server.url, mode: 'fullAccess', ...given, workspace })
  const prepared = { system: 'You help.', messages: [], tools: offeredToolDefs([], 'balanced'), maxTurns: 5 }
  const usage = { inputTokens: 0, outputTokens: 0, costUsd: 0, cacheRead: 0, cacheCreation: 0, attempts: [] }
  const pass: LoopResult = {
    finalText,
    stopReason: 'end_turn',
    usage,
    lastTurn: usage,
    aborted: false,
    maxedOut: false,
    messages: [{ role: 'user', text: 'Do it.' }],
  }
  const work: Work = { run, prepared, pass }
  // The last message of each request, so its length also tells how many times the model was asked.
  const asked = () => server.requests.map(({ conversation }) => conversation.at(-1)?.text ?? '')
  const ofType = (type: string) => events.filter((event) => event.type === type)
  return { work, run, events, abort, asked, ofType }
}

/**
 * Prints 42, a number that the command's own text does not contain. Finding it in the request
 * proves that the output was passed on, not just the command.
 */
const FAILING = 'node -e "console.log(41 + 1); process.exit(1)"'

test('a failing command of the user gives the model one more pass, and stays on record', async () => {
  const { work, run, events, asked, ofType } = await finishedWork([turn.text('Mended.')], {
    agent: { verifyCommand: FAILING },
  })
  // Set by hand, because no tool has run in this prepared pass.
  run.flags.wrote = true
  await runChecks(work)
  // The reply goes on in the conversation, where "Done it." stands already.
  expect(ofType('text_delta').map((event) => 'text' in event && event.text)).toEqual(['\n\n', 'Mended.'])
  expect(asked()).toEqual([
    expect.stringMatching(/^\[verification failed\] `node -e .*` exited non-zero\. Output:\n\n.*42/s),
  ])
  expect(work.pass).toMatchObject({ finalText: 'Mended.', messages: { length: 3 } })
  // The command is not run again after the fix round, as the single "[verify]" notice below shows,
  // so the flag keeps the first result.
  expect(run.flags.verifyFailed).toBe(true)
  expect(notices(events, 'verify')).toEqual([
    `[verify] ${FAILING}`,
    '[verify failed — starting one fix round]',
  ])
})

test('a provider that refuses to go on is asked for nothing more', async () => {
  const { work, run, asked, ofType } = await finishedWork([turn.error(402)], {
    agent: { verifyCommand: FAILING },
    taskMode: 'debug',
  })
  run.flags.wrote = true
  await runChecks(work)
  // Both the failing command and the debug task could ask for a fix. After the 402 the second one
  // neither asks nor runs its tests.
  expect(asked()).toHaveLength(1)
  expect([work.pass.stopReason, ofType('verify_run')]).toEqual(['error', []])
})

test('a run that was to end begins no new work', async () => {
  const { work, run, events, asked } = await finishedWork([], { agent: { verifyCommand: FAILING } })
  run.flags.wrote = true
  run.budget.refused = true
  await runChecks(work)
  expect(asked()).toEqual([])
  expect(work.pass.finalText).toBe('Done it.')
  // The command still runs and its failure is told, but without the words about a fix round.
  expect(notices(events, 'verify')).toContain('[verify failed]')
})

test('stopped while the model mends its work, the pass before comes back as a stopped one', async () => {
  // A placeholder: the script has to exist before the run does, and the run's abort comes only
  // with it.
  let stop = () => {}
  // Called when the request arrives, so the stop falls in the middle of the fix round.
  const mends = () => {
    stop()
    return turn.silence('Me')
  }
  const { work, run, events, abort } = await finishedWork([mends], {
    agent: { verifyCommand: FAILING },
    taskMode: 'debug',
  })
  stop = abort
  run.flags.wrote = true
  await runChecks(work)
  // The half reply "Me" does not become the final text; only the aborted flag changes.
  expect(work.pass).toMatchObject({ finalText: 'Done it.', aborted: true })
  expect(notices(events, 'debug')).toEqual([])
})

test('a debug run is mended until the tests say so, and ends with its report', async () => {
  // Fails until a file named "mended" exists, which the first scripted turn writes. That gives
  // exit code 1, then 0.
  const command = `node -e "process.exit(fs.existsSync('mended') ? 0 : 1)"`
  const { work, run, events, ofType } = await finishedWork(
    [turn.tool('write_file', { path: 'mended', content: 'x' }), turn.text('Mended.')],
    { agent: { verifyCommand: command }, taskMode: 'debug' },
  )
  await runChecks(work)
  expect(ofType('verify_run')).toMatchObject([{ exitCode: 1 }, { exitCode: 0 }])
  expect(run.flags.verifyFailed).toBe(false)
  expect(notices(events, 'debug').at(-1)).toBe(
    '[debug report] tools: write_file×1 | diagnosis and fixes are in the conversation above',
  )
})

test('a debug run in a folder without tests has its report alone', async () => {
  const { work, events, ofType } = await finishedWork([], { taskMode: 'debug' })
  await runChecks(work)
  expect(ofType('verify_run')).toEqual([])
  expect(notices(events, 'debug')).toEqual([
    '[debug report] tools: no tools used | diagnosis and fixes are in the conversation above',
  ])
})

const FINDING = { severity: 'critical', file: 'a.js', line: 3, note: 'never closed' } as const

test('a review leaves its report in the workspace', async () => {
  const { root, put } = gitRepo({ 'a.js': 'one' })
  // Changes the file after the repository is set up, so that there is a difference to review.
  put({ 'a.js': 'two' })
  const { work, ofType } = await finishedWork([turn.text(JSON.stringify([FINDING]))], {
    taskMode: 'review',
    workspace: root,
  })
  await runChecks(work)
  const folder = join(root, '.varova/reviews')
  const [name = ''] = readdirSync(folder)
  expect(name).toMatch(/^review-\d{4}(?:-\d\d){5}\.md$/)
  expect(readFileSync(join(folder, name), 'utf8')).toContain('| critical | a.js | 3 | never closed |')
  expect(ofType('review_findings')).toEqual([
    { type: 'review_findings', findings: [FINDING], summary: '1 finding: 1 critical.' },
  ])
})

test('the report of a review stays in the workspace, wherever its links lead', async () => {
  const { root, put } = gitRepo({ 'a.js': 'one' })
  const elsewhere = tempFolder()
  put({ 'a.js': 'two' })
  mkdirSync(join(root, '.varova'))
  symlinkSync(elsewhere, join(root, '.varova/reviews'))
  const { work, events } = await finishedWork([turn.text('[]')], { taskMode: 'review', workspace: root })
  await runChecks(work)
  // The link is noticed before anything is written, which the empty folder below confirms, and the
  // failure becomes a notice instead of an exception.
  expect(notices(events, 'review')).toEqual([
    '[review report failed: .varova/reviews leads out of the workspace]',
  ])
  expect(readdirSync(elsewhere)).toEqual([])
})

const CLAIM = 'All done.\nGOAL_COMPLETE'

/**
 * The goal is set after the run is made, because it is stored under that run's session id.
 */
async function goalWork(turns: Script[], given: Parameters<typeof testRun>[0] = {}) {
  const made = await finishedWork(turns, given, CLAIM)
  setSessionGoal(made.run.params.sessionId, 'Ship it')
  return made
}

test('a goal that the verifier finds unmet is worked on three times', async () => {
  // The reason names GOAL_VERIFIED on purpose: a verdict read by searching for that word anywhere
  // would pass this goal.
  const no = turn.text('GOAL_INCOMPLETE: run the tests before claiming GOAL_VERIFIED')
  const { work, asked, events, ofType } = await goalWork([
    no,
    turn.text(CLAIM),
    no,
    turn.text(CLAIM),
    no,
    turn.text(CLAIM),
  ])
  await runChecks(work)
  const [question, fix] = asked()
  // Three verdicts and three fix rounds take turns. The claim after the third fix gets no further
  // verdict, although it says GOAL_COMPLETE again.
  expect(asked()).toHaveLength(6)
  expect(question).toMatch(/^GOAL: Ship it\n\nEVIDENCE recorded by the harness:\nFiles changed: NONE\n/)
  // The words after "GOAL_INCOMPLETE:" come back to the model as its next action.
  expect(fix).toMatch(/Next required action: run the tests before claiming GOAL_VERIFIED\n/)
  expect(ofType('goal_verified')).toEqual([])
  // What the verifier says is not for the transcript.
  expect(events.filter((event) => event.type === 'text_delta' && event.text.includes('INCOMPLETE'))).toEqual(
    [],
  )
})

test('a goal that the verifier finds met is told as verified', async () => {
  const { work, asked, ofType } = await goalWork([turn.text('GOAL_VERIFIED')])
  await runChecks(work)
  expect(asked()).toHaveLength(1)
  expect(ofType('goal_verified')).toEqual([{ type: 'goal_verified', goal: 'Ship it' }])
})

// A provider that is busy gives no verdict, and is not paid for one.
test.each([
  ['fail-open', 1, 0],
  ['fail-closed', 0, 1],
])('a verifier that cannot be reached: %s', async (verifierMode, verified, fixRounds) => {
  vi.stubEnv('VAROVA_TURN_RETRY_DELAYS_MS', '0')
  // A function in place of a list answers every request with 503, however often the verifier
  // tries.
  const busy = await startModelServer(() => turn.error(503))
  onTestFinished(() => busy.close())
  // The verifier has its own provider, pointed at the busy server, so asked() counts fix rounds
  // alone. The scripted answer no longer claims the goal, which is why there is one refund in both
  // rows.
  const { work, run, events, asked, ofType } = await goalWork([turn.text('It is not done after all.')], {
    agent: {
      verifierMode,
      maxRetries: 0,
      modelRoles: { verify: { provider: 'ollama', model: 'away' } },
    },
    providers: { ollama: { baseUrl: busy.url } },
  })
  await runChecks(work)
  expect(ofType('goal_verified')).toHaveLength(verified)
  expect(notices(events, 'goal').some((text) => text.includes('failing open'))).toBe(verified === 1)
  expect(asked()).toHaveLength(fixRounds)
  expect(run.gates.budget.label()).toMatch(/0\/24 verdicts.* 1 refunded/)
})

// One test file is enough for the critic, two ordinary files are too few, and three are enough.
test.each([
  [['src/a.spec.tsx'], true],
  [['a.ts', 'b.ts'], false],
  [['a.ts', 'b.ts', 'c.ts'], true],
])('the critic looks at %j: %s', async (files, looks) => {
  const { root, put } = gitRepo({ 'a.ts': 'one' })
  put({ 'a.ts': 'two' })
  const { work, run, ofType, asked } = await finishedWork([turn.text('[]')], { workspace: root })
  run.flags.wrote = true
  // Only the names are recorded here; src/a.spec.tsx is not even in the repository.
  for (const file of files) run.evidence.touchedFiles.add(file)
  await runChecks(work)
  expect(ofType('critic_verdict')).toHaveLength(looks ? 1 : 0)
  expect(asked()).toHaveLength(looks ? 1 : 0)
})

test('what is critical, and tests that cannot fail, go back to the model', async () => {
  const { root, put } = gitRepo({ 'a.js': 'one' })
  // A test that logs and asserts nothing. It is found without the model: the first scripted turn
  // is the critic's answer, the second already the fix.
  put({ 'a.test.js': "test('x', () => {\n  console.log(1)\n})" })
  const { work, run, asked } = await finishedWork(
    [turn.text(JSON.stringify([FINDING])), turn.text('Mended.')],
    {
      workspace: root,
    },
  )
  run.flags.wrote = true
  run.evidence.touchedFiles.add('a.test.js')
  await runChecks(work)
  // Both kinds of finding travel in one message, so a single fix round covers them.
  expect(asked()[1]).toMatch(
    /^\[adversarial critic\] .*\n\n- \(a\.js:3\) never closed\n\n.*a\.test\.js:1 \[no-assertions\] .*\n\nFix them for real/s,
  )
  // The counts are the critic's own; the test without assertions is not among them.
  expect(work).toMatchObject({ critic: { findings: 1, critical: 1 }, pass: { finalText: 'Mended.' } })
  // Unlike a review, the critic leaves no report in the workspace.
  expect(existsSync(join(root, '.varova'))).toBe(false)
})

/** A browser in which every page has the same fault. */
function brokenPages() {
  // Reports the fault only to the script that calls checkOnce(); any other script gets an empty
  // list.
  const evaluate = async (script: string) =>
    script.includes('checkOnce()') ? [{ kind: 'page-title', detail: '<title> is empty', count: 1 }] : []
  const page = { evaluate, navigate: async () => ({}), resize: async () => {}, close() {} }
  const old = platform()
  setPlatform({ ...old, canOpenPages: () => true, openPage: async () => page as unknown as HiddenPage })
  // The platform is shared by all tests of this process, so the old one has to be put back.
  onTestFinished(() => setPlatform(old))
}

/**
 * Has a page and a style sheet like the row before it, so the build tool in package.json is what
 * makes the difference.
 */
const VITE = { 'package.json': '{"devDependencies":{"vite":"*"}}', 'index.html': '', 'src/a.css': '' }

test.each([
  ['a page', { 'a.css': '', 'b.html': '' }, 'b.html'],
  ['the page that shows a style sheet', { 'index.html': '', 'css/a.css': '' }, 'index.html'],
  ['no style sheet alone', { 'a.css': '' }, null],
  // Its own server puts it together, and it doesn't run.
  ['no page of a project that has to be built', VITE, null],
])('a run that wrote one has %s looked at', async (_, files, page) => {
  brokenPages()
  const { root } = gitRepo(files)
  const { work, run, events, asked } = await finishedWork([turn.text('Mended.')], { workspace: root })
  // index.html is left out, so in the second row the page has to be found through the style sheet
  // that was touched.
  for (const file of Object.keys(files)) if (file !== 'index.html') run.evidence.touchedFiles.add(file)
  await runChecks(work)
  const told = page && [
    `[ui-quality] probing ${page} at 390/820/1366px…`,
    '[ui-quality issues found — starting one fix round]',
  ]
  expect(notices(events, 'uiq')).toEqual(told ?? [])
  const fault = /^\[ui quality gate\] .*1\. \[page-title\] <title> is empty\n.*Fix EVERY reported issue/s
  // A null page expects no request at all, just as it expects no notice above.
  expect(asked()).toEqual(page ? [expect.stringMatching(fault)] : [])
})

test('a model that has looked at its page by itself is not sent back', async () => {
  brokenPages()
  const { root } = gitRepo({ 'index.html': '' })
  const { work, run, events } = await finishedWork([], { workspace: root })
  run.evidence.touchedFiles.add('index.html')
  // Records a successful use of the tool by hand. The page has the same fault as before, so only
  // this record keeps the check quiet.
  countUse(run, 'ui_quality_check', true)
  await runChecks(work)
  expect(notices(events, 'uiq')).toEqual([])
})
