/*
 * Drives gate with real temporary folders and a scripted user, and looks at three things: the
 * boolean it returns, the cards and notices it emits, and what is remembered afterwards. Most
 * tests go through `asked`, which builds a run and hands out prepared answers in order. Once these
 * run out, a card stays unanswered and counts as a refusal, so a `true` with no answers left
 * proves that no person was needed.
 */
import { existsSync, mkdirSync, readFileSync, symlinkSync } from 'node:fs'
import { basename, join } from 'node:path'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { AgentEvent, EventOf } from '../../../../shared/run/events.ts'
import type { ApprovalRequest } from '../../../../shared/run/run.ts'
import type { PermissionDecisionAction } from '../../../../shared/run/vocabulary.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { flowsCorrectionSuggestions } from '../../../services/flows/corrections.ts'
import { auditRecent } from '../../../services/log/audit.ts'
import { loadDNA } from '../../memory/userModel/store.ts'
import { fileTools } from '../../tools/files/index.ts'
import { makeCtx } from '../run/toolContext.ts'
import { setPermissionOverride } from '../session/modes.ts'
import { gate } from './gate.ts'

// A new folder for every test: expectations such as exactly one audit entry or one feedback note
// hold only if nothing is left over from the test before.
beforeEach(() => vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder()))

const command = (text: string, force = false): ApprovalRequest => ({
  kind: 'command',
  title: 'Run command',
  detail: text,
  payload: { command: text },
  force,
})
/**
 * `more` is spread last and shallowly, so a `payload` given there replaces the whole default
 * payload, path included.
 */
const write = (path: string, more: Partial<ApprovalRequest> = {}): ApprovalRequest => ({
  kind: 'write',
  title: 'Write file',
  detail: '',
  payload: { path, newText: 'a\n' },
  ...more,
})
const mcp = (toolName: string, destructive = false): ApprovalRequest => ({
  kind: 'mcp',
  title: 'Call a tool',
  detail: '',
  payload: { toolName, destructive },
})

/** A run whose user gives these answers, one after the other, and then none. */
function asked(answers: PermissionDecisionAction[] = [], given: Parameters<typeof testRun>[0] = {}) {
  // `given` is spread last, so a test can put its own `decide` or workspace in place of these; the
  // answers are then ignored.
  const found = testRun({
    workspace: tempFolder(),
    // An empty queue gives undefined, which askUser turns into null and gate into false. The
    // requestId is passed back because an answer with another id does not count.
    decide: async (requestId) => {
      const action = answers.shift()
      return action && { requestId, action }
    },
    ...given,
  })
  return { ...found, ask: (request: ApprovalRequest) => gate(found.run, request) }
}

const cards = (events: AgentEvent[]) =>
  events.filter((event): event is EventOf<'approval_request'> => event.type === 'approval_request')
const notices = (events: AgentEvent[]) =>
  events.flatMap((event) => (event.type === 'sys_notice' ? [event.text] : []))

// No answers are prepared, so `free` is both the expected result and the reason for zero cards.
// The forced rows show that even full access does not stand in for the user.
describe('what a permission mode allows by itself', () => {
  test.each([
    ['default', write('a'), false],
    ['autoEdit', write('a'), true],
    ['autoEdit', command('ls'), false],
    ['fullAccess', command('ls'), true],
    ['fullAccess', command('ls', true), false],
    ['fullAccess', write('a', { force: true }), false],
  ] as const)('%s: %o', async (mode, request, free) => {
    const { ask, events, run } = asked([], { mode })
    expect(await ask(request)).toBe(free)
    expect(cards(events)).toHaveLength(free ? 0 : 1)
    expect(run.flags.wrote).toBe(free && request.kind === 'write')
  })

  // The permission mode is read again on each call, so the override for the session takes effect
  // on the same run.
  test('"plan" refuses everything without a word, until the plan is approved', async () => {
    const { ask, events, run } = asked([], { mode: 'plan' })
    expect(await ask(write('a'))).toBe(false)
    expect(events).toEqual([])
    setPermissionOverride(run.params.sessionId, 'autoEdit')
    expect(await ask(write('a'))).toBe(true)
  })
})

// The user would allow every request here, so a false can come only from the read-only rule, which
// is checked before any card. The command row also shows that runs of whitespace are folded into
// single spaces in the notice.
test.each([
  ['plan', write('plan.md'), null],
  ['plan', write('docs/plan.md'), 'write denied — docs/plan.md'],
  ['review', write('plan.md'), 'write denied — plan.md'],
  ['review', command('git status'), null],
  ['review', command('npm  install\nx'), 'command mutates state — npm install x'],
  ['review', mcp('drop_table', true), 'destructive tool denied — drop_table'],
  ['debug', write('a'), null],
] as const)('task mode %s: %o', async (taskMode, request, refusal) => {
  const { ask, events } = asked(['allow'], { taskMode })
  expect(await ask(request)).toBe(refusal === null)
  if (refusal) expect(notices(events)).toEqual([`\n[${taskMode} mode is read-only: ${refusal}]\n`])
})

test('in plan mode nothing but the plan itself is written, wherever a link leads', async () => {
  const { ask, run } = asked(['allow', 'allow', 'allow'], { taskMode: 'plan' })
  const plan = join(run.workspace, 'plan.md')
  expect(await ask(write(plan))).toBe(true)
  // Every place in `writes` has to be the plan, so one other file beside it is enough for a
  // refusal.
  expect(await ask(write(plan, { writes: [join(run.workspace, 'notes.md'), plan] }))).toBe(false)
  // From here plan.md leads to a.ts. The path is unchanged, but the place it resolves to is no
  // longer the plan.
  symlinkSync('a.ts', plan)
  expect(await ask(write(plan))).toBe(false)
})

// Full access would let an ordinary write through, so a card appears only where the place itself
// forces one. The rows cover a different letter case, a link into .git, and near misses such as
// .gitignore that stay free.
test.each([
  ['.git/hooks/pre-commit', true],
  ['sub/.GIT/config', true],
  ['link/config', true],
  ['.varova/policy.json', true],
  ['.varova/hooks.json', true],
  ['.varova/hooks-trusted', true],
  ['.varova/skills-trusted', true],
  ['.varova/playbook.json', true],
  ['.varova/rules/a.md', false],
  ['.husky', true],
  ['.vscode/tasks.json', true],
  ['.vscode/settings.json', false],
  ['.gitignore', false],
  ['src/hooks/pre-fetch.ts', false],
])(
  'a write to %s reaches further than the file, so the user sees it in every mode: %s',
  async (path, isShown) => {
    const { ask, events, run } = asked([], { mode: 'fullAccess' })
    mkdirSync(join(run.workspace, '.git'))
    symlinkSync('.git', join(run.workspace, 'link'))
    // The harmless a.txt comes first, so the check must look at all places and not just at the
    // first. Nobody answers, hence a shown card means false.
    expect(await ask(write('a.txt', { writes: ['a.txt', path] }))).toBe(!isShown)
    // Three file names have a reason of their own; the other shown paths fall back to 'programs'.
    const reason =
      { 'policy.json': 'policy', 'skills-trusted': 'memory', 'playbook.json': 'memory' }[basename(path)] ??
      'programs'
    expect(cards(events)).toMatchObject(isShown ? [{ payload: { reason } }] : [])
  },
)

// A pipe or chain is free only if each part just reads. `./ls` is not the known `ls`, a no-break
// space does not separate words in a shell, and `-exec` and `$(…)` start another program.
test.each([
  ['cat a.txt | grep x && git log', true],
  ['npm test', false],
  ['./ls', false],
  ['ls\u00A0/x', false],
  ['find . -exec ./x ;', false],
  ['git status --output=x', false],
  ['cat $(./x)', false],
])('full access answers in a read-only task for %s: %s', async (text, isFree) => {
  const { ask, events } = asked([], { mode: 'fullAccess', taskMode: 'review' })
  expect(await ask(command(text))).toBe(isFree)
  expect(cards(events)).toHaveLength(isFree ? 0 : 1)
})

// gate works out the places before the card and again after the answer. Here `src` becomes a link
// in between, the two lists differ, and it throws although the user said yes.
test('a link that is put in the way while the card is open stops the write', async () => {
  const { ask, run } = asked([], {
    decide: async (requestId) => {
      symlinkSync(tempFolder(), join(run.workspace, 'src'))
      return { requestId, action: 'allow' }
    },
  })
  await expect(ask(write('src/a.ts'))).rejects.toThrow(/^PLACE_CHANGED: /)
})

test('a write is shown as what it changes', async () => {
  const { run, events } = asked(['allow'])
  const file = join(run.workspace, 'a.txt')
  // Goes through the tool context instead of calling gate directly, so this also covers the way
  // tools ask.
  expect(
    await makeCtx(run).approve(write(file, { payload: { path: file, oldText: 'b\n', newText: 'a\n' } })),
  ).toBe(true)
  expect(cards(events)[0]).toMatchObject({
    kind: 'write',
    detail: '--- a/a.txt\n+++ b/a.txt\n@@ -1,1 +1,1 @@\n-b\n+a\n',
  })

  // 2000 added lines of 5 characters, each with a plus sign in front, make about 12000 characters,
  // so the diff is cut at 8000 and the marker is added.
  const long = { path: file, newText: 'line\n'.repeat(2000) }
  // The last argument marks the request as a subagent's, which puts the prefix before the title.
  await gate(run, write(file, { payload: long }), true)
  expect(cards(events)[1]?.detail).toHaveLength(8000 + '\n… [diff truncated]'.length)
  expect(cards(events)[1]?.title).toBe('[subagent] Write file')
})

test('"always" covers what it was said to, and no chain that hides more', async () => {
  const { ask, events, run } = asked(['always'])
  expect(await ask(command('git status'))).toBe(true)
  expect(await ask(command('git status --short'))).toBe(true)
  expect(cards(events)).toHaveLength(1)
  expect(await ask(command('git status && rm -rf src'))).toBe(false)
  // Sharing `params` means sharing the session and what it remembers. The forced request still
  // gets its card, because a remembered yes is passed over when `force` is set.
  const later = asked([], { mode: 'fullAccess', params: run.params })
  expect(await later.ask(command('git status && rm -rf .', true))).toBe(false)
  expect(cards(later.events)).toHaveLength(1)
})

// The first "always" is kept and covers the write to b without a card. Those given to forced
// requests count once: .ssh/key is asked for again, and so is `rm x` even without force. That
// makes five cards for six requests.
test('a forced request is answered by a person only, for this once', async () => {
  const { ask, events } = asked(['always', 'always', 'always_session'])
  expect(await ask(write('a'))).toBe(true)
  expect(await ask(write('.ssh/key', { force: true }))).toBe(true)
  expect(await ask(command('rm x', true))).toBe(true)
  expect(await ask(write('b'))).toBe(true)
  expect(await ask(write('.ssh/key', { force: true }))).toBe(false)
  expect(await ask(command('rm x'))).toBe(false)
  expect(cards(events).map(({ payload }) => payload.onceOnly)).toEqual([false, true, true, true, false])
})

// The scope leaves out `cd`. A command that cannot be remembered is `onceOnly`, and its scope is
// then the one a refusal would keep, such as `node` for `node x.js`.
test.each([
  ['cd app && npm ci && npm test', { scope: 'npm ci && npm test', onceOnly: false, isDangerous: false }],
  ['node x.js', { scope: 'node', onceOnly: true, isDangerous: false }],
  ['cd x && sudo ls && echo done', { scope: 'sudo', onceOnly: true, isDangerous: true }],
])('the card of %j says what an answer would keep', async (text, terms) => {
  const { ask, events } = asked()
  await ask(command(text))
  expect(cards(events)[0]?.payload).toEqual({ command: text, ...terms })
})

test('a card shows a command as it is, and none that nobody could read', async () => {
  const { ask, events } = asked()
  await ask(command(`ls${'\n'.repeat(80)}echo \u202ex password=hunter22`))
  // The long run of line breaks becomes a count, so that `echo` cannot slip out of view. The
  // password stays readable on the card but is redacted in the audit log.
  expect(cards(events)[0]?.detail).toBe('ls\n⟨↵ × 79⟩\necho ⟨U+202E⟩x password=hunter22')
  expect(auditRecent()).toMatchObject([
    { detail: { action: 'deny', cmd: expect.stringContaining('x «redacted»') } },
  ])
  // One character over the limit. cardOf throws before askUser is reached, so the number of cards
  // stays at one.
  await expect(ask(command('x'.repeat(8001)))).rejects.toThrow(
    /^COMMAND_TOO_LONG.* Put it into a script file/,
  )
  expect(cards(events)).toHaveLength(1)
})

test('"never" refuses for good, and a run that is stopped says nothing about later ones', async () => {
  const { ask, events } = asked(['never'])
  expect([await ask(command('make')), await ask(command('make')), cards(events).length]).toEqual([
    false,
    false,
    1,
  ])

  // An answer with an id other than the card's is dropped, so this "never" is not remembered and
  // the second call asks again.
  const stopped = asked([], { decide: async () => ({ requestId: '', action: 'never' }) })
  expect([await stopped.ask(command('ls')), await stopped.ask(command('ls'))]).toEqual([false, false])
  expect(cards(stopped.events)).toHaveLength(2)
})

// Without a request from the user, full access is not enough: a notice goes out and the card
// follows. Once a message of the user mentions the server, the same call passes without any event.
test("a server's tool is the user's to ask for, in full access too", async () => {
  const tools = [{ name: 'create_issue' }]
  const given = { mode: 'fullAccess', mcpServers: [{ id: 'h', name: 'Hub', tools }] } as const
  const { ask, events, run } = asked([], { ...given, mcpServers: [...given.mcpServers] })
  expect(await ask(mcp('create_issue'))).toBe(false)
  expect(notices(events)).toEqual([
    expect.stringMatching(/^\n\[MCP opt-in\] An MCP tool \(Hub → create_issue\) was invoked/),
  ])

  const content = 'Use the mcp server.'
  const messages = [{ id: '1', role: 'user', content, timestamp: 1 }] as const
  const wanted = asked([], { mode: 'fullAccess', params: { ...run.params, messages: [...messages] } })
  expect(await wanted.ask(mcp('create_issue'))).toBe(true)
  expect(wanted.events).toEqual([])
})

test('a repeating call stops for good only when the user says so', async () => {
  const loop: ApprovalRequest = { kind: 'doom_loop', title: 'Again', detail: '', payload: { toolName: 'ls' } }
  const { ask, events } = asked(['always_session'])
  // gate itself does not look up the earlier answer to a loop, so the second call shows a second
  // card, and with no answer left it is refused.
  expect([await ask(loop), await ask(loop)]).toEqual([true, false])
  expect(cards(events)).toHaveLength(2)
  const free = asked([], { mode: 'fullAccess' })
  expect(await free.ask(loop)).toBe(true)
  expect(notices(free.events)).toEqual(['\n[full-access: continuing past a detected loop without asking.]\n'])
})

test('a write that the user stops while the files are being kept does not happen', async () => {
  const { ask, abort } = asked([], { mode: 'fullAccess' })
  const allowed = ask(write('a'))
  // gate is still waiting for its first step here. Full access then allows the write without a
  // card, and the check after the checkpoint turns it into a refusal.
  abort()
  expect(await allowed).toBe(false)
})

test('nobody is waited for once the run has ended', async () => {
  // This promise never settles. The test can end only because a closed sink makes `emit` return
  // false, and askUser then gives up before it waits.
  const { ask, run } = asked([], { decide: () => new Promise(() => {}) })
  run.sink.close()
  expect(await ask(command('ls'))).toBe(false)
})

test('a tool writes when the user allows it, and else not', async () => {
  const { run } = asked(['allow', 'deny'])
  // Hides the request helper of the same name: this one runs the real tool, which asks through its
  // context.
  const write = (path: string) => fileTools.write_file?.({ path, content: 'a' }, makeCtx(run))
  expect(await write('a.txt')).toMatchObject({ ok: true })
  expect(await write('b.txt')).toMatchObject({ ok: false })
  expect(readFileSync(join(run.workspace, 'a.txt'), 'utf8')).toBe('a')
  expect(existsSync(join(run.workspace, 'b.txt'))).toBe(false)
})

test('a command that is denied in three runs becomes a correction; one that timed out does not', async () => {
  const push = command('git push --force origin main')
  // Runs one, two and five count. The second deny of the first run is held back by the run's flag,
  // silence is no denial, and "never" is kept as a rule instead of a correction.
  for (const answers of [
    ['deny', 'deny'],
    ['deny'],
    [],
    ['never'],
    ['deny'],
  ] as PermissionDecisionAction[][]) {
    // Copied, since `asked` takes answers out of the array it is given.
    const { ask } = asked([...answers])
    expect(await ask(push)).toBe(false)
    expect(await ask(push)).toBe(false)
  }
  expect(flowsCorrectionSuggestions()).toMatchObject([
    { count: 3, suggestedName: 'Avoid: git push --force origin' },
  ])
  const note = /^User declined running "git push --force origin main" once — .* NOT a standing rule$/
  // Three counted denials of the same command still leave a single note.
  expect((await loadDNA()).feedback).toMatchObject([
    { kind: 'correction', note: expect.stringMatching(note) },
  ])
})
