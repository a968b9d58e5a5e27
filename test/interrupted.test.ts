/*
 * Checks what becomes of an answer that is cut off half way, by the end of the program, by a
 * reload or by a crash of the browser. Before each test a scripted model server sends the first
 * half and holds the second back until `goOn` is called. The first two tests end in `continues`,
 * which looks for the stop notice and has the run go on with the second scripted answer.
 */
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openProgram, type Program, startWith, type TestPage } from './support/browser/index.ts'
import { type ModelServer, startModelServer, turn } from './support/modelServer/index.ts'
import { tempFolder } from './support/tempFolder.ts'

let model: ModelServer
let program: Program
let home: string
let goOn = () => {}

/** An answer stands half on the screen, and its other half is still to come. */
beforeEach(async () => {
  const pause = new Promise<void>((resolve) => {
    goOn = resolve
  })
  model = await startModelServer([
    turn.text(['The lamp stands', ' in the second line.'], { pause }),
    turn.text('It is bright.'),
  ])
  // Made here and not by `openProgram`, so that a second program can be opened on the same home.
  home = tempFolder()
  const folder = join(home, 'project')
  mkdirSync(folder)
  program = await openProgram({ home })
  await startWith(program.page, {
    recentPaths: [folder],
    model: { provider: 'custom', model: 'scripted-model' },
    providers: { custom: { baseUrl: model.url } },
  })
  await program.page.click('.composer-input')
  await program.page.type('Where is the lamp?')
  await program.page.press('Enter')
  await program.page.until(says('The lamp stands'))
})
afterEach(async () => {
  // Lets the held half go if the test has not done so, so that no answer is left waiting while the
  // server closes. A second call changes nothing, as a promise resolves only once.
  goOn()
  await program.end()
  await model.close()
})

test('an answer that a logout has cut off is there the next day, and can go on', async () => {
  await program.end()
  program = await openProgram({ home })
  await program.page.click('.rail-btn')
  await program.page.click('.home .session-row')
  await continues(program.page)
})

test('a page that is loaded anew ends the run, and shows what has come of it', async () => {
  const { page } = program
  // The mark goes with the old document, so the wait below cannot be met by the page as it was
  // before the reload.
  await page.evaluate('void (window.old = true)')
  page.session.tell('Page.reload')
  await page.until(`!window.old && ${says('The lamp stands')}`)
  goOn()
  expect(await page.evaluate(`document.querySelector('.stop-button')`)).toBeNull()
  await continues(page)
  expect(await page.evaluate(says('in the second line'))).toBe(false)
})

test('when the browser is killed, the user is told', async () => {
  program.page.session.tell('Browser.crash')
  await once(program.process, 'exit')
  expect(program.said()).toContain('VAVEDI — the window is gone')
})

async function continues(page: TestPage): Promise<void> {
  await page.until(says('Where is the lamp?'))
  await page.until(says('The lamp stands'))
  await page.until(says('The agent was stopped here before it had finished.'))
  await page.click('.continue-button')
  await page.until(says('It is bright.'))
}

/**
 * `JSON.stringify` turns the words into a quoted literal for the page's script. While there is no
 * transcript the expression is false and does not throw.
 */
const says = (words: string) =>
  `!!document.querySelector('.transcript')?.textContent.includes(${JSON.stringify(words)})`
