import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as sleep } from 'node:timers/promises'
import { learnLessons } from '../../main/agent/engine/completion/learners/playbook.ts'
import { learnUserModel } from '../../main/agent/engine/completion/learners/userModel.ts'
import { findLearnedTexts } from '../../main/agent/engine/run/learnedTexts.ts'
import { systemPrompt } from '../../main/agent/engine/run/systemPrompt.ts'
import { learnPlaybook } from '../../main/agent/memory/playbook/learn.ts'
import { memorySnapshot } from '../../main/agent/memory/snapshot/build.ts'
import { skillsIndexLine } from '../../main/agent/skills/advisory.ts'
import { writeAtomicSync } from '../../main/services/files/atomicWrite.ts'
import type { ChatMessage } from '../../shared/session.ts'
import { fillStores } from '../support/fullStores.ts'
import { startModelServer } from '../support/modelServer/index.ts'
import { testRun } from '../support/testRun.ts'
import { time } from '../support/timing.ts'

const SKILLS = 300
const ROUNDS = 11
const WORDS =
  'performance slow render database query index cache network layout الصفحة بطيئة تقرير اختبار design schema'.split(
    ' ',
  )

const TASK = 'make the slow page faster'

/** What learning costs a run: before its first request, in it, and afterwards. */
export default async function learning() {
  const root = mkdtempSync(join(tmpdir(), 'bench-learning-'))
  const before = { ...process.env }
  process.env.VAVEDI_TEST_USERDATA = join(root, 'data')
  process.env.VAROVA_SKILLS_BUILTIN_DIR = join(root, 'shipped')
  try {
    const workspace = join(root, 'project')
    const fresh = join(root, 'fresh')
    mkdirSync(fresh)
    const bare = testRun({ workspace: fresh })
    const added = (await firstRequest(fresh)).length - systemPrompt(bare.run).length
    for (const folder of ['data/skills', 'shipped', 'project/.varova/skills']) writeSkills(join(root, folder))

    const delay = monitorEventLoopDelay({ resolution: 1 })
    delay.enable()
    const first = await time(() => skillsIndexLine(workspace, TASK))
    const longest = delay.max / 1e6
    delay.disable()
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round++)
      times.push(await time(() => skillsIndexLine(workspace, TASK)))
    const later = times.sort((a, b) => a - b)[ROUNDS >> 1] ?? 0
    return [
      { what: `index of ${SKILLS} skills`, figure: `${later.toFixed(1)} ms`, against: 'at most 30 ms' },
      {
        what: 'the same, the first time: the window stands still',
        figure: `${longest.toFixed(1)} ms`,
        against: `at most 50 ms, of ${first.toFixed(0)} ms in all`,
      },
      { what: 'a request while nothing was learned', figure: `+${added} chars`, against: 'not one more' },
      ...(await withFullStores(join(root, 'data'), workspace, fresh)),
      await lessons(workspace),
    ]
  } finally {
    process.env = before
    rmSync(root, { recursive: true, force: true })
  }
}

/** The system prompt of a new conversation, or of one that goes on. */
async function firstRequest(workspace: string, messages = [said(TASK)], sessionId?: string): Promise<string> {
  const { run } = testRun({ workspace })
  run.params = { ...run.params, messages, ...(sessionId && { sessionId }) }
  return systemPrompt(run, await findLearnedTexts(run)())
}

const said = (content: string, role: ChatMessage['role'] = 'user'): ChatMessage => ({
  id: `${role}-${content.length}`,
  role,
  content,
  timestamp: 0,
})

async function withFullStores(userData: string, workspace: string, fresh: string) {
  const empty = await firstRequest(fresh)
  fillStores(userData, workspace)
  const full = await firstRequest(workspace)
  const waits: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    // Each run leaves the notes changed.
    await learnPlaybook(workspace, { worked: [`Build before test ${round}`], learned: `Test ${round}` })
    await sleep(50)
    const before = await time(() => firstRequest(fresh))
    waits.push((await time(() => firstRequest(workspace))) - before)
  }

  const long = [said(TASK), said('x'.repeat(21_000), 'assistant'), said('Go on.')]
  const earlier = await firstRequest(workspace, long, 'long')
  const standstill = await longestStop(async () => {
    await learnPlaybook(workspace, { worked: ['Build before the tests'], learned: 'Build before the tests' })
    await memorySnapshot({ workspace, reason: 'run' })
  })
  const later = await firstRequest(workspace, long, 'long')
  const snapshot = join(workspace, '.varova', 'memory-snapshot.json')
  const disk = await time(async () => writeAtomicSync(join(fresh, 'copy'), readFileSync(snapshot)))
  return [
    {
      what: 'full stores: the first request leaves later by',
      figure: `${(waits.sort((a, b) => a - b)[ROUNDS >> 1] ?? 0).toFixed(1)} ms`,
      against: 'at most 30 ms',
    },
    {
      what: 'full stores in a request',
      figure: `+${full.length - empty.length} chars`,
      against: 'at most 12500',
    },
    {
      what: 'a long conversation after a lesson begins',
      figure: earlier === later ? 'the same' : 'anew',
      against: 'the same',
    },
    {
      what: 'a lesson and a refresh: the window stands still',
      figure: `${standstill.toFixed(1)} ms`,
      against: `at most 50 ms, where the disk takes ${disk.toFixed(1)} ms for such a file`,
    },
  ]
}

/** What the learners send after a long run. */
async function lessons(workspace: string) {
  const server = await startModelServer([])
  const { run } = testRun({ url: server.url, workspace })
  const conversation = Array.from({ length: 400 }, (_, n) => said(`${n} ${'word '.repeat(2000)}`))
  run.params = { ...run.params, messages: conversation }
  const rows = conversation.map(({ content }) => ({ role: 'user' as const, text: content }))
  await learnUserModel(run, rows)
  await learnLessons(run, rows)
  await server.close()
  const size = server.lessons.reduce((sum, { body }) => sum + JSON.stringify(body).length, 0)
  return {
    what: `the ${server.lessons.length} learners after a long run send`,
    figure: `${size} chars`,
    against: 'less than 16000',
  }
}

async function longestStop(work: () => Promise<unknown>): Promise<number> {
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  // It counts from its first tick on.
  await sleep(5)
  await work()
  await sleep(5)
  delay.disable()
  return delay.max / 1e6
}

function writeSkills(folder: string): void {
  const text = (length: number, from: number) =>
    Array.from({ length }, (_, at) => WORDS[(from * 7 + at * 3) % WORDS.length]).join(' ')
  for (let n = 0; n < SKILLS / 3; n++) {
    const home = join(folder, `${folder.length}-${n}`)
    mkdirSync(home, { recursive: true })
    writeFileSync(
      join(home, 'SKILL.md'),
      `---\nname: ${text(10, n)}\ndescription: ${text(25, n)}\n---\n${text(900, n)}`,
    )
  }
}
