/*
 * Checks what an open editor does when its file is written from outside, first without and then
 * with unsaved text, and what undo brings back afterwards. `writeElsewhere` writes the file and
 * sends the window a focus event, and `bar` reads the cursor position and the unsaved mark. The
 * steps build on each other, so their order can't be changed.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openProgram, startWith } from './support/browser/index.ts'
import { tempFolder } from './support/tempFolder.ts'

const LINES = Array.from({ length: 50 }, (_, at) => `const value${at + 1} = ${at + 1}`)

test('what others write into an open file stands beside what the user writes', async () => {
  const home = tempFolder()
  const folder = join(home, 'project')
  const file = join(folder, 'a.ts')
  mkdirSync(folder)
  // With a mark in front, and the line ends of another system.
  const text = `\uFEFF${LINES.join('\r\n')}\r\n`
  writeFileSync(file, text)
  const program = await openProgram({ home })
  const { page } = program
  const bar = () => page.evaluate<string>("document.querySelector('.path-bar').textContent")
  const writeElsewhere = async (written: string) => {
    writeFileSync(file, written)
    await page.evaluate("void dispatchEvent(new Event('focus'))")
  }
  try {
    await startWith(page, { recentPaths: [folder] })
    await page.click('[role="treeitem"][data-path$="a.ts"]')
    await page.until("document.activeElement.closest('.monaco-editor') !== null")
    for (const _line of LINES.slice(0, 7)) await page.press('ArrowDown')

    // The `\r` closes the number, so `= 3` can't match the beginning of `= 30`.
    await writeElsewhere(text.replace('= 3\r', '= three\r'))
    await page.until("document.querySelector('.view-lines').textContent.includes('three')")
    expect(await bar()).toMatch(/Ln 8, Col 1$/)

    await page.press('End')
    await page.type('0')
    expect(await bar()).toMatch(/Unsaved changes$/)
    await writeElsewhere(text.replace('= 5\r', '= five\r'))
    await page.until("document.body.textContent.includes('Your unsaved text stays.')")

    // Answers the question that saving over a changed file may raise with yes.
    await page.evaluate('void (window.confirm = () => true)')
    await page.press('Control+s')
    await page.until("!document.querySelector('.path-bar').textContent.includes('Unsaved')")
    // The editor's text wins: `three` and `80` are in it, `five` is not. The mark in front and the
    // line ends have to survive as well.
    expect(readFileSync(file, 'utf8')).toBe(text.replace('= 3\r', '= three\r').replace('= 8\r', '= 80\r'))

    // Two steps back: the letter, and what was written elsewhere.
    await page.press('Control+z')
    await page.press('Control+z')
    await page.press('Control+s')
    await page.until("!document.querySelector('.path-bar').textContent.includes('Unsaved')")
    expect(readFileSync(file, 'utf8')).toBe(text)
  } finally {
    await program.end()
  }
})
