/*
 * Drives the program's window through one conversation with a scripted model: a file change is
 * denied, asked for again and approved, and then the program is closed and opened a second time on
 * the same home. Clicks and key presses steer the window, and `page.until` waits for a condition
 * on the page before the next step. `say` sends a message, and `says` builds the condition that
 * the transcript shows certain words.
 */
import { once } from 'node:events'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openProgram, startWith, type TestPage } from './support/browser/index.ts'
import { startModelServer, turn } from './support/modelServer/index.ts'
import { tempFolder } from './support/tempFolder.ts'

test('a change is denied, asked for again and made, and the conversation is there the next day', async () => {
  const home = tempFolder()
  const folder = join(home, 'project')
  const file = join(folder, 'lamp.txt')
  mkdirSync(folder)
  writeFileSync(file, 'a lamp\ndim\n')
  const write = { name: 'write_file', args: { path: 'lamp.txt', content: 'a lamp\nbright\n' } }
  // Takes the promise's `resolve` out, so that the test decides when the first answer may go on.
  let goOn = () => {}
  const pause = new Promise<void>((resolve) => {
    goOn = resolve
  })
  const model = await startModelServer([
    turn.text(['The lamp stands', ' in the second line.'], { calls: [write], pause }),
    turn.text('I have left the lamp alone.'),
    { calls: [write] },
    turn.text('The lamp is bright.'),
  ])
  const evening = await openProgram({ home })
  try {
    const { page } = evening
    await startWith(page, {
      recentPaths: [folder],
      model: { provider: 'custom', model: 'scripted-model' },
      providers: { custom: { baseUrl: model.url } },
    })

    await say(page, 'Turn up the light')
    await page.until(says('The lamp stands'))
    // The first words are already on the page while the answer is held back, so they were shown as
    // they came in. Without this call the answer would never end.
    goOn()

    await page.until(`document.querySelector('.diff-editor')?.textContent.includes('bright')`)
    await page.press('Shift+Tab')
    await page.press('Shift+Tab')
    // Guards the Enter that follows: if the order of the buttons changed, the key could approve
    // the change instead.
    expect(await page.evaluate('document.activeElement.textContent')).toContain('Deny')
    await page.press('Enter')
    await page.until(`document.querySelector('.tool-card')?.dataset.status === 'denied'`)
    await page.until(says('I have left the lamp alone.'))
    // The model's reply after the denial is already there, so a write that ignored the denial
    // would have had time to show.
    expect(readFileSync(file, 'utf8')).toContain('dim')

    await say(page, 'Do it, please')
    await page.until(`document.querySelector('.diff-editor')?.textContent.includes('bright')`)
    await page.click('.diff-answers .btn-primary')
    await page.until(says('The lamp is bright.'))
    expect(readFileSync(file, 'utf8')).toBe('a lamp\nbright\n')

    // With a real press: a menu that folds too early takes its item away from under it.
    await page.click('.rail-btn[aria-label="More views"]')
    await page.click('[data-testid="rail-more-usage"]')
    await page.until(
      `document.querySelector('.stage-body')?.textContent.includes('Reconciled — 2 billing rows')`,
    )

    await page.click('.win-close')
    // The close button has to end the whole process by itself; waiting here checks that before
    // `end` is called.
    await once(evening.process, 'exit')
  } finally {
    await evening.end()
    await model.close()
  }

  // The model server is closed by now, so the conversation can come only from what was stored
  // under `home`.
  const morning = await openProgram({ home })
  try {
    await morning.page.click('.rail-btn')
    await morning.page.click('.home .session-row')
    await morning.page.until(says('Turn up the light'))
    await morning.page.until(says('The lamp is bright.'))
  } finally {
    await morning.end()
  }
})

async function say(page: TestPage, text: string): Promise<void> {
  await page.click('.composer-input')
  await page.type(text)
  await page.press('Enter')
}

/**
 * `JSON.stringify` turns the words into a quoted literal, so quotes in them can't break the
 * expression. While there is no transcript, `?.` makes the condition undefined, which counts as
 * not yet.
 */
const says = (words: string) =>
  `document.querySelector('.transcript')?.textContent.includes(${JSON.stringify(words)})`
