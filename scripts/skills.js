// Does a shipped skill help? Plays its task with it and without it: npm run skills [slug]. The model answers for money.
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { judge, prepare, TASK_SLUGS, taskFile } from '../test/skills/play.js'
import { ensureBuild, ensurePackages, ROOT } from './setup.js'

const TIMES = 3
const LIMIT_MS = 15 * 60_000

const only = process.argv[2]
const slugs = TASK_SLUGS.filter((slug) => !only || slug === only)
if (slugs.length === 0) stop(`There is no task for "${only}". There are: ${TASK_SLUGS.join(', ')}`)
// Asked before packages and build, so that a missing key costs no wait. With `ollama` no key is
// needed.
if (!process.env.PLIMO_API_KEY && process.env.PLIMO_PROVIDER !== 'ollama')
  stop('Which model? Set PLIMO_PROVIDER, PLIMO_MODEL and PLIMO_API_KEY, as for the command line.')
ensurePackages()
await ensureBuild()

const home = mkdtempSync(join(tmpdir(), 'varova-skills-'))
// Work in an exit handler must be synchronous, hence `rmSync`. It runs after `stop` as well.
process.on('exit', () => rmSync(home, { recursive: true, force: true }))
/**
 * An empty folder in place of the built-in skills: the two rounds differ in nothing else.
 */
const none = join(home, 'none')
mkdirSync(none)

for (const slug of slugs) {
  say(`\n${slug}`)
  for (const [name, skills] of [
    ['with the skill', join(ROOT, 'resources/skills')],
    ['without', none],
  ]) {
    const plays = []
    // One play at a time: each is awaited before the next begins.
    for (let turn = 0; turn < TIMES; turn++) plays.push(await play(slug, skills ?? none))
    const good = plays.filter(({ fault }) => !fault).length
    // Calls are an average, the cost a sum: plays with 4, 5 and 6 calls at $0.01 each show 5.0
    // calls and $0.030.
    const calls = plays.reduce((sum, each) => sum + each.calls, 0) / TIMES
    const cost = plays.reduce((sum, each) => sum + each.cost, 0)
    say(`  ${name?.padEnd(16)} ${good} of ${TIMES}   ${calls.toFixed(1)} calls   $${cost.toFixed(3)}`)
    for (const fault of new Set(plays.map((each) => each.fault).filter(Boolean))) say(`    not: ${fault}`)
  }
}

/** Nothing that one play teaches the agent reaches the next. @param {string} slug @param {string} skills */
async function play(slug, skills) {
  const place = mkdtempSync(join(home, 'play-'))
  const folder = join(place, 'project')
  prepare(slug, folder)
  const task = readFileSync(taskFile(slug, 'request.txt'), 'utf8').trim()
  const said = await agent(task, folder, {
    VAVEDI_TEST_USERDATA: join(place, 'data'),
    VAROVA_HOME: join(place, 'data'),
    VAROVA_SKILLS_BUILTIN_DIR: skills,
  })
  const lines = said.split('\n')
  // A line such as "▸ read a.txt" counts as one call, "read". These lines and the indented marks
  // below them are left out of the answer.
  const calls = lines.flatMap((line) => /^▸ (\w+)/.exec(line)?.[1] ?? [])
  const answer = lines.filter((line) => !/^(?:▸| {2}[✓✗⏳])/.test(line)).join('\n')
  // "· ≈$0.012 ·" gives 0.012. Output without such a part, as after a play that was cut short,
  // counts as 0.
  const cost = Number(/· ≈?\$([\d.]+) ·/.exec(said)?.[1] ?? 0)
  // The judge is given the project folder, so it has to come before the removal. An empty fault
  // means a good play.
  const fault = judge(slug, folder, answer, calls)
  rmSync(place, { recursive: true, force: true })
  return { calls: calls.length, cost, fault }
}

/**
 * What the agent prints.
 * @param {string} task @param {string} workspace @param {Record<string, string>} env @returns {Promise<string>}
 */
function agent(task, workspace, env) {
  // The exit code is not looked at: after a failure or the time limit, whatever was printed until
  // then is judged.
  const child = spawn(process.execPath, [join(ROOT, 'bin/varova.js'), task, '--workspace', workspace], {
    cwd: workspace,
    env: { ...process.env, ...env },
    stdio: ['ignore', 'pipe', 'ignore'],
    timeout: LIMIT_MS,
  })
  let said = ''
  // Decodes across chunks: a "▸" takes three bytes, which may arrive in two parts.
  child.stdout.setEncoding('utf8').on('data', (part) => {
    said += part
  })
  // `close` comes once the output has ended, unlike `exit`. Colour codes have to go, since the
  // patterns in `play` match at the start of a line.
  return new Promise((resolve) => child.on('close', () => resolve(stripVTControlCharacters(said))))
}

/** @param {string} line */
function say(line) {
  process.stdout.write(`${line}\n`)
}

/** @param {string} text @returns {never} */
function stop(text) {
  say(text)
  process.exit(1)
}
