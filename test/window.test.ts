/*
 * Checks the window and its page from outside: the frozen bridge, the served files, the smoke run,
 * a second launch and recovery from crashes. Each test starts its own program through `open`,
 * which keeps it in the shared `program`, so that `afterEach` ends it even when the test fails
 * halfway.
 */
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { openProgram, type Program } from './support/browser/index.ts'

let program: Program | undefined

async function open(env: Record<string, string> = {}): Promise<Program> {
  program = await openProgram({ env })
  return program
}

afterEach(async () => {
  await program?.end()
  program = undefined
})

test('the page has a bridge that nobody can change, and the files it is made of', async () => {
  const { page } = await open()
  expect(await page.evaluate('Object.isFrozen(window.varova)')).toBe(true)
  // This number has to be changed along with the bridge whenever a function is added or removed.
  expect(await page.evaluate('Object.keys(window.varova).length')).toBe(222)
  await expect(page.evaluate('varova.readFile("")')).rejects.toThrow('PATH_REQUIRED')

  const statusOf = (path: string) => page.evaluate(`fetch(${JSON.stringify(path)}).then((it) => it.status)`)
  // The slashes are encoded because a browser resolves a plain `../` before it sends the request.
  // `%zz` is no valid escape.
  expect(await Promise.all(['/nothing.js', '/..%2f..%2fetc/passwd', '/%zz'].map(statusOf))).toEqual([
    200, 403, 500,
  ])
  expect(await page.evaluate("fetch('/').then((it) => it.headers.get('content-security-policy'))")).toContain(
    "frame-ancestors 'none'",
  )
})

test('asked whether the page comes up, the program says so and ends', async () => {
  const { process, said } = await open({ PLIMO_SMOKE: '1' })
  // The program may have ended already, and waiting then for an `exit` event that has passed would
  // hang the test.
  if (process.exitCode === null) await once(process, 'exit')
  expect(process.exitCode).toBe(0)
  expect(said()).toContain('PLIMO_SMOKE_OK')
})

test('a second launch ends by itself and brings the first window to the front', async () => {
  const { page, launch } = await open()
  // Minimized first, so that a normal window afterwards can only come from the second launch.
  await page.evaluate("varova.win('min')")
  await windowIs(page, 'minimized')
  const [code] = await once(launch(), 'exit')
  expect(code).toBe(0)
  await windowIs(page, 'normal')
  await page.until('document.hasFocus()')
})

test('a page whose process dies comes back twice, without effects', async () => {
  const { page, userData, said } = await open()
  for (const _death of [1, 2]) {
    // The mark lives in the page's memory, so its absence shows that a fresh page has loaded and
    // not that the old one is still there.
    await page.evaluate('window.before = true')
    page.session.tell('Page.crash')
    await page.until("!window.before && location.search === '?fx=off' && document.readyState === 'complete'")
  }
  expect(existsSync(join(userData, 'varova-fx-off'))).toBe(true)
  const loads = () => said().match(/did-finish-load/g)?.length ?? 0
  // The first start and two returns make three loads. All have to be in the log before the third
  // crash, after which the program gives its message and the count has to stay at 3.
  while (loads() < 3) await sleep(50)
  page.session.tell('Page.crash')
  while (!said().includes('Varova — the interface restarted')) await sleep(50)
  expect(loads()).toBe(3)
})

async function windowIs(page: Program['page'], state: string): Promise<void> {
  const read = async () => (await page.session.send('Browser.getWindowForTarget', {})).bounds.windowState
  // This has no limit of its own; a state that does not come is ended by the test's timeout.
  while ((await read()) !== state) await sleep(50)
}
