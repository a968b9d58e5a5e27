/*
 * Checks the `preview-frame` element inside the running program: what it shows, what it tells and
 * what it keeps away from the window around it. One program is started for all tests and shared
 * through `program`. Each test puts in a fresh frame with `putFrame`, which also empties `told`,
 * sets its `src` and waits with `hasTold` for its events. The order matters at the end: the
 * restart test replaces `program`, and the last one kills it.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openProgram, type Program, startWith, type TestPage } from '../support/browser/index.ts'
import { removeProfile } from '../support/browser/removeProfile.ts'
import { webServer } from '../support/webServer.ts'

let home: string
let program: Program
beforeAll(async () => {
  // The folder is made here and handed over, so that a second program can be started on the same
  // one.
  home = mkdtempSync(join(tmpdir(), 'preview-'))
  program = await openProgram({ home })
  await startWith(program.page, {})
})
afterAll(async () => {
  // The program ends first, as it still uses the folder while it runs.
  await program.end()
  await removeProfile(home)
})

/** Puts a frame over the window's page. It writes down what it tells. */
const putFrame = ({ evaluate }: TestPage) =>
  evaluate(`{
    document.querySelector('preview-frame')?.remove()
    window.isSame = true
    window.told = []
    window.frame = document.createElement('preview-frame')
    frame.style = 'position: fixed; inset: 100px; z-index: 9999; display: block'
    for (const name of ['loading', 'ready', 'stopped', 'failed', 'console'])
      frame.addEventListener(name, ({ detail }) => told.push([name, detail?.text]))
    document.body.append(frame)
  }`)

/** Waits until the frame has told this. */
const hasTold = ({ until }: TestPage, name: string, text?: string) =>
  until(
    `told.some(([name, text]) => name === '${name}' && (text ?? '').includes(${JSON.stringify(text ?? '')}))`,
  )

/** A server for pages by their path. */
const site = (pages: Record<string, string>, headers: Record<string, string> = {}) =>
  webServer(({ url }, response) => {
    response.writeHead(200, { 'content-type': 'text/html', 'content-encoding': 'gzip', ...headers })
    // A path that is not listed gives an empty page with status 200, not an error.
    response.end(gzipSync(pages[url] ?? ''))
  })

test('a page that forbids frames is shown, out of reach of everything around it', async () => {
  const { page } = program
  const { url } = await site(
    {
      '/': `<a href="/out" target="_blank" style="position: fixed; inset: 0">out</a><script>
        try { top.location = '/away' } catch {}
        const picture = new Image()
        picture.onload = picture.onerror = ({ type }) => console.log(typeof varova, typeof __varova, type)
        picture.src = 'http://127.0.0.1:21947/favicon.ico'
      </script>`,
    },
    { 'x-frame-options': 'DENY', 'content-security-policy': "frame-ancestors 'none'; object-src 'none'" },
  )
  await putFrame(page)
  await page.evaluate(`frame.src = '${url}'`)
  // The three words say that the page sees neither `varova` nor `__varova`, and that the picture
  // from the other local port did not load.
  await hasTold(page, 'console', 'undefined undefined error')
  await hasTold(page, 'stopped')
  expect(await page.evaluate('frame.address()')).toBe(`${url}/`)
  // `putFrame` set this mark on the window. Had `top.location` led the window away, the new
  // document would not have it.
  expect(await page.evaluate('window.isSame')).toBe(true)
  // One click may come too early, so it is repeated every 200 ms until an address has been opened.
  // The link covers the whole page, so it does not matter where the click lands.
  while (program.opened().length === 0) {
    await page.click('preview-frame')
    await sleep(200)
  }
  expect(program.opened()[0]).toBe(`${url}/out`)
  // Whoever watches frames can easily stop the workers of the editor for good.
  const answer = `new Promise((resolve) => {
    const worker = new Worker(URL.createObjectURL(new Blob(['postMessage("at work")'])))
    worker.onmessage = ({ data }) => resolve(data)
  })`
  // A worker started in the window after all this still runs and answers.
  expect(await page.evaluate(answer)).toBe('at work')
})

test('only pages of this machine get the camera, which nobody is asked for', async () => {
  const { page } = program
  const { url } = await site({
    '/': `<script>console.log(document.featurePolicy.allowsFeature('camera'))</script>`,
  })
  // Keeps the shadow root of each element made from now on in `inside`, even a closed one. It has
  // to be in place before `putFrame` creates the frame.
  await page.evaluate(`{
    const { attachShadow } = Element.prototype
    Element.prototype.attachShadow = function (how) {
      return (window.inside = attachShadow.call(this, how))
    }
  }`)
  await putFrame(page)
  await page.evaluate(`frame.src = '${url}'`)
  await hasTold(page, 'console', 'true')
  // Names under `.invalid` never resolve, so this fails without reaching any server.
  await page.evaluate("frame.src = 'https://elsewhere.invalid/'")
  await hasTold(page, 'failed')
  // The list for a foreign address holds no camera, while the local page above was told `true`.
  expect(await page.evaluate("inside.querySelector('iframe').allow")).toBe('fullscreen; clipboard-write')
})

test('an address without an answer says why, and is asked again by a reload', async () => {
  const { page } = program
  const { url, port } = await site({ '/': 'there' })
  await putFrame(page)
  await page.evaluate("frame.src = 'http://127.0.0.1:9/closed'")
  await hasTold(page, 'failed', 'ERR_')
  // The frame keeps the address that was asked for, although nothing answered there.
  expect(await page.evaluate('frame.address()')).toBe('http://127.0.0.1:9/closed')
  // Only under this name are cookies kept.
  await page.evaluate(`frame.src = 'http://localhost:${port}/'`)
  // Asked for under `localhost`, the frame gives the server's own `url` as its address.
  await page.until(`frame.address().then((address) => address === '${url}/')`)
  // `there` has five letters, so the page itself has arrived and not a notice about a failure.
  await page.until('frame.bodyLength().then((length) => length === 5)')
  // The list is emptied first, so that the `failed` of the closed port is not taken for this one.
  await page.evaluate("told.length = 0; frame.src = 'javascript:parent.varova'")
  await hasTold(page, 'failed', 'ERR_BLOCKED_BY_CLIENT')
})

test('a page that never rests holds up neither the window nor its own reload', async () => {
  const { page } = program
  // `site` looks into this object at each request, so a changed entry is what the next reload
  // gets.
  const pages: Record<string, string> = {
    '/loop': "<script>console.log('begun'); setTimeout(() => { for (;;); })</script>",
    '/log': "<script>setTimeout(() => { for (;;) console.log('x'.repeat(200)) })</script>",
    '/ask': "<script>for (let i = 0; i < 9; i++) alert(i); console.log('asked')</script>",
  }
  const { url } = await site(pages)
  await putFrame(page)
  await page.evaluate(`frame.src = '${url}/loop'`)
  // The line is written before the timer starts the loop. After it the page is stuck, and `mended`
  // can only come if the reload gets past that.
  await hasTold(page, 'console', 'begun')
  pages['/loop'] = "<script>console.log('mended')</script>"
  await page.evaluate('frame.reload()')
  await hasTold(page, 'console', 'mended')

  await page.evaluate(`frame.src = '${url}/log'`)
  await hasTold(page, 'console', 'Stopped a script')

  await page.evaluate(`frame.src = '${url}/ask'`)
  // Counts the dialogs answered from here. Sending fails while none is open, and then the loop
  // waits 50 ms and looks again.
  let answered = 0
  while (!(await page.evaluate("told.some(([, text]) => text === 'asked')"))) {
    await page.session.send('Page.handleJavaScriptDialog', { accept: true }).then(
      () => answered++,
      () => sleep(50),
    )
  }
  // The page asks nine times. Fewer answers than that were enough to reach `asked`, so it cannot
  // hold the window with dialogs for as long as it likes.
  expect(answered).toBeLessThan(9)
})

test.runIf(process.platform === 'linux')('keys belong to the page, then to the program', async () => {
  const { page, display } = program
  // The keys go through the display of the program like those of a real keyboard, not straight
  // into a page.
  const press = (keys: string) =>
    execFileSync('xdotool', ['key', keys], { env: { ...process.env, ...display.env } })
  // A page from another port fills the outer one, so the click below puts the focus into a frame
  // within the frame.
  const inner = await site({ '/': '<body style="margin: 0">inner' })
  const { url, seen } = await site({
    '/': `<iframe src="http://localhost:${inner.port}" style="position: fixed; inset: 0; width: 100%; height: 100%"></iframe>`,
    '/own': `<script>addEventListener('keydown', (event) => {
      if (event.ctrlKey && event.key === 'k') { event.preventDefault(); console.log('mine') }
    })</script>`,
  })
  const palette = "document.querySelector('[role=dialog]') !== null"
  await putFrame(page)
  await page.evaluate(`frame.src = '${url}'`)
  await hasTold(page, 'stopped')
  while (!(await page.evaluate('document.activeElement === frame'))) {
    await page.click('preview-frame')
    await sleep(200)
  }
  // The first load is request 1, so the first F5 makes it 2 and the second 3. The second round
  // shows that the keys still arrive after a reload.
  for (const times of [2, 3]) {
    // Without this, the `stopped` of the load before would end the wait below at once.
    await page.evaluate('void (told.length = 0)')
    press('F5')
    await expect.poll(() => seen.length, { timeout: 10_000 }).toBe(times)
    await hasTold(page, 'stopped')
  }
  // The page has no use for these keys, so they go on to the program. The palette must open for
  // the last one, and the first two must neither close nor replace the window.
  for (const keys of ['ctrl+w', 'ctrl+t', 'ctrl+k']) press(keys)
  await page.until(palette)
  expect(await page.evaluate('window.isSame')).toBe(true)

  press('Escape')
  await page.until(`!(${palette})`)
  await page.evaluate(`told.length = 0; frame.src = '${url}/own'; frame.focus()`)
  await hasTold(page, 'stopped')
  press('ctrl+k')
  await hasTold(page, 'console', 'mine')
  // The page took the key with `preventDefault`, so the palette stays shut. `mine` is awaited
  // first, so the key has surely arrived by now.
  expect(await page.evaluate(palette)).toBe(false)
})

test('what the page remembers is there after a restart', async () => {
  const { url } = await site({
    '/': `<script>
      localStorage.visits = Number(localStorage.visits ?? 0) + 1
      document.cookie = 'visits=' + localStorage.visits + '; max-age=31536000'
      console.log(document.cookie + ' ' + localStorage.visits)
    </script>`,
  })
  await putFrame(program.page)
  await program.page.evaluate(`frame.src = '${url}'`)
  // The script counts in `localStorage` and copies the count to a cookie, so the first visit gives
  // `1 1`. `2 2` after the restart means that the count was kept.
  await hasTold(program.page, 'console', 'visits=1 1')
  await program.end()
  // The new program replaces the old one in the shared variable, so later tests and `afterAll`
  // work with the one that runs.
  program = await openProgram({ home })
  await putFrame(program.page)
  await program.page.evaluate(`frame.src = '${url}'`)
  await hasTold(program.page, 'console', 'visits=2 2')
})

test.skipIf(process.platform === 'win32')(
  'the agent has a browser of its own, which ends with the program',
  async () => {
    const { url } = await site({ '/': '<title>Hidden</title>' })
    /** Their first processes, by the folder that each has. */
    const browsers = () =>
      execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })
        .split('\n')
        .filter((line) => line.includes(`--user-data-dir=${home}`) && !/--type=|tap\.js/.test(line))
    // The program's own browser is already in the count, so the agent's is told by the difference.
    const before = browsers().length
    await program.page.evaluate(`varova.browserTabAction('talk', 'new', '', '${url}')`)
    expect(await program.page.evaluate("varova.browserTabs('talk')")).toMatchObject([{ title: 'Hidden' }])
    expect(browsers().length).toBe(before + 1)
    // SIGKILL leaves the program no chance to clean up, yet the agent's browser has to go as well.
    // No test can use `program` after this, so this one stays last.
    program.process.kill('SIGKILL')
    await expect.poll(() => browsers().length, { timeout: 10_000 }).toBe(0)
  },
)
