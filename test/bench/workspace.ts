import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { openProgram, type Program, startWith } from '../support/browser/index.ts'

const PER_FOLDER = 9
const LETTERS = ['f', 'i', 'l', 'e', '1']
const ROUNDS = 5

/** What the surfaces of the workspace cost with much in them. */
export default async function workspace() {
  const program = await openProgram()
  try {
    const few = await filter(program, 100)
    const many = await filter(program, 5500)
    return [
      {
        what: 'a letter in the filter of a tree of 5,500 entries',
        figure: `${many.ms.toFixed(1)} ms`,
        against: `with 100 entries: ${few.ms.toFixed(1)} ms (about the same)`,
      },
      { what: 'rows of it that are mounted at most', figure: String(many.rows), against: 'at most 150' },
    ]
  } finally {
    await program.end()
  }
}

/** Types into the filter of the file tree, and gives the time until a letter is drawn and laid out. */
async function filter({ page, home }: Program, entries: number): Promise<{ ms: number; rows: number }> {
  const project = join(home, `project-${entries}`)
  for (let folder = 0; folder < entries / (PER_FOLDER + 1); folder++) {
    const path = join(project, `folder${folder}`)
    mkdirSync(path, { recursive: true })
    for (let file = 0; file < PER_FOLDER; file++) writeFileSync(join(path, `file${file}.ts`), '')
  }
  await startWith(page, { recentPaths: [project] })
  await page.until("document.querySelector('.tree-row') !== null")
  await page.evaluate(NOTE_LETTERS)
  await page.click('.files-filter input')
  for (let round = 0; round < ROUNDS; round++) {
    for (const letter of LETTERS) {
      const before = await page.evaluate<number>('times.length')
      await page.type(letter)
      await page.until(`times.length > ${before}`)
    }
    await page.press('Escape')
  }
  const [ms, rows] = await page.evaluate<[number, number]>(
    '[times.sort((a, b) => a - b)[times.length >> 1], Math.max(...rows)]',
  )
  return { ms, rows }
}

const NOTE_LETTERS = `void (() => {
  window.times = []
  window.rows = []
  // In front of the page's own listeners.
  addEventListener('input', () => {
    const start = performance.now()
    // React draws before the next task. Waiting for a frame would measure the screen.
    setTimeout(() => {
      document.querySelector('.tree').getBoundingClientRect()
      times.push(performance.now() - start)
      rows.push(document.querySelectorAll('.tree-row').length)
    })
  }, true)
})()`
