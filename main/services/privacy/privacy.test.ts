/*
 * Runs the export and the clearing functions on real files and checks both the reply and what is
 * left on disk. Before each test the user data moves to a fresh temporary folder, where `put` lays
 * out the files that the services then read. Session approvals live in the memory of the process
 * instead, so a new folder doesn't reset them.
 */
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { approvalRulesPath, denyRulesPath, persistRules } from '../approvals/ruleFiles.ts'
import { rememberAllow } from '../approvals/sessions.ts'
import { setConfineRoot } from '../files/roots.ts'
import { auditRecent } from '../log/audit.ts'
import { remove } from '../sessions/store.ts'
import { clearAllSessions, clearApprovalRules, clearAutoMemory, clearMcpApprovals } from './clear.ts'
import { exportDataZip } from './exportData.ts'

let folder: string
beforeEach(() => {
  folder = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', folder)
  setConfineRoot(null)
})

const put = (path: string, content: string) => writeFileSync(join(folder, path), content)

test('the export holds what is kept, and no secret', async () => {
  // Each differs from the others, so a failed check at the end tells which place has leaked.
  const secrets = ['sk-provider-1', 'api-token-2', 'remote-token-3', 'mcp-value-4']
  const [apiKey = '', apiToken = '', remoteToken = '', value = ''] = secrets
  put(
    'settings.json',
    JSON.stringify({
      ...DEFAULT_SETTINGS,
      memory: 'Be brief.',
      providers: { openai: { apiKey }, xai: { enabled: true } },
      apiServer: { enabled: true, port: 7000, token: apiToken },
      remote: { enabled: true, token: remoteToken },
      mcpServers: [{ id: 'a', name: 'A', env: { TOKEN: value } }],
    }),
  )
  // Without a readable trail the archive would have no audit.jsonl entry.
  put('audit.jsonl', '{"ts":"","kind":"permission"}\n')

  const exported = await exportDataZip(async () => ({ name: 'Mona' }), new Date('2030-01-02T03:04:05.678Z'))
  const path = join(folder, 'exports', 'varova-data-2030-01-02T03-04-05.zip')
  expect(exported).toEqual({ ok: true, path })
  expect(statSync(path).mode & 0o777).toBe(0o600)
  // Stored as they are, the entries can be read in the archive.
  const archive = readFileSync(path, 'utf8')
  const names = ['manifest', 'settings', 'memory', 'usage-log', 'sessions'].map((name) => `${name}.json`)
  const places = [...names, 'dna.json', 'audit.jsonl'].map((name) => archive.indexOf(name))
  // Checks presence and order at once: a name missing after the first gives -1, which breaks the
  // rising row. The comparison function is needed because a plain sort would compare the numbers
  // as text.
  expect(places).toEqual(places.toSorted((a, b) => a - b))
  expect(archive).toContain('"global": "Be brief."')
  expect(archive).toContain('"TOKEN": "«redacted»"')
  // The server was enabled on port 7000; the pattern leaves no room for a port between the two
  // fields.
  expect(archive).toMatch(/"apiServer": \{\s*"enabled": false,\s*"token": "«redacted»"\s*\}/)
  for (const secret of secrets) expect(archive).not.toContain(secret)
})

test('every conversation goes, also those that no list shows', async () => {
  mkdirSync(join(folder, 'sessions'))
  // With the damaged file that makes 306 conversations. One refuses to go, so the first call
  // removes 305, the unreadable one among them, and the second finds just s7.
  for (let at = 0; at < 305; at++) put(`sessions/s${at}.json`, JSON.stringify({ id: `s${at}` }))
  put('sessions/damaged.json', '{')
  const stubborn = async (id: string) => {
    if (id === 's7') throw new Error('busy')
    return remove(id)
  }
  expect(await clearAllSessions(stubborn)).toEqual({ ok: true, removed: 305 })
  expect(await clearAllSessions(remove)).toEqual({ ok: true, removed: 1 })
})

test.each([
  ['# Us\n\nNotes\n\n## Learned\n- a\n', '# Us\n\nNotes\n', true],
  ['## learned\n- a\n\n## Remembered\n- b\n', '## Remembered\n- b\n', true],
  ['# Us\r\n\r\n## Learned\r\n- a\r\n## More\r\n', '# Us\r\n\r\n## More\r\n', true],
  ['## Learned\n- a', '', true],
  ['# Learned\n- a\n', '# Learned\n- a\n', false],
])('of the memory %j the learned section goes', async (memory, rest, cleared) => {
  put('MEMORY.md', memory)
  // The blanks around the path are there to be trimmed. The last row has a heading of the first
  // level, which doesn't count as the learned section: the text stays the same, so `cleared` is
  // false.
  expect(await clearAutoMemory(` ${folder} `, async () => {})).toEqual({ ok: true, cleared })
  expect(readFileSync(join(folder, 'MEMORY.md'), 'utf8')).toBe(rest)
  // The audit names the path after links are resolved, so this holds only while the temporary
  // folder is not reached through a link.
  expect(auditRecent()[0]?.detail).toEqual({ op: 'clear_auto_memory', workspace: folder })
})

test.each([
  [' ', 'WORKSPACE_REQUIRED'],
  ['a/b', 'WORKSPACE_MUST_BE_ABSOLUTE'],
])('the memory of %j is not touched', async (workspace, error) => {
  expect(await clearAutoMemory(workspace, async () => {})).toEqual({ ok: false, cleared: false, error })
})

test('approvals are forgotten in memory and on disk, each counted', () => {
  // Approvals remembered by an earlier test in this process would otherwise add to the count
  // below.
  clearMcpApprovals()
  for (const command of ['ls a', 'make b'])
    rememberAllow('s', null, { kind: 'command', title: '', payload: { command } })
  persistRules('allow', '/a', ['cmd:a', 'cmd:b', 'cmd:c'], 'a')
  persistRules('deny', '/a', ['cmd:d'], 'd')
  // Two from the session, three allowed and one denied on disk: 2 + 3 + 1 = 6.
  expect(clearApprovalRules()).toEqual({ ok: true, cleared: 6 })
  // The rule files must be gone altogether, not just emptied.
  expect([approvalRulesPath(), denyRulesPath()].filter(existsSync)).toEqual([])
  expect(auditRecent()[0]?.detail).toEqual({ op: 'clear_persistent_approvals', count: 6 })
  expect(clearMcpApprovals()).toEqual({ ok: true, cleared: 0 })
})

test('rules that stay on disk are no success', () => {
  // A folder where the rules file belongs makes the deletion fail, which has to come back as `ok:
  // false` rather than as an exception.
  mkdirSync(approvalRulesPath())
  expect(clearApprovalRules().ok).toBe(false)
})
