/*
 * Checks that a frame inside the program's page gets no access to the bridge, whether it comes
 * from a local server or shares the page's process, and that its links cannot take the window to
 * another address. The first two tests have the frame try to write a file through the raw binding
 * and then look for that file. The last one clicks real links and watches the list of opened
 * addresses and a mark on the window.
 */
import { existsSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openProgram, type Program } from '../support/browser/index.ts'

let program: Program
beforeAll(async () => {
  program = await openProgram()
})
afterAll(() => program.end())

/**
 * The text that the bridge itself would send for a write: an id, the channel and the arguments.
 * Sent raw, it would get round a missing `varova` if the binding were within reach.
 */
const write = (file: string) => JSON.stringify([1, 'plm:fs:writeFile', file, 'from a frame'])

test.each(['localhost', '127.0.0.1'])(
  'a page of http://%s, shown in a frame, has no bridge and no way to build one',
  async (host) => {
    const { page, userData } = program
    const file = join(userData, 'local-server.txt')
    // The page reports the types of `varova` and of the binding, tries the write, and then reads
    // from its parent. That read throws across origins, which gives 'out of reach'.
    const server = createServer((_request, response) => {
      response.setHeader('content-type', 'text/html')
      response.end(`<script>
      const seen = [typeof window.varova, typeof window.__varova]
      window.__varova?.(${JSON.stringify(write(file))})
      try { seen.push(typeof parent.varova) } catch { seen.push('out of reach') }
      parent.postMessage(seen, '*')
    </script>`)
    })
    // Port 0 lets the system choose a free one, which can be read only once the server listens.
    await new Promise<void>((resolve) => server.listen(0, resolve))
    const { port } = server.address() as AddressInfo
    // The listener is in place before the frame is added, so its message cannot come too early.
    const seen = await page.evaluate(`new Promise((resolve) => {
    addEventListener('message', ({ data }) => resolve(data))
    document.body.append(Object.assign(document.createElement('iframe'), { src: 'http://${host}:${port}' }))
  })`)
    server.close()
    expect(seen).toEqual(['undefined', 'undefined', 'out of reach'])
    // Frames of the page's own process would be listed here.
    expect((await page.session.send('Page.getFrameTree')).frameTree.childFrames).toBeUndefined()
    expect(existsSync(file)).toBe(false)
  },
)

test('what a frame of the same process calls reaches no handler', async () => {
  const { page, userData } = program
  const file = join(userData, 'same-process.txt')
  // Once in the empty document that every frame begins with, and once in its own.
  const found = await page.evaluate(`new Promise((resolve) => {
    const frame = Object.assign(document.createElement('iframe'), { srcdoc: '<p>hello' })
    const call = () => {
      frame.contentWindow.__varova?.(${JSON.stringify(write(file))})
      return typeof frame.contentWindow.varova
    }
    document.body.append(frame)
    const early = call()
    frame.onload = () => resolve([early, call()])
  })`)
  expect(found).toEqual(['undefined', 'undefined'])
  // An answer to the page's own request comes after whatever the frame has sent.
  await page.evaluate(`varova.writeFile(${JSON.stringify(`${file}.own`)}, '')`)
  // The second file proves that this channel does write when the page asks, so the absence of the
  // first means that the frame's call was not carried out.
  expect([existsSync(file), existsSync(`${file}.own`)]).toEqual([false, true])
})

test("a link in a frame that asks for the whole window opens in the user's own browser", async () => {
  const { page, opened } = program
  const server = createServer((request, response) => {
    response.setHeader('content-type', 'text/html')
    // One server gives two pages: /blank links to about:blank, and other paths link to /elsewhere.
    // The link fills the frame, so a click anywhere in it will hit.
    const to = request.url === '/blank' ? 'about:blank' : '/elsewhere'
    response.end(`<a href="${to}" target="_top" style="position: fixed; inset: 0">away</a>`)
  })
  await new Promise<void>((resolve) => server.listen(0, resolve))
  const address = `http://localhost:${(server.address() as AddressInfo).port}`
  // Puts a mark on the window that lasts only as long as its document, removes the frame of an
  // earlier call, and resolves when the new one has loaded over the whole window.
  const show = (path: string) =>
    page.evaluate(`new Promise((resolve) => {
      window.isSame = true
      document.getElementById('away')?.remove()
      const frame = Object.assign(document.createElement('iframe'), { id: 'away', src: '${address}${path}' })
      frame.style = 'position: fixed; inset: 0; z-index: 9999; inline-size: 100%; block-size: 100%'
      frame.onload = resolve
      document.body.append(frame)
    })`)
  /** The browser takes a moment to know that a click in this place is for the frame. */
  async function clickUntil(done: () => unknown): Promise<void> {
    // Has no limit of its own; if nothing happens, the test's timeout ends it. Several clicks may
    // get through, so only the first opened address is compared.
    while (!(await done())) {
      await page.click('body')
      await sleep(200)
    }
  }
  try {
    await show('/')
    await clickUntil(() => opened().length > 0)
    expect(opened()[0]).toBe(`${address}/elsewhere`)
    expect(await page.evaluate('window.isSame')).toBe(true)

    await show('/blank')
    // Here the window's document is replaced: the mark goes, and then the program's page has to
    // mount again. In between, `evaluate` may fail, which counts as not yet done.
    await clickUntil(() => page.evaluate('!window.isSame').catch(() => false))
    await page.until("document.documentElement.dataset.appMounted === '1'")
  } finally {
    server.close()
  }
})
