/*
 * Drives a hidden browser through real pages and checks what it reports back. `site` serves small
 * pages from a local server, `open` gets a page from the one `browser` that the whole file shares,
 * and each test then navigates, evaluates, captures or prints. The tests close their pages but
 * leave the browser to the next one. One test kills that browser and another step ends it, and the
 * next `open` has to bring up a new one.
 */
import { execFileSync } from 'node:child_process'
import type { ServerResponse } from 'node:http'
import { imageSize } from 'image-size'
import { expect, test } from 'vitest'
import type { ConsoleLine, PageOptions, PageReports } from '../../main/platform/types.ts'
import { hiddenPages } from '../support/browser/index.ts'
import { webServer } from '../support/webServer.ts'

/**
 * Long limit for steps that should end well before it. The tests of giving up pass 500 or 1000
 * instead, so that they stay quick.
 */
const PATIENCE_MS = 20_000

const browser = hiddenPages()

/**
 * The given options come last, so a test can override the size as well as add to it.
 */
const open = (options: Partial<PageOptions> = {}, reports?: PageReports) =>
  browser.open({ width: 800, height: 600, ...options }, reports)

/** A page for each path; others are missing. A function answers by itself. */
const site = (pages: Record<string, string | ((response: ServerResponse) => void)>) =>
  webServer(({ url }, response) => {
    // The whole address after the host is the key, so a path that is not listed gives `undefined`
    // and with it a 404 with the text `missing`.
    const page = pages[url]
    // A function gets the response untouched, without status or type, and has to end it itself.
    // That is what lets a test answer late, redirect or never finish.
    if (typeof page === 'function') return page(response)
    response.statusCode = page === undefined ? 404 : 200
    response.setHeader('content-type', 'text/html; charset=utf-8')
    response.end(page ?? 'missing')
  })

// The picture answers after 500 ms, so `complete` can only be true here if `navigate` waited for
// it. The script opens three dialogs, and each would hold up the page if nobody answered it.
test('a page has loaded with its pictures, whatever its frames do and its scripts ask', async () => {
  const { url } = await site({
    '/': `<iframe src="/frame"></iframe><img src="/slow">
      <script>alert('hello'); window.answer = [confirm('sure?'), prompt('name?')]; window.open('/other')</script>`,
    '/frame': 'quick',
    '/other': 'a window of its own',
    '/slow': (response) => setTimeout(() => response.end(), 500),
  })
  const page = await open()
  expect(await page.navigate(url, PATIENCE_MS)).toEqual({ timedOut: false })
  // `false` and `null` are what `confirm` and `prompt` return when they are dismissed.
  expect(await page.evaluate('[document.images[0].complete, ...answer]')).toEqual([true, false, null])
  // Closed again by itself.
  await page.evaluate(`new Promise((resolve) => {
    const other = window.open('/other')
    setInterval(() => (!other || other.closed) && resolve(), 20)
  })`)
  // Only the fragment differs, so the document stays and does not load again. `navigate` has to
  // notice this instead of waiting 20 seconds for a load.
  expect(await page.navigate(`${url}/#part`, PATIENCE_MS)).toEqual({ timedOut: false })
  page.close()
})

test('the viewport is as large as asked, for the page, its picture and its print', async () => {
  const page = await open()
  // The content is twice as wide and as high as the viewport, so a picture that followed the
  // content would not measure 390 by 844.
  await page.write(`<p style="inline-size: 200vw; block-size: 200vh">${'wide '.repeat(500)}`)
  await page.resize(390, 844)
  // `clientWidth` leaves out a scrollbar. That it is 390 like `innerWidth` shows that none takes
  // up room, although the page overflows.
  const size = await page.evaluate('[innerWidth, innerHeight, document.documentElement.clientWidth]')
  expect(size).toEqual([390, 844, 390])
  expect(imageSize(await page.capture('png'))).toMatchObject({ width: 390, height: 844, type: 'png' })
  expect(imageSize(await page.capture('jpeg'))).toMatchObject({ width: 390, height: 844, type: 'jpg' })
  // A PDF begins with these five bytes.
  expect(String((await page.print({})).subarray(0, 5))).toBe('%PDF-')
  page.close()
})

test('it tells of its requests and of every error, but not of an icon that it never named', async () => {
  const { url } = await site({
    '/': `<script>
      console.log('%s of %d', 'one', 2, null)
      fetch('/missing').then(() => { throw new Error('uncaught') })
    </script>`,
  })
  const named = await site({ '/': '<link rel="icon" href="/favicon.ico">' })
  const lines: ConsoleLine[] = []
  const requests: unknown[] = []
  const moved: string[] = []
  const page = await open(
    {},
    {
      console: (line) => lines.push(line),
      request: ({ method, url, type }) => requests.push([method, url, type]),
      response: ({ status }) => requests.push(status),
      moved: (url) => moved.push(url),
    },
  )
  await page.navigate(url, PATIENCE_MS)
  // The fetch fails after the page has loaded, so the lines are awaited. The first page names no
  // icon, and a line about a missing one would make four.
  await expect.poll(() => lines.length).toBe(3)
  expect(lines).toMatchObject([
    { kind: 'log', level: 'info', text: 'one of 2 null' },
    { kind: 'error:network', level: 'error', text: expect.stringContaining('404') },
    {
      kind: 'error:javascript',
      level: 'error',
      text: expect.stringContaining('Uncaught (in promise) Error: uncaught'),
    },
  ])
  const asked = ['GET', `${url}/missing`, 'Fetch']
  // Requests and statuses share one list and may interleave, so only their presence is checked and
  // not their order.
  expect(requests).toEqual(expect.arrayContaining([['GET', `${url}/`, 'Document'], 200, asked, 404]))
  await page.navigate(named.url, PATIENCE_MS)
  // This page does name its icon, so here the same 404 is told, with the icon's address as its
  // source.
  await expect.poll(() => lines.at(-1)?.source).toBe(`${named.url}/favicon.ico`)
  expect(lines).toHaveLength(4)
  await page.evaluate("history.pushState({}, '', '/inside')")
  // `pushState` loads nothing, yet it counts as a move. Only the last three are compared, as there
  // may be earlier ones.
  expect(moved.slice(-3)).toEqual([`${url}/`, `${named.url}/`, `${named.url}/inside`])
  page.close()
})

test('a page that has to stay follows redirects and goes nowhere else', async () => {
  const { url, seen } = await site({
    '/': (response) => response.writeHead(302, { location: '/there' }).end(),
    '/there': '<script>setTimeout(() => { location = "/away" })</script><p>there',
    '/away': 'away',
  })
  const page = await open({ stayPut: true })
  // The 302 from `/` to `/there` belongs to the navigation that was asked for, so it is followed
  // even with `stayPut`.
  await page.navigate(url, PATIENCE_MS)
  // Gives the page's own timer time to try `/away`. Without the wait the checks could pass before
  // anything was tried.
  await page.evaluate('new Promise((resolve) => setTimeout(resolve, 300))')
  expect(await page.evaluate('document.body.innerText')).toBe('there')
  // The text alone would not show a request that was sent and then dropped, so the server is asked
  // too.
  expect(seen.map(({ url }) => url)).not.toContain('/away')
  page.close()
})

test('without scripts the page does nothing by itself, and can still be asked', async () => {
  const page = await open({ scripts: false })
  await page.write('<p>as written</p><script>document.body.textContent = "changed"</script>')
  // Had the written script run, this would be `changed`. That `evaluate` answers at all shows that
  // `scripts: false` stops the page's scripts only.
  expect(await page.evaluate('document.body.innerText')).toBe('as written')
  page.close()
})

test('what ends nowhere is given up in time, and says what it was', async () => {
  const { url } = await site({
    '/silent': () => {},
    '/endless': (response) => {
      response.setHeader('content-type', 'text/html')
      response.write('<p>half')
    },
  })
  const page = await open()
  await expect(page.navigate('http://127.0.0.1:1', PATIENCE_MS)).rejects.toThrow('net::ERR_')
  // `/silent` never sends a header, so the command itself gets no answer and throws. `/endless`
  // sends a beginning, so the page is there but never finishes loading, which is a result and not
  // an error.
  await expect(page.navigate(`${url}/silent`, 1000)).rejects.toThrow('CDP Page.navigate timed out after 1s')
  expect(await page.navigate(`${url}/endless`, 1000)).toEqual({ timedOut: true })
  await expect(page.evaluate('new Promise(() => {})', 1000)).rejects.toThrow(
    'CDP Runtime.evaluate timed out after 1s',
  )
  await expect(page.evaluate('throw new TypeError("odd")')).rejects.toThrow('page JS error: TypeError: odd')
  // A promise that stays open does not block the page, so it survives its timeouts, unlike the
  // loop below.
  expect(page.closed).toBe(false)

  const gone: string[] = []
  const looping = await open({}, { gone: () => gone.push('gone') })
  // The loop never gives the page's thread back, so the page cannot be used any more. It is closed
  // and reports `gone` exactly once.
  await expect(looping.evaluate('while (true);', 500)).rejects.toThrow('timed out')
  expect([looping.closed, gone]).toEqual([true, ['gone']])
  await expect(looping.evaluate('1')).rejects.toThrow('CDP Runtime.evaluate: the page is gone')
  // The page opened earlier is not affected by the one that was given up.
  expect(await page.evaluate('1 + 1')).toBe(2)
  page.close()
})

test('a browser that is killed fails what it was asked at once, and the next page has a new one', async () => {
  // `||=` sets the cookie only where there is none, and `max-age` makes it outlive the browser's
  // session.
  const { url } = await site({ '/': '<script>document.cookie ||= "seen=1; max-age=9999"</script>' })
  const first = await open()
  await first.navigate(url, PATIENCE_MS)
  const waiting = first.evaluate('new Promise(() => {})', PATIENCE_MS)
  // The expectation is attached before the kill. Otherwise the promise could reject while nobody
  // handles it.
  const failed = expect(waiting).rejects.toThrow('the page is gone')
  browser.kill()
  await failed
  expect(first.closed).toBe(true)

  const second = await open()
  await second.navigate(url, PATIENCE_MS)
  // After an orderly end the third page gets a browser that has to read the cookie from the
  // profile.
  await browser.end()
  const third = await open()
  // This path has no script that sets the cookie, so `seen=1` can only have been kept.
  await third.navigate(`${url}/missing`, PATIENCE_MS)
  expect(await third.evaluate('document.cookie')).toBe('seen=1')
  third.close()
})

test.skipIf(process.platform === 'win32')('one process serves all pages', async () => {
  const pages = await Promise.all([open(), open()])
  const processes = execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).split('\n')
  // The helper processes of the browser carry `--type=` in their arguments, so what remains is the
  // main process of this profile.
  const main = processes.filter((line) => line.includes(browser.profile) && !line.includes('--type='))
  expect(main).toHaveLength(1)
  for (const page of pages) page.close()
})
