/*
 * Runs the agent's browser tools on real hidden pages, served by small web servers that the tests
 * start themselves. A platform made for the tests opens the pages, counts them and collects the
 * events meant for the window. Each `toolWorkspace` gives a conversation whose `call` runs a tool
 * by name and whose `asked` holds the requests for approval. Pages belong to a conversation, so
 * they are closed by forgetting it after each test.
 */
import { readFileSync } from 'node:fs'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { createHeadlessPlatform } from '../main/platform/headless.ts'
import { type MainWindow, setPlatform } from '../main/platform/index.ts'
import { browserState, browserTabAction, browserTabsInfo } from '../main/services/browser/forPage.ts'
import { device } from '../main/services/device.ts'
import { forgetSession, forgetSessions } from '../main/services/perSession.ts'
import { splitPictures } from '../shared/run/pictures.ts'
import { hiddenPages } from './support/browser/index.ts'
import { toolWorkspace } from './support/toolWorkspace.ts'
import { webServer } from './support/webServer.ts'

/** The agent's tools on real pages. */
const browser = hiddenPages()
let sent: unknown[] = []
/**
 * Goes up when a page has opened and down when it reports that it is gone.
 */
let pagesOpen = 0

beforeAll(() =>
  setPlatform({
    ...createHeadlessPlatform(),
    canOpenPages: () => true,
    window: () => ({}) as MainWindow,
    async openPage(options, reports) {
      // Stands in for the caller's own `gone`, which still has to be called, or the services would
      // not learn that the page has closed.
      const gone = () => {
        pagesOpen--
        reports?.gone?.()
      }
      const page = await browser.open(options, { ...reports, gone })
      // Counted only after the opening has succeeded, so a failed one leaves the number as it was.
      pagesOpen++
      return page
    },
    // Looks up `sent` at each event, so the new array set after a test is the one filled next.
    send: (_, event) => void sent.push(event),
  }),
)
afterEach(() => {
  forgetSessions()
  sent = []
})

const site = (pages: Record<string, string>) =>
  webServer(({ url }, response) => {
    // The query is cut off before the lookup: `/?a=1&b=2` gives the page of `/`. An unknown path
    // gets a plain text and no error status.
    response.setHeader('content-type', 'text/html; charset=utf-8')
    response.end(pages[url.replace(/\?.*/, '')] ?? 'nothing here')
  })

test('a page is opened, looked at and used by the numbers of its elements', async () => {
  const { url } = await site({
    '/': `<title>Shop</title><button hidden>a</button><button onclick="document.title = 'Gone'">Go</button>
      <a href="/x">More</a><input type="email" placeholder="Mail">`,
  })
  const { ctx, call, asked } = toolWorkspace()
  const opened = await call('browser_navigate', { url: `${url}/?a=1&b=2` })
  // The hidden button appears neither in this text nor among the numbered elements below.
  expect(opened.output).toMatch(
    /^Loaded http.*\nTitle: Shop\n\nPage text \(first 14000 chars\):\nGo More\s*\n/,
  )
  // The address stands in quotes, as a shell would need it because of the `&`.
  expect(asked[0]?.payload.command).toBe(`browser_navigate '${url}/?a=1&b=2'`)
  const { output } = await call('browser_snapshot', {})
  expect(output).toContain(
    `3 interactive element(s):\n[0] <button> Go\n[1] <a> More → ${url}/x\n[2] <input type=email> Mail\n`,
  )
  // The elements are numbered from 0 to 2, so 3 is the first number out of range.
  expect((await call('browser_click', { ref: 3 })).output).toBe(
    'browser_click failed: ref out of range — take a fresh browser_snapshot',
  )
  // The new title shows both that the page's own handler ran and that the answer describes the
  // page after the click.
  expect((await call('browser_click', { ref: 0 })).output).toMatch(
    /^Clicked button "Go"\.\n.*\nTitle: Gone\n/,
  )

  const { output: shot } = await call('browser_screenshot', {})
  // The picture travels inside the tool's text and has to be split from it.
  const [picture] = splitPictures(shot).images
  expect(picture).toMatch(/^data:image\/png;base64,/)
  expect(browserState(ctx.sessionId)).toEqual({
    open: true,
    url: `${url}/?a=1&b=2`,
    title: 'Gone',
    lastShot: picture,
  })
  // An array must match in length too, so these two events are all that was sent.
  expect(sent).toMatchObject([
    { kind: 'navigated', sessionId: ctx.sessionId },
    { kind: 'shot', sessionId: ctx.sessionId },
  ])
  // What the conversation leaves behind would stay open for good.
  forgetSession(ctx.sessionId)
  // Closing takes a while after the session is forgotten, hence the polling.
  await expect.poll(() => pagesOpen).toBe(0)
})

test('typing gives a field the text alone, also where a framework watches its value', async () => {
  // The script takes the place of a framework. Setting `field.value` also sets `known`, so the
  // `input` event that follows finds no difference and `state` keeps the old text. Only a value
  // set past that property, or typed, counts as news.
  const { url, seen } = await site({
    '/': `<form action="/sent"><input name="q" value="old"><select name="size"><option value="s">Small<option value="m">Medium</select></form>
      <script>
        // As frameworks do: what is set through the element's own property is known, and no news.
        const field = document.forms[0].q
        const native = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')
        let known = field.value
        window.state = known
        Object.defineProperty(field, 'value', {
          get() { return native.get.call(this) },
          set(value) { known = value; native.set.call(this, value) },
        })
        field.addEventListener('input', () => {
          if (field.value !== known) known = window.state = field.value
        })
      </script>`,
  })
  const { call } = toolWorkspace()
  await call('browser_navigate', { url })
  expect((await call('browser_type', { ref: 0, text: 'new' })).output).toMatch(
    /^Typed 3 char\(s\) into <input>\./,
  )
  // The first value shows that `old` was replaced, the second that the page's listener noticed it.
  expect((await call('browser_eval', { expression: '[document.forms[0].q.value, state]' })).output).toBe(
    'Result: [\n "new",\n "new"\n]',
  )
  // Typing into a select goes by the option's value, here `m`, and not by its label.
  // `browser_select` finds the label, whatever its case.
  expect((await call('browser_type', { ref: 1, text: 'Medium' })).output).toContain(
    'no <option> matches value=Medium',
  )
  expect((await call('browser_select', { selector: 'select', label: 'medium' })).output).toMatch(
    /^Selected "Medium" \(value="m"\) in <select> select — 2 option\(s\)\.\n/,
  )
  expect((await call('browser_select', { selector: 'input', value: 's' })).output).toContain(
    'element is <input>',
  )
  // An empty text leaves `new` in the field and just submits. The query also proves that the
  // selected option lasted.
  await call('browser_type', { ref: 0, text: '', submit: true })
  expect(seen.map(({ url }) => url)).toContain('/sent?q=new&size=m')
})

test('a page that fails, asks or never ends is told of as it is', async () => {
  // One second, so that the endless page does not hold up the test. The warning below names the
  // same time.
  vi.stubEnv('VAROVA_BROWSER_NAV_TIMEOUT_MS', '1000')
  const { url } = await webServer(({ url }, response) => {
    response.setHeader('content-type', 'text/html')
    // The response is begun and never ended, so the page cannot finish loading.
    if (url === '/endless') response.write('<p>half')
    else
      response.end(`<script>alert('stop'); setTimeout(() => { throw new Error('broken') })</script><p>whole`)
  })
  const { call } = toolWorkspace()
  // `whole` stands after the script with the alert, so it can be read only if the dialog does not
  // hold the page up.
  expect((await call('browser_navigate', { url })).output).toContain('\nwhole\n')
  expect((await call('browser_console', {})).output).toContain('[error:javascript] Uncaught Error: broken')
  expect((await call('browser_network', {})).output).toMatch(
    /\n\d request\(s\) recorded:\nGET 200 Document \d+ms/,
  )
  // The value of a comma expression is its last part, 7, while the logged text is reported apart
  // from it.
  expect((await call('browser_console_eval', { expression: 'console.log("said"), 7' })).output).toBe(
    'Result: 7\n\nConsole output during evaluation:\n[log] said',
  )
  // Running out of time is a warning, and the half page still counts as loaded. The refused
  // address below is a failure.
  expect((await call('browser_navigate', { url: `${url}/endless` })).output).toMatch(
    /^Warning: the page did not finish loading within 1s — .*\nLoaded /,
  )
  const refused = await call('browser_navigate', { url: 'http://127.0.0.1:9/' })
  expect(refused.output).toContain('browser_navigate failed: Navigation to http://127.0.0.1:9/ failed:')
  expect((await call('browser_navigate', { url: 'file:///etc/passwd' })).output).toBe(
    'scheme file: blocked (http/https only; fullAccess unlocks others)',
  )
})

test('waiting ends when the text is there, when the time is up, and with the run', async () => {
  const { url } = await site({
    '/': '<script>setTimeout(() => { document.body.textContent = "Ready" }, 400)</script>',
  })
  const stop = new AbortController()
  const { call } = toolWorkspace({}, { signal: stop.signal })
  await call('browser_navigate', { url })
  // Both conditions have to hold: `body` is there early, but its text comes only after 400 ms.
  expect((await call('browser_wait_for', { text: 'Ready', selector: 'body' })).output).toMatch(
    /^MATCHED after \d+ms — selector "body" is present and — text "Ready" appeared\nPage: /,
  )
  expect((await call('browser_wait_for', { selector: '#none', ms: 100 })).output).toMatch(
    /^TIMED OUT after \d+ms \(cap 30s\) — selector "#none" still absent\n/,
  )
  // Not awaited yet, so that the abort arrives while the tool is still waiting.
  const waiting = call('browser_wait_for', { text: 'never' })
  stop.abort()
  expect((await waiting).ok).toBe(false)
})

test('tabs are chosen by name, and the page that was used least makes room', async () => {
  const { url } = await site({ '/': '<title>A</title>', '/b': '<title>B</title>' })
  const { ctx, call } = toolWorkspace()
  expect((await call('browser_pdf', {})).output).toBe('browser_pdf failed: no browser open for this session')
  await call('browser_navigate', { url })
  const { output } = await call('browser_tabs', { action: 'new', url: `${url}/b` })
  // The id is made at run time, so it is taken from the answer.
  const tab = /^Opened tab (\w+) at /.exec(output)?.[1] ?? ''
  // Naming a tab reads it without making it the active one: the next call, which names none, reads
  // B.
  expect((await call('browser_read', { tab_id: 'default' })).output).toContain('Title: A')
  expect((await call('browser_read', {})).output).toContain('Title: B')
  expect(browserTabsInfo(ctx.sessionId)).toMatchObject([
    { id: 'default', title: 'A', active: false },
    { id: tab, title: 'B', active: true },
  ])
  await expect(browserTabAction(ctx.sessionId, 'close', 'foreign', '')).rejects.toThrow(
    'unknown tab_id foreign',
  )

  await call('browser_pdf', { dest: 'b.pdf' })
  expect(readFileSync(`${ctx.workspace}/b.pdf`, 'latin1')).toMatch(/^%PDF-/)
  // The two tabs here and one page for each of three more conversations would make five. Three are
  // left, those of the new conversations.
  for (const sessionId of ['second', 'third', 'fourth'])
    await toolWorkspace({}, { sessionId }).call('browser_navigate', { url })
  // The default page was the oldest, and its conversation's tabs went with it.
  expect(browserTabsInfo(ctx.sessionId)).toEqual([])
  await expect.poll(() => pagesOpen).toBe(3)
})

test('an asset is shown with its type before it is saved', async () => {
  const { url } = await webServer(({ url }, response) => {
    response.setHeader('content-type', url === '/run' ? 'application/x-sh' : 'image/png')
    response.end('bytes')
  })
  // Even full access does not let the script type through: it is refused before anybody is asked.
  const { ctx, call, asked, text } = toolWorkspace({}, { fullAccess: true })
  expect((await call('browser_download', { url: `${url}/run`, dest: 'a' })).output).toContain(
    'is an executable/script type',
  )
  expect(asked).toEqual([])
  expect((await call('browser_download', { url, dest: 'a.png' })).output).toBe(
    `Downloaded 5B (image/png) → ${ctx.workspace}/a.png`,
  )
  // The type comes from the server's header, so it is known before the file is written.
  expect(asked[0]?.detail).toBe(`${url}\nimage/png → ${ctx.workspace}/a.png`)
  expect(text('a.png')).toBe('bytes')
})

test('markup becomes a document, and a rendered page is audited', async () => {
  const printed = await device()?.printToPdf('<h1>Report</h1><script>document.body.remove()</script>')
  // If there is no device or the printing fails, this is not a text and the comparison fails.
  expect(printed?.ok && printed.data.toString('latin1', 0, 5)).toBe('%PDF-')

  // The image exists only once the script has run, so an audit of the source as served would not
  // find this element.
  const { url } = await site({ '/': '<body><script>document.body.innerHTML = "<img src=x>"</script>' })
  const { call, asked } = toolWorkspace()
  const { output } = await call('a11y_audit', { target: url, engine: 'heuristic' })
  expect(output).toContain('<img src="x">')
  expect(asked).toHaveLength(1)
})

test('without a desktop the tools say so', async () => {
  vi.stubEnv('VAROVA_NO_BROWSER', '1')
  const { call } = toolWorkspace()
  expect((await call('browser_read', {})).output).toBe(
    'browser tools are unavailable in this headless context.',
  )
  // Closing needs no browser and succeeds even here.
  expect((await call('browser_close', {})).output).toBe('Browser closed.')
})
