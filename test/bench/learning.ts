import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { skillsIndexLine } from '../../main/agent/skills/advisory.ts'

const SKILLS = 300
const ROUNDS = 11
const WORDS =
  'performance slow render database query index cache network layout الصفحة بطيئة تقرير اختبار design schema'.split(
    ' ',
  )

/** What a run waits for before its first request, with as many skills as the program lists. */
export default async function learning() {
  const root = mkdtempSync(join(tmpdir(), 'bench-learning-'))
  const before = { ...process.env }
  process.env.VAVEDI_TEST_USERDATA = join(root, 'data')
  process.env.VAROVA_SKILLS_BUILTIN_DIR = join(root, 'shipped')
  try {
    const workspace = join(root, 'project')
    for (const folder of ['data/skills', 'shipped', 'project/.varova/skills']) writeSkills(join(root, folder))

    const delay = monitorEventLoopDelay({ resolution: 1 })
    delay.enable()
    const first = await time(() => skillsIndexLine(workspace, 'make the slow page faster'))
    const longest = delay.max / 1e6
    delay.disable()
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round++)
      times.push(await time(() => skillsIndexLine(workspace, 'make the slow page faster')))
    const later = times.sort((a, b) => a - b)[ROUNDS >> 1] ?? 0
    return [
      { what: `index of ${SKILLS} skills`, figure: `${later.toFixed(1)} ms`, against: 'at most 30 ms' },
      {
        what: 'the same, the first time: the window stands still',
        figure: `${longest.toFixed(1)} ms`,
        against: `at most 50 ms, of ${first.toFixed(0)} ms in all`,
      },
    ]
  } finally {
    process.env = before
    rmSync(root, { recursive: true, force: true })
  }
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

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}
