/*
 * Opens a short-lived web server on the loopback address and hands over the code that the browser
 * brings back. The caller passes the state it expects, sends the browser to redirectUri, awaits
 * waitForCode and then calls close. answerTo picks the page and lets a code through only when the
 * state matches. Request, broken connection and close all settle the same promise, and the first
 * one counts.
 */
import { timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { escapeHtml } from '../../../../shared/base/text.ts'

/** Waits on this machine for the browser to come back from signing in. The first request ends it. */
export async function listenForCode(state: string) {
  let settle: (code?: string) => void = () => {}
  const arrived = new Promise<string | undefined>((resolve) => {
    settle = resolve
  })
  const listener = createServer((request, response) => {
    const { status, text, code } = answerTo(request.url ?? '', state)
    const headers = { 'content-type': 'text/html; charset=utf-8', connection: 'close' }
    response.writeHead(status, headers).end(page(text))
    settle(code)
  })
  // With a listener for this event Node leaves the socket to us, so it must be destroyed here.
  listener.on('clientError', (_error, socket) => {
    socket.destroy()
    settle()
  })
  // Port 0 lets the system pick a free one, which is known only after 'listening'.
  listener.listen(0, '127.0.0.1')
  await once(listener, 'listening')
  const { port } = listener.address() as AddressInfo
  return {
    redirectUri: `http://127.0.0.1:${port}/callback`,
    // Gives undefined on timeout, and the timer alone doesn't keep the process running.
    waitForCode: (timeoutMs: number): Promise<string | undefined> =>
      Promise.race([arrived, sleep(timeoutMs, undefined, { ref: false })]),
    close() {
      listener.close()
      settle()
    },
  }
}

interface Answer {
  status: number
  text: string
  code?: string
}

function answerTo(address: string, expected: string): Answer {
  const base = 'http://127.0.0.1'
  const query = URL.canParse(address, base) ? new URL(address, base).searchParams : new URLSearchParams()
  const [state, error, code] = ['state', 'error', 'code'].map((name) => query.get(name))
  const isOurs = verifyCallbackState(expected, state)
  // A wrong state is refused before error or code are looked at. A missing one passes here, but
  // its code is not accepted below.
  if (state && !isOurs)
    return {
      status: 400,
      text: 'Authorization state mismatch — this callback was not initiated by Varova. Close this window and retry.',
    }
  if (error) return { status: 200, text: `Authorization failed: ${escapeHtml(error)}` }
  if (code && isOurs)
    return { status: 200, text: 'Authorization received — you can close this window.', code }
  return { status: 200, text: 'Waiting for the authorization server…' }
}

function verifyCallbackState(expected: string, received: string | null | undefined): boolean {
  if (!expected || !received) return false
  const [a, b] = [Buffer.from(expected), Buffer.from(received)]
  // timingSafeEqual throws for buffers of different length, so the lengths are compared first.
  return a.length === b.length && timingSafeEqual(a, b)
}

const page = (text: string): string => `<!doctype html>
<title>Varova</title>
<style>
  :root { color-scheme: light dark }
  body { font: 16px/1.6 system-ui; text-align: center; margin: 22vh auto; max-width: 32em; padding: 0 1em }
  h1 { font-size: 1.5em; font-weight: 600 }
</style>
<h1>Varova</h1>
<p>${text}</p>
`
