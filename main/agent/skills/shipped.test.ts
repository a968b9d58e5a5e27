/*
 * Holds the skills in resources/skills to what the program can do with them: the catalogue offers
 * them, the tools they name exist, their shell blocks run, and tasks in English and Arabic call up
 * the right one. The folders and their shell blocks are read while the file loads, because the
 * tables of test.each must exist before any test starts. The path is relative, so the tests must
 * run from the folder that holds resources.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { CORE_DEFS } from '../../../shared/tools/catalogue/index.ts'
import { TASK_SLUGS, taskFile } from '../../../test/skills/play.js'
import { gitRepo } from '../../../test/support/gitRepo.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { scanUntrustedText } from '../gates/injectionScan.ts'
import { listMarketplaceSkills } from './catalogue.ts'
import { matchSkillsForTask } from './match/match.ts'

const SHIPPED = 'resources/skills'
/**
 * Only folders count as skills; a loose file beside them is passed over. A folder without a
 * SKILL.md makes the whole file fail while loading, since its text is read for the commands below.
 */
const slugs = readdirSync(SHIPPED).filter((name) => statSync(join(SHIPPED, name)).isDirectory())
const textOf = (slug: string) => readFileSync(join(SHIPPED, slug, 'SKILL.md'), 'utf8')

beforeEach(() => {
  // The root of the builtin skills is worked out from this variable at each call, so setting it
  // before each test is enough.
  vi.stubEnv('VAROVA_SKILLS_BUILTIN_DIR', SHIPPED)
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
})

test('the catalogue offers every skill once', async () => {
  const offered = await listMarketplaceSkills(tempFolder())
  // Comparing whole lists catches a skill that is missing as well as one offered twice.
  expect(offered.map(({ slug }) => slug).sort()).toEqual(slugs)
})

test.each(slugs)('%s names only tools that there are, and alarms no scan', (slug) => {
  const tools = new Set(CORE_DEFS.map(({ name }) => name))
  // Takes lowercase words in backticks that have at least one underscore, so read_file would be
  // checked but grep would not. Any other name of that shape in backticks, such as a variable,
  // must be a tool too or the test fails.
  const named = [...textOf(slug).matchAll(/`([a-z0-9]+(?:_[a-z0-9]+)+)`/g)].map(([, name = '']) => name)
  expect(named.filter((name) => !tools.has(name))).toEqual([])
  expect(scanUntrustedText(textOf(slug))).toEqual([])
})

/**
 * Each fenced sh block becomes a test of its own. The fence may be indented by spaces, as inside a
 * list, and the lazy match ends at the first closing fence, so two blocks never run together.
 */
const commands = slugs.flatMap((slug) =>
  [...textOf(slug).matchAll(/^ *```sh\n(.*?)^ *```/gms)].map(([, block = '']) => ({ slug, block })),
)

// Every block gets a fresh repository with just a README, so it can't build on what an earlier
// block did. With these flags a failing command, an unset variable or a failure inside a pipe ends
// bash with an error, which execFileSync throws. Windows is left out because bash is needed.
test.skipIf(process.platform === 'win32').each(commands)('the commands of $slug run: $block', ({ block }) => {
  const { root } = gitRepo({ 'README.md': 'Hello' })
  execFileSync('bash', ['-euo', 'pipefail', '-c', block], { cwd: root, stdio: 'pipe' })
})

// A skill that is named to no purpose may cost the agent a round.
test.each([
  ['add an endpoint that returns the latest orders', 'api-design'],
  ['Add a REST route for deleting users', 'api-design'],
  ['أضف واجهة برمجية للطلبات', 'api-design'],
  ['translate the settings page to Arabic', 'arabic-first'],
  ['the layout is wrong in RTL', 'arabic-first'],
  ['ترجم الصفحة إلى العربية', 'arabic-first'],
  ['review my diff before I merge', 'code-review'],
  ['can you review this PR?', 'code-review'],
  ['راجع التغييرات', 'code-review'],
  ['the app crashes when I click save', 'debug-protocol'],
  ['I get an exception in the parser, find out why', 'debug-protocol'],
  ['login fails with error 500', 'debug-protocol'],
  ['it is not working on Windows', 'debug-protocol'],
  ['التطبيق يتوقف عند الحفظ', 'debug-protocol'],
  ['write a README for this project', 'docs-writing'],
  ['Add a tutorial for new users', 'docs-writing'],
  ['اكتب توثيق للمشروع', 'docs-writing'],
  ['squash my last three commits', 'git-workflow'],
  ['I have a merge conflict', 'git-workflow'],
  ['I lost my changes after a reset, get them back', 'git-workflow'],
  ['build me an app for my restaurant', 'grill-first'],
  ['make a game', 'grill-first'],
  ['أريد متجر لبيع الكتب', 'grill-first'],
  ['اعمل لي تطبيق للمطعم', 'grill-first'],
  ['The list page is slow with 10000 rows', 'performance-profiling'],
  ['الصفحة بطيئة جدا', 'performance-profiling'],
  ['memory grows the longer it runs', 'performance-profiling'],
  ['make the search faster', 'performance-profiling'],
  ['plot the sales from this CSV', 'python-data'],
  ['load the file with pandas and group by month', 'python-data'],
  ['حلل بيانات المبيعات', 'python-data'],
  ['write the changelog for 2.0', 'release-notes'],
  ['release notes for the next version', 'release-notes'],
  ['what is inside this exe?', 'reverse-engineering'],
  ['decompile the apk', 'reverse-engineering'],
  ['check the project for SQL injection', 'security-audit'],
  ['is my password stored safely?', 'security-audit'],
  ['هل توجد ثغرات في المشروع؟', 'security-audit'],
  ['write a regression test for this bug', 'tdd-red-green'],
  ['add tests for the parser, coverage is low', 'tdd-red-green'],
  ['اكتب اختبارات للمحلل', 'tdd-red-green'],
  ['make the site accessible', 'web-quality'],
  ['the page must work with the keyboard', 'web-quality'],
  ['build a landing page for my bakery', 'web-verify'],
  ['the button on the form looks ugly', 'web-verify'],
  ['صمم صفحة هبوط', 'web-verify'],
  ['rename getUser to fetchUser', undefined],
  ['update the dependencies', undefined],
  ['move the helpers into their own folder', undefined],
  ['thanks, that was great', undefined],
  ['شكرا', undefined],
  ['explain how the router works', undefined],
  ['which version of node do I need?', undefined],
  ['add a dark mode toggle', undefined],
  ['run the linter', undefined],
  ['delete the unused imports', undefined],
  ['change the port to 8080', undefined],
  ['continue', undefined],
  ['sort the imports in all files', undefined],
  ['install prettier', undefined],
  ['كيف حالك؟', undefined],
])('%s: %s', async (task, wanted) => {
  // The workspace is a new folder, so it brings no skills of its own into the match.
  const found = await matchSkillsForTask(tempFolder(), task)
  // Only the best match is compared. Where undefined is wanted, the list must be empty: even one
  // weak match would fail.
  expect(found[0]?.slug).toBe(wanted)
  expect(found.length).toBeLessThanOrEqual(3)
})

test('every shipped skill has a task that calls for it', async () => {
  // A skill added without a task, or a task left behind by a removed skill, fails here.
  expect(TASK_SLUGS).toEqual(slugs.toSorted())
  for (const slug of slugs) {
    const found = await matchSkillsForTask(tempFolder(), readFileSync(taskFile(slug, 'request.txt'), 'utf8'))
    // Any place among the matches is enough here, while the table above asks for the first.
    expect(found.map((skill) => skill.slug)).toContain(slug)
  }
})
