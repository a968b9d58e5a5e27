/*
 * Tests the window of the program and its ties to the desktop: closing, its smallest size, folder
 * dialogs, links that lead out and the paths of files. Each test starts a program of its own in
 * `program`, and `afterEach` ends it, even where the test has already closed it. `processesOf`
 * finds what belongs to a program by reading `/proc`, which ties that test to Linux.
 */
import { once } from 'node:events'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { openProgram, type Program } from '../support/browser/index.ts'

let program: Program
afterEach(() => program.end())

test.each([
  ['the title bar', ({ page }: Program) => page.session.tell('Page.close')],
  ['the page', ({ page }: Program) => void page.evaluate("varova.win('close')").catch(() => {})],
  ['a crash of the program', ({ process }: Program) => void process.kill('SIGKILL')],
])('a window closed by %s leaves no process behind', async (_by, close) => {
  program = await openProgram()
  // Makes sure that the search finds the processes while they run. Otherwise the empty list at the
  // end would prove nothing.
  expect(processesOf(program).length).toBeGreaterThan(2)
  // Listens before closing, as the exit could otherwise come before anyone waits for it.
  const ended = once(program.process, 'exit')
  close(program)
  await ended
  // Helper processes may end a little after the main one, so they get up to five seconds.
  await expect.poll(() => processesOf(program), { timeout: 5000 }).toEqual([])
})

test('a window made too small grows back', async () => {
  program = await openProgram()
  const { session } = program.page
  const read = () => session.send('Browser.getWindowForTarget', {})
  const { windowId } = await read()
  // 600 by 400 is less than the window allows, so it has to come back to 1100 by 680.
  await session.send('Browser.setWindowBounds', { windowId, bounds: { width: 600, height: 400 } })
  await expect
    .poll(async () => (await read()).bounds, { timeout: 5000 })
    .toMatchObject({ width: 1100, height: 680 })
})

test('the desktop picks folders and opens what leads out of the page', async () => {
  program = await openProgram()
  const { page, home, answerDialogs, opened, said } = program
  // As long as the test has given no answer, the dialog yields `null` and no folder.
  expect(await page.evaluate('varova.openFolderDialog()')).toBeNull()
  answerDialogs(home)
  expect(await page.evaluate('varova.openFolderDialog()')).toBe(home)

  await page.evaluate(`for (const url of ['file:///etc/passwd', 'https://example.com/a']) window.open(url)`)
  // The list is compared as a whole, so the `file:` address must not have reached the desktop.
  await expect.poll(opened).toEqual(['https://example.com/a'])
  expect(said()).toContain('blocked window.open to file:///etc/passwd')
})

test('a file that was chosen or dropped tells where it lies, and one made in the page does not', async () => {
  program = await openProgram()
  const { page, home } = program
  // The blank in the name would show if the path came back encoded like an address.
  const path = join(home, 'my notes.txt')
  writeFileSync(path, 'one')
  await page.evaluate(`{
    window.files = []
    const input = document.body.appendChild(document.createElement('input'))
    input.type = 'file'
    addEventListener('drop', (event) => (event.preventDefault(), files.push(...event.dataTransfer.files)))
    addEventListener('dragover', (event) => event.preventDefault())
  }`)
  // Fetches a handle to the element and not a value, because the next command finds the input by
  // its `objectId`.
  const { result } = await page.session.send('Runtime.evaluate', {
    expression: `document.querySelector('body > input')`,
  })
  await page.session.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId ?? '' })
  const data = { items: [], files: [path], dragOperationsMask: 1 }
  // A drop needs the two events before it, and the page must cancel `dragover`, or no `drop`
  // follows.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await page.session.send('Input.dispatchDragEvent', { type, x: 5, y: 5, data })

  // One chosen, one dropped and one made in the page, in this order: only the first two have a
  // path.
  expect(
    await page.evaluate(`Promise.all([
      ...document.querySelector('body > input').files, ...files, new File(['one'], 'made.txt'),
    ].map(varova.filePath))`),
  ).toEqual([path, path, ''])
  // `filePath` can be called, but it does not appear when the keys are listed.
  expect(await page.evaluate(`Object.keys(varova).includes('filePath')`)).toBe(false)
})

/** Every process that was started with the program's home. */
function processesOf({ home }: Program): string[] {
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .filter((pid) => {
      try {
        // Entries in `environ` end with a NUL. With it in the search, `/tmp/a1` does not match a
        // home of `/tmp/a12`.
        return readFileSync(`/proc/${pid}/environ`, 'utf8').includes(`\0HOME=${home}\0`)
      } catch {
        // The process may have ended since the folder was listed, or may not be ours to read.
        return false
      }
    })
}
