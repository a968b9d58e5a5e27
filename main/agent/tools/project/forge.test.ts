import { expect, test } from 'vitest'
import { gitRepo } from '../../../../test/support/gitRepo.ts'
import { standIns } from '../../../../test/support/programs.ts'
import { toolContext } from '../../../../test/support/toolContext.ts'
import { executeTool } from '../dispatch.ts'

/**
 * Without a remote no client is named by the repository, so the choice falls to the first one
 * installed.
 */
function published(remote = '') {
  const { root, git } = gitRepo({ 'a.txt': '' })
  if (remote) git('remote', 'add', 'origin', remote)
  const { ctx, asked } = toolContext(root)
  return { asked, call: (name: string, args: object = {}) => executeTool(name, JSON.stringify(args), ctx) }
}

const URL = 'https://github.com/a/b/pull/7'
/** The client asks for its version first. */
const client = (rest: string) => `[ "$1" = --version ] && echo 2.0 && exit; ${rest}`

test('a pull request is opened with its words as they are, once the user has read them', async () => {
  const { asked, call } = published()
  const calls = standIns({ gh: client(`echo ${URL}`) })
  // The title looks like an option and holds a shell substitution, and the base starts with a
  // dash. Each must arrive unchanged, in one word with its own option.
  const args = { title: '--web $(touch x)', body: 'What "it" does\n- `a`', base: '-x', draft: true }
  expect((await call('create_pull_request', args)).output).toBe(`Pull request created: ${URL}`)
  expect(asked).toMatchObject([
    { payload: { command: 'gh pr create' }, detail: expect.stringContaining(args.body) },
  ])
  // The last call is compared because the version check comes before it. The body travels by
  // standard input, which "--body-file=-" tells gh to read.
  expect(calls('gh').at(-1)).toMatchObject({
    args: ['pr', 'create', '--title=--web $(touch x)', '--body-file=-', '--base=-x', '--draft'],
    input: args.body,
  })
})

test('pr_status lists what is open', async () => {
  const { call } = published()
  const items = JSON.stringify([{ number: 7, title: "It's in", state: 'OPEN', url: URL }])
  // The quoted EOF keeps the shell from expanding anything in the JSON, and the here-document lets
  // the apostrophe in the title through.
  standIns({ gh: `cat <<'EOF'\n${items}\nEOF` })
  expect((await call('pr_status')).output).toBe(
    `Open pull requests (1):\n  #7 [OPEN] It's in\n        ${URL}`,
  )
  standIns({ gh: 'echo "[]"' })
  expect((await call('pr_status')).output).toBe('No open pull requests.')
  // Exit code 0 with something other than JSON has to be reported as unreadable, not as an empty
  // list.
  standIns({ gh: 'echo "new form"' })
  expect((await call('pr_status')).output).toMatch(
    /^pr_status failed: the answer of gh could not be read: new form/,
  )
  // The text on stderr holds "auth login", which picks the hint that is added as the fix.
  standIns({ gh: 'echo "To get started, please run:  gh auth login" >&2; exit 4' })
  expect((await call('pr_status')).output).toMatch(/Fix: run gh auth login, then retry\.$/)
})

test('git_platform takes the client that fits the remote', async () => {
  // The host is not gitlab.com; it is enough that the remote contains "gitlab" somewhere.
  const { asked, call } = published('git@gitlab.example.org:a/b.git')
  const item = JSON.stringify([{ iid: 3, title: 'Slow', state: 'opened', web_url: 'https://x/3' }])
  // Both clients answer the version check, so only the remote can decide. The address on stderr
  // must not disturb the JSON on stdout.
  const calls = standIns({ gh: client('exit 1'), glab: client(`echo '${item}'; echo https://x/4 >&2`) })
  const { output } = await call('git_platform', { action: 'list_issues', limit: 99 })
  expect(output).toBe('Open issues (1):\n  #3 [opened] Slow\n        https://x/3')
  // The limit of 99 that was asked for arrives as 30.
  expect(calls('glab').at(-1)?.args).toEqual(['issue', 'list', '--per-page=30', '--output=json'])
  await call('git_platform', { action: 'create_pr', title: 'T', body: '-B' })
  expect(calls('glab').at(-1)?.args).toEqual(['mr', 'create', '--title=T', '--description=-B', '--yes'])
  // Listing the issues asked for nothing; only the creation did.
  expect(asked.map(({ payload }) => payload.command)).toEqual(['glab mr create'])
})

test('a missing client is named with its command, before anybody is asked', async () => {
  const { asked, call } = published('https://github.com/a/b')
  standIns({}, { alone: true })
  const hint =
    'GitHub CLI (gh) is not installed — install from https://cli.github.com then run: gh auth login'
  expect((await call('create_pull_request', { title: 'T', body: '' })).output).toBe(hint)
  expect((await call('pr_status')).output).toBe(`pr_status failed: ${hint}`)
  const created = await call('git_platform', { action: 'create_issue', title: 'T', provider: 'github' })
  expect(created.output).toBe(`git_platform: ${hint}, then retry. Nothing was run.`)
  // The client is looked for before the approval, so nobody approves a command that can't run.
  expect(asked).toEqual([])
})
