/*
 * Follows one user through the whole program: setting up, having a scripted model write and edit a
 * page, editing by hand, using the terminal, committing and branching. Then the program is killed
 * with an unsaved line and started again on the same home, where that line has to come back. Keys
 * go to whatever has the focus, so many steps first wait for a focus or a text in the page. The
 * disk and git are read directly to confirm what the page shows.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { openProgram, type TestPage } from './support/browser/index.ts'
import { startModelServer, turn } from './support/modelServer/index.ts'
import { tempFolder } from './support/tempFolder.ts'

const PAGE = '<title>Shop</title>\n<p>Open soon</p>\n'
/**
 * What `PAGE` becomes once the model has turned `soon` into `now` and the user has typed the last
 * line after the final line break.
 */
const WITH_SHOES = '<title>Shop</title>\n<p>Open now</p>\n<b>Shoes</b>'

test('from an empty home to a page on a branch of its own, and on with an unsaved line after a crash', async () => {
  const home = tempFolder()
  const folder = join(home, 'projects/shop')
  const file = join(folder, 'index.html')
  // The promise sets `goOn` at once, while it is being made. Until the test calls it, the model's
  // second turn is held back, so that the first version of the page can be seen in the editor.
  let goOn = () => {}
  const pause = new Promise<void>((resolve) => {
    goOn = resolve
  })
  const edit = { path: 'index.html', old_string: 'soon', new_string: 'now' }
  // The turns are given out in this order, so one more or one fewer request from the program would
  // shift all that follow.
  const model = await startModelServer([
    turn.tool('write_file', { path: 'index.html', content: PAGE }),
    () => pause.then(() => turn.tool('edit_file', edit)),
    turn.text('The page is there.'),
    // It is looked at in three widths, and what is found comes back once.
    turn.text('It will do for now.'),
  ])
  const first = await openProgram({ home })
  try {
    const { page, process } = first
    // The provider's place on this machine, and nothing that asks it behind the test's back.
    const providers = { openai: { baseUrl: model.as('openai') } }
    await page.evaluate(`varova.saveSettings(${JSON.stringify({ providers, inlineSuggestions: false })})`)
    page.session.tell('Page.reload')

    // `focus()` returns undefined, and so does the chain when there is no select yet. The first
    // half is therefore always true and only moves the focus; the second half decides.
    await page.until(
      `document.querySelector('.onboard select')?.focus() === undefined && document.activeElement.matches('select')`,
    )
    // A letter typed on a focused select picks the option that starts with it.
    await page.press('o')
    await page.click('.onboard input[type="password"]')
    await page.type('sk-scripted')
    await press(page, 'Safe')
    await press(page, 'New project')
    await page.until(`document.activeElement.getAttribute('aria-label') === 'Project name'`)
    await page.type('Shop')
    await page.press('Tab')
    await page.type('~/projects')
    await page.press('Enter')
    // The name `Shop` has to become the folder `shop` under the place typed, the same path as
    // `folder` above.
    await page.until(`document.querySelector('.onboard-folder').textContent.includes('projects/shop')`)
    await press(page, 'Enter VAVEDI')

    await page.click('.composer textarea')
    await page.type('Make a page for my shop')
    await page.press('Enter')
    await press(page, 'Approve & apply')
    await page.click('[role="treeitem"][data-path$="index.html"]')
    await page.until(editorSays('Open soon'))

    // The first version has been seen in the editor, so the edit may now be proposed.
    goOn()
    await press(page, 'Approve & apply')
    await page.until(editorSays('Open now'))
    // While the answers to the change are still shown, the file is not yet the user's to type in.
    await page.until(`document.querySelector('.diff-answers') === null`)

    await page.click('.view-lines')
    await page.press('Control+End')
    await page.type('<b>Shoes</b>')
    await page.press('Control+s')
    await page.until(`!document.querySelector('.path-bar').textContent.includes('Unsaved')`)

    await page.press('Control+`')
    await page.until(`document.activeElement.closest('.xterm') !== null`)
    await page.type('ls')
    await page.press('Enter')
    await page.until(`document.querySelector('.xterm-rows').textContent.includes('index.html')`)

    // The end of the run would show the page, had the user not gone to the editor meanwhile.
    await page.until(`document.body.textContent.includes('It will do for now.')`)
    await press(page, 'Source control')
    await press(page, 'Initialize repository')
    await press(page, 'Stage — index.html')
    // The file can be unstaged only once it is staged, so the commit does not start too early.
    await page.until(`document.querySelector('[aria-label="Unstage — index.html"]') !== null`)
    await page.click('[aria-label="Commit message…"]')
    await page.type('Open the shop')
    await page.press('Enter')
    // The emptied field is the sign that the commit went through; the branch is made from it.
    await page.until(`document.querySelector('[aria-label="Commit message…"]').value === ''`)
    await page.click('[aria-label="New branch name"]')
    await page.type('sale')
    await press(page, 'Also switch')
    await press(page, 'Create')
    await page.until(`document.querySelector('.statusbar').textContent.includes('sale')`)
    expect(git(folder, 'log', '--format=%s', 'sale')).toBe('Open the shop')
    // Reading the file from the branch shows that both the model's edit and the line typed by hand
    // were committed.
    expect(git(folder, 'show', 'sale:index.html')).toBe(WITH_SHOES)

    await press(page, 'Workspace')
    await page.click('[role="treeitem"][data-path$="index.html"]')
    await page.until(`document.activeElement.closest('.monaco-editor') !== null`)
    await page.press('Control+End')
    await page.type(' and ha')
    // The kill must wait until the page has stored the line, or there would be nothing to bring
    // back.
    await page.until(`localStorage.getItem('varova.unsaved')?.includes(' and ha')`)
    // SIGKILL cannot be caught, so the program gets no chance to save anything on its way out.
    process.kill('SIGKILL')
    // Its browser outlives it for as long as it takes to write down what the page has stored.
    while (readdirSync(join(first.userData, 'browser')).includes('SingletonLock')) await sleep(50)
  } finally {
    await first.end()
    await model.close()
  }

  const second = await openProgram({ home })
  try {
    const { page } = second
    await page.click('[role="treeitem"][data-path$="index.html"]')
    // The file on disk still ends with `<b>Shoes</b>`, so ` and ha` can only come from what was
    // stored. Typing `ts` after it makes `hats`, which shows that the restored text can be edited
    // and saved.
    await page.until(editorSays('<b>Shoes</b> and ha'))
    await page.press('Control+End')
    await page.type('ts')
    await page.press('Control+s')
    await page.until(`!document.querySelector('.path-bar').textContent.includes('Unsaved')`)
    expect(readFileSync(file, 'utf8')).toBe(`${WITH_SHOES} and hats`)
  } finally {
    await second.end()
  }
})

/** Presses the top one of the buttons with this name. */
async function press(page: TestPage, name: string): Promise<void> {
  // The last match in the document counts as the top one, as a dialog usually comes after what it
  // covers. An `aria-label` goes before the text, and the name need only be its beginning, so a
  // short name can match more than one button.
  const named = `[...document.querySelectorAll('button:not(:disabled)')].findLast((button) =>
    (button.getAttribute('aria-label') ?? button.textContent).startsWith(${JSON.stringify(name)}))`
  // `toggleAttribute` with `true` returns true, so finding the button and marking it happen in one
  // step, and the wait goes on while there is none. The mark gives `click` a plain selector and is
  // taken off afterwards, or the next press could hit the old button.
  await page.until(`${named}?.toggleAttribute('data-next', true)`)
  await page.click('[data-next]')
  await page.evaluate(`document.querySelector('[data-next]')?.removeAttribute('data-next')`)
}

/**
 * The editor draws spaces as no-break spaces, which are turned back before comparing. It draws
 * only the lines in view, and line breaks are not part of this text, so `text` should lie within
 * one visible line.
 */
const editorSays = (text: string): string =>
  `document.querySelector('.view-lines')?.textContent.replaceAll('\\xa0', ' ').includes(${JSON.stringify(text)})`

/**
 * Throws when git fails. Trimming removes the line break at the end of git's output, and would
 * also hide one at the end of a file.
 */
const git = (folder: string, ...args: string[]): string =>
  execFileSync('git', args, { cwd: folder, encoding: 'utf8' }).trim()
