/*
 * Checks how approval rules are derived from a request, matched, stored, listed and taken back.
 * The first half works on command text: which keys it gives, which commands no rule may stand for,
 * and what a fixed set of rules says to a chain. The second half goes through sessions and the two
 * rule files, where a new session that loads a workspace's rules plays the part of a restart. Each
 * test gets its own data folder and session id.
 */
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { commandParts } from './commandParts.ts'
import { isRememberable, type RuleRequest, ruleKeysFor, ruleMatches, ruleVerdict, scopeText } from './keys.ts'
import { list, revoke } from './manage.ts'
import { approvalRulesPath, denyRulesPath, persistRules, workspaceHashKey } from './ruleFiles.ts'
import {
  clearApprovalRules,
  clearPersistentApprovalRules,
  clearPersistentDenyRules,
  loadSessionRules,
  rememberAllow,
  rememberDeny,
  sessionVerdict,
} from './sessions.ts'

const WS = '/work/project'
const run = (command: string): RuleRequest => ({
  kind: 'command',
  title: 'Run command',
  payload: { command },
})
const stored = (path: string) => JSON.parse(readFileSync(path, 'utf8'))

let session: string
// The rule files must start out absent, since several tests compare their whole content or expect
// that none was written. The new session id keeps out what earlier tests remembered in memory.
beforeEach(() => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  session = crypto.randomUUID()
})

// The `cd` gives no key because a change of folder before the actual command asks for nothing. A
// pipe separates commands just as `&&` does, so the card joins the keys with `&&` whatever the
// separator was.
test.each([
  ['git push --force', ['cmd:git push'], 'git push'],
  ['GIT  Push', ['cmd:git push'], 'git push'],
  ['ls -la', ['cmd:ls'], 'ls'],
  ['  docker ', ['cmd:docker'], 'docker'],
  ['Python -m pytest', ['cmd:python -m'], 'python -m'],
  ['cd app && npm ci | tee log', ['cmd:npm ci', 'cmd:tee'], 'npm ci && tee'],
  ['TOKEN=abc make', ['cmd:make'], 'make'],
  ['', [], ''],
])('%j has the keys %j, which its card calls %j', (command, keys, scope) => {
  expect(ruleKeysFor(run(command))).toEqual(keys)
  expect(scopeText(command)).toBe(scope)
  // The user may confirm the text of the card as it stands, so reading it again has to lead to the
  // same rules.
  expect(ruleKeysFor(run(scope))).toEqual(keys)
})

test('requests of other kinds have keys of their own', () => {
  const search = { kind: 'mcp', title: '', detail: 'A → search', payload: { toolName: 'search' } }
  expect(ruleKeysFor(search)).toEqual(['mcp:A → search'])
  const rules = { allow: new Set(['mcp:A → search', 'mcp:search']), deny: new Set<string>() }
  expect(ruleVerdict(rules, search)).toBe('allow')
  // The key comes from the detail, which names the server. Neither the rule for server A nor
  // `mcp:search`, made of the tool name alone, may cover the same tool on server B.
  expect(ruleVerdict(rules, { ...search, detail: 'B → search' })).toBeNull()
  expect(ruleKeysFor({ kind: 'write', title: '', payload: { path: 'a' } })).toEqual(['write'])
})

// The rows fail for different reasons: a program that runs whatever it is told, a variable set for
// the command, an option that acts, a word the shell would replace, or a file that is read or
// written. In the last row `2>&1x` does not join two streams; `>&` followed by `1x` names a file,
// so the part is not bare.
test.each([
  'bash build.sh',
  '/bin/sh x',
  'python3.12 x.py',
  "psql -c 'select 1'",
  'sqlite3 a.db .tables',
  'env make',
  'ls | xargs rm',
  'sudo ls',
  'PATH=. ls',
  'git -C x status',
  'git config alias.x !sh',
  'pnpm dlx x',
  'find . -name x -delete',
  'find . -exec rm {} +',
  '$CMD x',
  '"git status"', // a program of that name
  'ls\u00a0-la', // and another one
  'npm test > package.json',
  'sort < .env',
  'npm test 2>&1x',
])('no rule can stand for %j', (command) => {
  expect(isRememberable(run(command))).toBe(false)
  // Even if "always" is sent for such a command, the session must go on asking.
  rememberAllow(session, WS, run(command))
  expect(sessionVerdict(session, run(command))).toBeNull()
})

// A shorter command rule covers a longer key only up to a space, which is why `cmd:gi` does not
// reach `cmd:git`. Keys of other kinds have to match exactly.
test.each([
  ['cmd:git', 'cmd:git push', true],
  ['cmd:git push', 'cmd:git push', true],
  ['cmd:git push', 'cmd:git', false],
  ['cmd:gi', 'cmd:git', false],
  ['mcp:a', 'mcp:a b', false],
])('the rule %j covers %j: %s', (rule, key, covers) => {
  expect(ruleMatches(new Set([rule]), key)).toBe(covers)
})

describe('with "npm test", "git" and "echo" allowed and "rm" denied', () => {
  // `cmd:git` stands for every subcommand, yet `--output=x` and `>log` still get null because they
  // write a file. Denials are looked up before completeness counts: `X=1 /bin/r\m x` loses its
  // backslash and path, becomes `cmd:rm` and is denied. Where the reading may miss a command, as
  // with `$(make)`, the result is null, so the user is asked.
  const rules = { allow: new Set(['cmd:npm test', 'cmd:git', 'cmd:echo']), deny: new Set(['cmd:rm']) }
  test.each([
    ['npm test -- --run', 'allow'],
    ['cd "my app" && npm test 2>&1 | echo', 'allow'],
    ['git commit -m "a; b && c" &>/dev/null', 'allow'],
    ['git log 2>/dev/null >&2', 'allow'],
    ['git log >log', null],
    ['git log --output=x', null],
    ['g\\it "st"atus', 'allow'],
    ["git log --format='$(x) `y`'", 'allow'],
    [`echo "it's" \\; \${HOME}`, 'allow'],
    ['npm install', null],
    ['npm test && make', null],
    ['npm test & make', null],
    ['npm test\nmake', null],
    ['echo a | sh', null],
    ['npm test; rm -rf x', 'deny'],
    ['X=1 /bin/r\\m x', 'deny'],
    ['make && rm x', 'deny'],
    ['cd $(make)', null],
    ['echo "$(make)"', null],
    ['echo `make`', null],
    ['git diff <(make)', null],
    ['(make)', null],
    // What a shell reads in another way than it looks: the quote does not hide the second command.
    ["echo # it's\nmake # it's", null],
    ["echo $'it\\'s'; make '", null],
    ["echo <<'E'\necho it's\nE\nmake '", null],
    [`echo "\${x:-"}; make "`, null],
    ['echo \\\\; make', null],
  ])('%j: %s', (command, verdict) => {
    expect(ruleVerdict(rules, run(command))).toBe(verdict)
  })

  test('compound commands are never covered, whatever was allowed', () => {
    // Every key that `if true; then make; fi` gives is allowed here, so only the check for
    // compound words in `commandParts` holds it back. Otherwise `then make` would run `make` under
    // the key `cmd:then`.
    const all = {
      allow: new Set(['cmd:if', 'cmd:then', 'cmd:fi', 'cmd:{', 'cmd:}']),
      deny: new Set<string>(),
    }
    expect(ruleVerdict(all, run('if true; then make; fi'))).toBeNull()
    expect(ruleVerdict(all, run('{ make; }'))).toBeNull()
  })
})

test('the Windows shell knows neither single quotes nor backslashes', () => {
  const read = (command: string) => {
    // The second argument forces the Windows reading, so the test gives the same result on any
    // system.
    const { parts, complete } = commandParts(command, true)
    return [...parts.map(({ words }) => words), complete]
  }
  // The single quotes hide nothing, so `&` separates and `del` shows up as a command of its own.
  // They also make the reading incomplete, whereas `^"` below is a plain character and leaves it
  // complete.
  expect(read("echo ' & del x '")).toEqual([['echo', "'"], ['del', 'x', "'"], false])
  expect(read('echo C:\\"a & b" 2>nul')).toEqual([['echo', 'C:\\a & b'], true])
  expect(read('echo ^" & del x ^"')).toEqual([['echo', '"'], ['del', 'x', '"'], true])
})

test('"always" holds for the workspace until it is revoked, also in the open session', () => {
  loadSessionRules(session, WS)
  rememberAllow(session, WS, run('npm install left-pad'))
  // The rule was stored for the path without a slash and is found under the hash of the path with
  // one: both must name the same workspace.
  expect(stored(approvalRulesPath())).toEqual({
    [workspaceHashKey(`${WS}/`)]: {
      'cmd:npm install': { command: 'npm install left-pad', ts: expect.any(Number) },
    },
  })
  // Only the owner may read or write the file, since it holds commands as they were typed.
  expect(statSync(approvalRulesPath()).mode & 0o777).toBe(0o600)

  const next = crypto.randomUUID()
  loadSessionRules(next, WS)
  expect(sessionVerdict(next, run('npm install other'))).toBe('allow')
  const elsewhere = crypto.randomUUID()
  loadSessionRules(elsewhere, '/work/other')
  expect(sessionVerdict(elsewhere, run('npm install other'))).toBeNull()

  expect(revoke(WS, 'cmd:npm install')).toBe(1)
  // `session` had the rule from `rememberAllow` and `next` from the file; revoking has to reach
  // both copies in memory. A workspace without rules then leaves the file altogether.
  for (const open of [session, next]) expect(sessionVerdict(open, run('npm install other'))).toBeNull()
  expect(stored(approvalRulesPath())).toEqual({})
})

test('"always" on a chain remembers every part of it, or what was typed in its place', () => {
  const chain = run('cd app && npm ci && npm test')
  // The typed scope replaces the chain, so only `cmd:npm ci` is kept. The chain stays open because
  // its `npm test` is not covered yet.
  rememberAllow(session, null, chain, ' npm ci ')
  expect(sessionVerdict(session, run('npm ci'))).toBe('allow')
  expect(sessionVerdict(session, chain)).toBeNull()
  rememberAllow(session, null, chain)
  expect(sessionVerdict(session, chain)).toBe('allow')
  expect(sessionVerdict(session, run('cd x && rm -rf y'))).toBeNull()
  // Without a workspace the rules live in the session alone.
  expect(existsSync(approvalRulesPath())).toBe(false)
})

test('"never" outlives a restart under its own key and under the wider one', () => {
  rememberDeny(session, WS, run('git push --force'), 'git')
  expect(sessionVerdict(session, run('git push'))).toBe('deny')
  // `ruleVerdict` looks up denials exactly, while a permission also covers longer keys. The wider
  // `cmd:git` therefore doesn't stop `git status`, and `git push` needs its own key.
  expect(sessionVerdict(session, run('git status'))).toBeNull()
  const later = crypto.randomUUID()
  loadSessionRules(later, WS)
  expect(sessionVerdict(later, run('git push'))).toBe('deny')
})

test('a workspace keeps its 100 newest rules', () => {
  const hash = workspaceHashKey(WS)
  // The clock ran ahead once.
  const rules = Array.from({ length: 100 }, (_, i) => [`cmd:${i}`, { command: '', ts: 1e15 + i }])
  writeFileSync(
    approvalRulesPath(),
    JSON.stringify({ other: { write: {} }, [hash]: Object.fromEntries(rules) }),
  )
  // The 100 stored times lie far in the future, so the new rule looks like the oldest of all. It
  // must stay nevertheless, and `cmd:0`, the oldest of the others, makes room.
  persistRules('allow', WS, ['cmd:new'], `password=hunter22 ${'x'.repeat(400)}`)
  const file = stored(approvalRulesPath())
  expect(Object.keys(file[hash])).toHaveLength(100)
  expect(file[hash]).not.toHaveProperty('cmd:0')
  expect(file[hash]['cmd:new'].command).toMatch(/^«redacted» x+$/)
  // The secret is replaced and the text cut: 11 characters up to the first `x`, then 289 of the
  // 400.
  expect(file[hash]['cmd:new'].command).toHaveLength(300)
  expect(file.other).toHaveProperty('write')
})

test('the list shows the newest rule first and the workspace that is asked for in front', () => {
  expect(list(WS)).toEqual({ groups: [], total: 0, file: approvalRulesPath() })
  const entry = (ts: number) => ({ command: 'x', ts })
  const hash = workspaceHashKey(WS)
  writeFileSync(
    approvalRulesPath(),
    JSON.stringify({ other: { write: entry(1) }, [hash]: { a: entry(1), b: 7 }, x: [] }),
  )
  writeFileSync(denyRulesPath(), JSON.stringify({ [hash]: { c: entry(2) } }))
  expect(list(WS)).toMatchObject({
    groups: [
      {
        workspace: WS,
        workspaceHash: hash,
        rules: [
          { key: 'c', allow: false },
          { key: 'a', command: 'x', allow: true },
        ],
      },
      { workspace: 'other', rules: [{ key: 'write' }] },
    ],
    total: 3,
  })
  expect(revoke('*', ' write ')).toBe(1)
  // An empty key removes nothing, even with `*` for all workspaces.
  expect(revoke('*', '')).toBe(0)
  expect(list().total).toBe(2)
})

test('clearing counts what the sessions and both files held', () => {
  // Sessions of earlier tests still hold rules in memory and would be counted below.
  clearApprovalRules()
  rememberAllow(session, null, run('make'))
  rememberAllow(session, WS, run('ls'))
  rememberDeny(session, WS, run('rm x'))
  expect([clearApprovalRules(), clearPersistentApprovalRules(), clearPersistentDenyRules()]).toEqual([
    2, 1, 1,
  ])
  expect(sessionVerdict(session, run('rm x'))).toBeNull()
  expect(existsSync(approvalRulesPath()) || existsSync(denyRulesPath())).toBe(false)
})
