import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { openProgram, startWith, type TestPage } from '../support/browser/index.ts'
import { startModelServer } from '../support/modelServer/index.ts'

const LETTERS = 60
const ROUNDS = 5
const LINE = 'export const value = 1 // as long as lines are\n'
const FILES = { 'small.ts': 300, 'large.ts': Math.floor((2 * 1024 * 1024 - 1000) / LINE.length) }

/** What a letter costs in the editor. */
export default async function editor() {
  const model = await startModelServer(() => ({ text: 'grey' }))
  const program = await openProgram()
  const { page } = program
  try {
    const project = join(program.home, 'project')
    mkdirSync(project)
    for (const [name, lines] of Object.entries(FILES)) writeFileSync(join(project, name), LINE.repeat(lines))
    await startWith(page, {
      recentPaths: [project],
      model: { provider: 'custom', model: 'm' },
      providers: { custom: { baseUrl: model.url } },
    })
    const small = await costOfLetter(page, 'small.ts')
    const calls = model.requests.length
    await page.click('.tab-strip > .btn')
    const large = await costOfLetter(page, 'large.ts')
    return [
      {
        what: 'a letter in a file of 2 MiB',
        figure: `${large.toFixed(1)} ms`,
        against: `in one of 300 lines: ${small.toFixed(1)} ms (at most 1.5 times that)`,
      },
      {
        what: `model calls for ${ROUNDS} times ${LETTERS} letters`,
        figure: String(calls),
        against: `at most one a pause: ${ROUNDS}`,
      },
    ]
  } finally {
    await program.end()
    await model.close()
  }
}

/** The time that the page works for it, in the calmest round. */
async function costOfLetter(page: TestPage, name: string): Promise<number> {
  await page.click(`[role="treeitem"][data-path$="${name}"]`)
  await page.until(`document.querySelector('.code-editor .view-line') !== null`)
  await page.until("document.activeElement.closest('.monaco-editor') !== null")
  await page.session.send('Performance.enable', {})
  const worked = async () => {
    const { metrics } = await page.session.send('Performance.getMetrics')
    return (metrics.find((one) => one.name === 'TaskDuration')?.value ?? 0) * 1000
  }
  const costs: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    // What the last round has left to do, such as keeping the unsaved text.
    await page.evaluate('new Promise((resolve) => setTimeout(resolve, 1000))')
    const before = await worked()
    for (let letter = 0; letter < LETTERS; letter++) await page.type('a')
    costs.push(((await worked()) - before) / LETTERS)
  }
  return Math.min(...costs)
}
