/*
 * Types slash commands into the store as a user would and reads the outcome from three places: the
 * rows of the conversation, the notice and the panel. The fake bridge supplies what git, the disk,
 * the shell, the model and the MCP servers would answer, and records the calls made to it. Each
 * test starts from a newly opened conversation. `typedPath` is the exception: it is called
 * directly, with a table of folders and paths.
 */
import { beforeEach, expect, test } from 'vitest'
import { openConversation, rows } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../store/appStore.ts'
import { typedPath } from './typedPath.ts'

/**
 * A function, not a snapshot: each `store()` reads the state as it is after the last command.
 */
const store = useAppStore.getState
const say = (text: string) => store().sendMessage(text)
/**
 * The second value is the tag of the row, `system-status` for what a command says itself.
 */
const answers = () => rows().map(({ content, model }) => [content, model])

beforeEach(() => openConversation())

/**
 * An empty patch makes `gitDiff` answer with no entries, while `changed` still names files: that
 * is how a tree with only new files looks.
 */
const repository = (patch: string, changed: string[] = []) =>
  fakeBridge.answer({
    gitStatus: () => ({ isRepo: true, branch: 'main', changed: changed.map((path) => ({ path })) }),
    gitDiff: () => (patch ? [{ path: '(working tree)', patch }] : []),
  })

test('/diff is cut in the conversation, and whole in the panel and the viewer', async () => {
  // The 4000 added lines of three characters each come to 12,000, beyond the 8000 that the
  // conversation shows.
  const patch = `diff --git a/a.ts b/a.ts\n${'+x\n'.repeat(4000)}diff --git a/b.ts b/b.ts\n+y`
  repository(patch)
  await say('/diff "src"')
  expect(fakeBridge.calls('gitDiff')).toEqual([['/w', 'src']])
  // The closing fence has to follow the mark of the cut, or the rest of the conversation would be
  // drawn as code.
  expect(answers()[0]?.[0]).toMatch(/^Unified diff for src\n```diff\n(?:.*\n)+…\[truncated\]\n```$/)
  // The bridge gives one patch, but its two `diff --git` headers make two files. The lines are 1 +
  // 4000 + 2 = 4003.
  expect(store()).toMatchObject({
    capabilityPanel: { kind: 'diff', text: patch },
    diffView: { title: 'Unified diff for src · 2', patch },
    notice: 'Unified diff: 2 files, 4003 lines — shown in the output panel.',
  })
})

test('/diff names new files, and calls only an unchanged tree clean', async () => {
  repository('', ['new.ts', 'lib/b.ts'])
  await say('/diff')
  // `lib` takes in `lib/b.ts` as a folder and leaves out `new.ts`.
  await say('/diff lib')
  repository('')
  await say('/diff')
  expect(answers()).toEqual([
    ['Only new files so far: new.ts, lib/b.ts', 'system-status'],
    ['Only new files so far: lib/b.ts', 'system-status'],
    ['No uncommitted changes — the working tree is clean.', 'system-status'],
  ])
  fakeBridge.answer({ gitStatus: () => null })
  await say('/diff')
  expect(store().notice).toBe('No git repository is open in this workspace.')
})

const file = (name: string) => ({ name, path: `/w/${name}`, type: 'file' as const })
const result = { ok: true, code: 0, stdout: ' 1 pass \n', stderr: '', cmd: 'npm run test', cwd: '/w', ms: 9 }

// In order: a blank `test` script is passed over for `test:ci`; without a readable manifest, a
// file named like a Python test leads to pytest; a typed command goes before the script;
// `contest.py` is no test file, so nothing runs.
test.each([
  ['{"scripts":{"test":" ","test:ci":"x"}}', [], '', 'npm run test:ci'],
  ['no JSON', [file('test_api.py')], '', 'python -m pytest -q'],
  ['{"scripts":{"test":"x"}}', [], ' cargo test', 'cargo test'],
  ['{}', [file('contest.py')], '', undefined],
])('with %s and %o, "/test%s" runs %s', async (manifest, children, argument, command) => {
  // The files lie one folder down, so they are found only if the search goes below the root.
  const lib = { name: 'lib', path: '/w/lib', type: 'dir' as const, children }
  useAppStore.setState({ fileTree: { name: 'w', path: '/w', type: 'dir', children: [lib] } })
  fakeBridge.answer({ readFile: () => manifest, cmdRun: () => result })
  await say(`/test${argument}`)
  expect(fakeBridge.calls('cmdRun').map(([cmd]) => cmd)).toEqual(command ? [command] : [])
})

test.each([
  [{}, 'PASS — exit code 0 in 9 ms.\n```\n$ npm run test\n1 pass\n```'],
  [
    { ok: false, code: 1, stderr: 'oh' },
    'FAIL — exit code 1 in 9 ms.\n```\n$ npm run test\n1 pass\n[stderr]\noh\n```',
  ],
  [
    { ok: false, code: null, ms: 0, stdout: '', error: 'DECLINED' },
    'FAIL — exit code ? in 0 ms.\n```\n$ npm run test\n[DECLINED]\n```',
  ],
  [
    { ok: false, code: null, timedOut: true },
    'TIMEOUT — the test command exceeded its deadline.\n```\n$ npm run test\n1 pass\n```',
  ],
])('/test says how it went: %o', async (outcome, text) => {
  // Each case overrides parts of a passing result; what it leaves out, such as `stdout` in the
  // timeout, stays as it was.
  fakeBridge.answer({ cmdRun: () => ({ ...result, ...outcome }) })
  await say('/test npm run test')
  expect(answers()).toEqual([
    ['Running test command: npm run test', 'system-status'],
    [text, 'system-status'],
  ])
  // The notice takes only the first line, without the output.
  expect(store().notice).toBe(text.split('\n')[0])
})

// The dots are resolved before the folder is compared: `src/../../w/a.ts` leaves `/w` and comes
// back, so it passes, while `/w/../x.txt` ends outside. `/w2` merely begins like `/w`. A Windows
// path matches in either case and with either slash.
test.each([
  ['/w', 'src/a.ts', '/w/src/a.ts'],
  ['/w/', '"my notes.txt"', '/w/my notes.txt'],
  ['/w', 'src/../../w/a.ts', '/w/a.ts'],
  ['/w', '../x.txt', undefined],
  ['/w', '/w/../x.txt', undefined],
  ['/w', '/w2/x.txt', undefined],
  ['/w', ' ', undefined],
  ['C:\\Work', 'c:/work/a.ts', 'C:\\Work/a.ts'],
  ['\\\\server\\share', 'a.ts', '\\\\server\\share/a.ts'],
])('in %s, %j is %s', (folder, typed, path) => {
  expect(typedPath(folder, typed)).toBe(path)
})

test('/explain reads a file of the folder alone, and answers in the language of the user', async () => {
  fakeBridge.answer({ readFile: () => 'x = 1', aiComplete: () => ' يضع x ' })
  await say('/explain ../x.txt')
  // A path outside the folder is told like a missing one, and no file is read.
  expect([store().notice, fakeBridge.calls('readFile')]).toEqual(['Usage: /explain <path>', []])
  store().setLang('ar')
  await say('/explain a.py')
  const [prompt, options] = fakeBridge.calls('aiComplete')[0] as unknown[]
  // The prompt itself stays in English; the system text sets the language of the answer.
  expect(prompt).toBe('Explain this file (/w/a.py).\n\nx = 1')
  expect(options).toMatchObject({ system: expect.stringContaining('باللغة العربية') })
  expect(store().capabilityPanel).toMatchObject({ kind: 'explain', text: 'يضع x' })
})

test.each([
  [' ', undefined, 'The file is empty — nothing to explain.'],
  [
    'x',
    'NO_API_KEY',
    'No model is selected. Open Settings → AI providers and choose a model, then send your message again.',
  ],
  ['x', 'Overloaded', 'Explanation failed: Overloaded'],
])('/explain of %j, when the model says %s', async (content, fault, text) => {
  // With the blank file the command ends before the model is asked, so that row needs no fault.
  fakeBridge.answer({ readFile: () => content, aiComplete: () => Promise.reject(new Error(fault)) })
  await say('/explain a.py')
  expect([answers().at(-1)?.[0], store().notice]).toEqual([text, text])
})

test('/skills switches, lists and tells; no model reads it', async () => {
  // The list is deliberately no array: it has to count as no skills instead of failing.
  fakeBridge.answer({ skillsTrust: () => ({ ok: true }), skillsList: () => 'nothing that we know' })
  // Upper case shows that the word is read in any case.
  await say('/skills ON')
  expect(store().settings.trustWorkspaceSkills).toBe('always')
  expect(fakeBridge.calls('skillsTrust')).toEqual([['/w']])
  await say('/skills')
  await say('/skills list')
  await say('/skills what')
  expect(answers().map(([text]) => text)).toEqual([
    'Skill injection ON — trusted workspace skills are injected from the next run.',
    'Skill injection: on — based on the real workspace trust gate.',
    'Workspace skills (0)\nNo skills are configured for this workspace.',
  ])
  expect(rows().every(({ from }) => from === 'aside')).toBe(true)
  // The unknown word adds no row, which is why four commands leave three answers.
  expect(store().notice).toBe('Usage: /skills on | off | list')
})

test('/mcp lists the servers and tries one out', async () => {
  // `damaged` is no record and is dropped, so the title counts one server. Its missing `toolCount`
  // is shown as 0.
  const servers = [{ id: 'docs', name: 'Docs', state: 'backoff', error: 'refused' }, 'damaged']
  fakeBridge.answer({ mcpServersGet: () => ({ servers }) })
  await say('/mcp')
  expect(answers().at(-1)?.[0]).toBe('MCP servers (1)\n• docs — backoff · 0 tools · refused')
  fakeBridge.answer({ mcpHealthCheck: () => ({ status: 'up', toolCount: 3, latencyMs: 12 }) })
  // Found by its name `Docs`, the server is still reported by its id `docs`.
  await say('/mcp test Docs')
  expect(answers().at(-1)?.[0]).toBe('docs is connected — 3 tool(s), 12 ms.')
  fakeBridge.answer({ mcpHealthCheck: () => ({ status: 'down', lastError: 'refused' }) })
  await say('/mcp test docs')
  expect(answers().at(-1)?.[0]).toBe('docs failed: refused')
  await say('/mcp test other')
  expect(store().notice).toBe('No MCP server matches other.')
})

test('/budget tells what was used and what may be', async () => {
  // The last turn adds up to 1200 + 30 = 1,230 tokens, and `estimated` puts the sign behind it.
  const sessionUsage = { inputTokens: 1200, outputTokens: 30, costUsd: 0.1 }
  useAppStore.setState({ sessionUsage, lastTurnUsage: { ...sessionUsage, estimated: true } })
  await say('/budget')
  expect(answers()[0]?.[0]?.split('\n')).toEqual([
    'Session budget — real usage',
    '• Tokens: 1,200 in / 30 out',
    '• Estimated cost: $0.1000',
    '• Last turn: 1,230 ≈ tokens (estimated marked with approx)',
    '• Task spend cap: unlimited',
  ])
})
