/*
 * Checks how requests from the page reach their handlers, and which senders are let through. A
 * headless platform stands in for the desktop: registerIpc puts handlers into its map, and ask
 * calls them from there as a given sender would. The last two tests call isTrustedRenderer and
 * strArg directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createHeadlessPlatform, type HeadlessPlatform } from '../platform/headless.ts'
import { setPlatform } from '../platform/index.ts'
import type { Sender } from '../platform/types.ts'
import { isTrustedRenderer, strArg } from './hub.ts'
import { registerIpc } from './index.ts'

const PAGE: Sender = { url: 'varova://bundle/index.html', topFrame: true }
const STRANGER: Sender = { url: 'http://localhost:5173/', topFrame: false }

let desktop: HeadlessPlatform

// A new platform for each test, so handlers registered by one are not found by the next.
beforeEach(() => {
  desktop = createHeadlessPlatform()
  setPlatform(desktop)
})
afterEach(() => setPlatform(createHeadlessPlatform()))

/**
 * Being async, it turns a handler's direct throw into a rejection. A channel without a handler
 * gives undefined.
 */
async function ask(channel: string, sender: Sender, ...args: unknown[]): Promise<unknown> {
  return desktop.handlers.get(channel)?.(sender, ...args)
}

test('a handler gets the arguments alone, and its failure reaches the page as an error', async () => {
  const goalSet = vi.fn((): { ok: true } => ({ ok: true }))
  registerIpc({
    goalSet,
    goalClear() {
      // A bare text is thrown, not an Error, to show that its words still reach the page.
      throw 'NO_GOAL'
    },
  })
  expect(await ask('plm:goal:set', PAGE, 's1', 'ship it')).toEqual({ ok: true })
  // The sender is not among the arguments.
  expect(goalSet).toHaveBeenCalledWith('s1', 'ship it')
  await expect(ask('plm:goal:clear', PAGE)).rejects.toThrow('NO_GOAL')
})

test('a foreign sender is refused before anything else, by a record where callers expect one', async () => {
  const goalSet = vi.fn((): { ok: true } => ({ ok: true }))
  registerIpc({ goalSet })
  // Most callers can deal with a rejection, but those of allowOnce read a record, so its refusal
  // has that shape. The home folder is told to this sender as well.
  await expect(ask('plm:goal:set', STRANGER)).rejects.toThrow('UNTRUSTED_SENDER')
  expect(goalSet).not.toHaveBeenCalled()
  expect(await ask('plm:term:allowOnce', STRANGER, 'ls')).toEqual({
    ok: false,
    armed: false,
    error: 'UNTRUSTED_SENDER',
  })
  expect(await ask('plm:app:homeDir', STRANGER)).toBe(desktop.paths.home())
})

// The columns are the address, whether it is trusted as built, and whether it is trusted during
// development. Scheme and host ignore case. A host that merely begins with localhost is another
// host, and an address with a malformed port gives false and does not throw.
test.each([
  ['varova://bundle/index.html', true, false],
  ['VAROVA://BUNDLE/', true, false],
  ['varova://other/index.html', false, false],
  ['https://example.com/', false, false],
  ['', false, false],
  ['http://localhost:5173/?fx=off', false, true],
  ['https://127.0.0.1', false, true],
  ['http://[::1]:80', false, true],
  ['http://localhost.example.com/', false, false],
  ['http://localhost:80a/', false, false],
])('%s is the own page: %s, while it is served by Vite: %s', (url, built, developing) => {
  // Has to come before the variable is set, since it shows the answer without a development
  // server.
  expect(isTrustedRenderer({ url, topFrame: true })).toBe(built)
  vi.stubEnv('VAROVA_DEV_URL', 'http://localhost:5173/')
  // Loopback addresses count whatever their port or scheme, and the built page stays trusted.
  expect(isTrustedRenderer({ url, topFrame: true })).toBe(built || developing)
  // A frame inside the page is refused even if its address is right.
  expect(isTrustedRenderer({ url, topFrame: false })).toBe(false)
})

test('a required text keeps the blanks around it', () => {
  expect(strArg(' a.txt ', 'path')).toBe(' a.txt ')
  // Blanks alone count as missing, just like a number or undefined. The error carries the
  // argument's name in capitals.
  for (const value of ['  ', 42, undefined])
    expect(() => strArg(value, 'oldPath')).toThrow('OLDPATH_REQUIRED')
})
