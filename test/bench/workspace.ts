/*
 * Opens projects of different sizes one after another in a single program and types into the file
 * filter or the composer of each. A script in the page notes, for every input event, how long it
 * took until the layout was done and how many tree rows were mounted. The typing waits for each
 * note before the next letter, and the medians of a large and a small project are then compared.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { openProgram, type Program, startWith, type TestPage } from '../support/browser/index.ts'

const PER_FOLDER = 9
const LETTERS = 'file1'
const ROUNDS = 5

/** What the surfaces of the workspace cost with much in them. */
export default async function workspace() {
  const program = await openProgram()
  try {
    const empty = await open(program, 0, menus)
    const few = await open(program, 100, filter)
    const many = await open(program, 5500, filter)
    const full = await open(program, 6000, menus)
    return [
      {
        what: 'a letter in the filter of a tree of 5,500 entries',
        figure: `${many.ms.toFixed(1)} ms`,
        against: `with 100 entries: ${few.ms.toFixed(1)} ms (about the same)`,
      },
      { what: 'rows of it that are mounted at most', figure: String(many.rows), against: 'at most 150' },
      ...Object.entries(full).map(([sign, ms]) => ({
        what: `a letter after "${sign}" in a folder of 6,000 entries`,
        figure: `${ms.toFixed(1)} ms`,
        against: `in an empty folder: ${empty[sign]?.toFixed(1)} ms (about the same)`,
      })),
    ]
  } finally {
    await program.end()
  }
}

/** Makes a project of so many entries and opens it. */
async function open<T>(
  { page, home }: Program,
  entries: number,
  measure: (page: TestPage) => Promise<T>,
): Promise<T> {
  const project = join(home, `project-${entries}`)
  mkdirSync(project)
  // A folder counts as an entry beside its nine files, so 5500 entries make 550 folders, and 0
  // makes none.
  for (let folder = 0; folder < entries / (PER_FOLDER + 1); folder++) {
    const path = join(project, `folder${folder}`)
    mkdirSync(path)
    for (let file = 0; file < PER_FOLDER; file++) writeFileSync(join(path, `file${file}.ts`), '')
  }
  await startWith(page, { recentPaths: [project] })
  // An empty project never shows a tree row, so there the composer is the sign that the page is
  // ready.
  await page.until(`document.querySelector('${entries ? '.tree-row' : '.composer-input'}') !== null`)
  // This also empties both lists, so the figures of one project don't run into the next.
  await page.evaluate(NOTE_LETTERS)
  return measure(page)
}

/** Types into the filter of the file tree. */
async function filter(page: TestPage): Promise<{ ms: number; rows: number }> {
  await page.click('.files-filter input')
  for (let round = 0; round < ROUNDS; round++) {
    await letters(page, LETTERS)
    await page.press('Escape')
  }
  // The largest count after any letter, since a filter that matches less would hide how many rows
  // were mounted before.
  return { ms: await typical(page), rows: await page.evaluate('Math.max(...rows)') }
}

/** Types into the composer, behind each sign that opens a menu there. */
async function menus(page: TestPage): Promise<Record<string, number>> {
  const found: Record<string, number> = {}
  await page.click('.composer-input')
  for (const sign of ['@', '/']) {
    // Each sign starts with an empty list and gets its own median. The void keeps the expression
    // from returning a value.
    await page.evaluate('void (times.length = 0)')
    for (let round = 0; round < ROUNDS; round++) {
      // With everything selected, the next sign replaces the old text and stands at its beginning
      // again.
      await page.evaluate("document.querySelector('.composer-input').select()")
      // The sign is timed as well: six characters in each of five rounds make 30 times.
      await letters(page, sign + LETTERS)
    }
    found[sign] = await typical(page)
  }
  return found
}

async function letters(page: TestPage, text: string): Promise<void> {
  for (const letter of text) {
    // The count is taken before the key is pressed. With 3 times noted, the next letter waits for
    // the fourth, so two letters never overlap.
    const before = await page.evaluate<number>('times.length')
    await page.type(letter)
    await page.until(`times.length > ${before}`)
  }
}

/**
 * Sorts by number, not as text, and takes the middle: index 12 of 25, or the upper of the two
 * middle ones, index 15, of 30.
 */
const typical = (page: TestPage) => page.evaluate<number>('times.sort((a, b) => a - b)[times.length >> 1]')

/** Notes the time until a letter is drawn and laid out. */
const NOTE_LETTERS = `void (() => {
  window.times = []
  window.rows = []
  // In front of the page's own listeners.
  addEventListener('input', () => {
    const start = performance.now()
    // React draws before the next task. Waiting for a frame would measure the screen.
    setTimeout(() => {
      document.body.getBoundingClientRect()
      times.push(performance.now() - start)
      rows.push(document.querySelectorAll('.tree-row').length)
    })
  }, true)
})()`
