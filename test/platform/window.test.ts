import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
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
  expect(processesOf(program).length).toBeGreaterThan(2)
  const ended = once(program.process, 'exit')
  close(program)
  await ended
  await expect.poll(() => processesOf(program), { timeout: 5000 }).toEqual([])
})

test('a window made too small grows back', async () => {
  program = await openProgram()
  const { session } = program.page
  const read = () => session.send('Browser.getWindowForTarget', {})
  const { windowId } = await read()
  await session.send('Browser.setWindowBounds', { windowId, bounds: { width: 600, height: 400 } })
  await expect
    .poll(async () => (await read()).bounds, { timeout: 5000 })
    .toMatchObject({ width: 1100, height: 680 })
})

test('the desktop picks folders and opens what leads out of the page', async () => {
  program = await openProgram()
  const { page, home, answerDialogs, opened, said } = program
  expect(await page.evaluate('varova.openFolderDialog()')).toBeNull()
  answerDialogs(home)
  expect(await page.evaluate('varova.openFolderDialog()')).toBe(home)

  await page.evaluate(`for (const url of ['file:///etc/passwd', 'https://example.com/a']) window.open(url)`)
  await expect.poll(opened).toEqual(['https://example.com/a'])
  expect(said()).toContain('blocked window.open to file:///etc/passwd')
})

/** Every process that was started with the program's home. */
function processesOf({ home }: Program): string[] {
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .filter((pid) => {
      try {
        return readFileSync(`/proc/${pid}/environ`, 'utf8').includes(`\0HOME=${home}\0`)
      } catch {
        return false
      }
    })
}
