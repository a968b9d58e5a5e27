/*
 * Drives the program's terminal through a real page: it types commands, then waits until the
 * rendered rows end with the expected text. The steps build on each other in one shell session, so
 * each wait for a new prompt has to come before the next typing.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openProgram, startWith } from './support/browser/index.ts'

/** The text on the terminal's screen, without blank rows at its end. */
const screen = `[...document.querySelectorAll('.xterm-rows > div')]
  .map((row) => row.textContent.replaceAll('\\xa0', ' ').trimEnd()).join('\\n').trimEnd()`

test('lines are edited, run and answered in the terminal, and the keys of the window stay its own', async () => {
  const program = await openProgram()
  const { page, home } = program
  const endsWith = (text: string) => page.until(`(${screen}).endsWith(${JSON.stringify(text)})`)
  try {
    mkdirSync(join(home, 'lamp'))
    await startWith(page, { recentPaths: [join(home, 'lamp')] })
    await page.press('Control+`')
    await endsWith('\n❯')
    expect(await page.evaluate(`document.querySelector('.terminal-folder').textContent`)).toBe('lamp')

    await page.type("printf 'a\\nb\\n'")
    await page.press('Enter')
    await endsWith("❯ printf 'a\\nb\\n'\na\nb\n❯")

    await page.type('read x; echo got $x')
    // To a shell Control+M is a carriage return. Had it got through, the line would already run
    // and the later Enter would give `read` an empty answer instead of `hi`.
    await page.press('Control+m')
    await page.until(`document.querySelector('[data-modal-open]') !== null`)
    await page.press('Escape')
    await page.until(`document.activeElement.closest('.xterm') !== null`)
    await page.press('Enter')
    await page.type('hi')
    await page.press('Enter')
    await endsWith('\n❯ read x; echo got $x\nhi\ngot hi\n❯')

    const before = await page.evaluate(screen)
    await page.type(`漢${'e'.repeat(200)}`)
    await endsWith('eee')
    // The loop runs from 0 to 200 inclusive, which is 201 presses: 200 for the letters and one for
    // 漢, which is two columns wide but one character.
    for (let letter = 0; letter <= 200; letter++) await page.press('Backspace')
    await page.until(`${screen} === ${JSON.stringify(before)}`)
    await page.press('Control+c')
    await endsWith('\n❯ ^C\n❯')
  } finally {
    await program.end()
  }
})
