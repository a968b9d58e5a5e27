import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { settleUpdate } from '../../../bin/settleUpdate.js'
import { sanitizeFeedUrl } from '../../../shared/updates.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { createHeadlessPlatform } from '../../platform/headless.ts'
import { feedUrl, scrub } from './feed.ts'
import { updateStatus } from './status.ts'
import { scheduleAutoCheck, setFeedUrl } from './updates.ts'

test.each([
  [' https://example.com/feed?sig=1 ', 'https://example.com/feed?sig=1'],
  ['http://[::1]:8080/feed', 'http://[::1]:8080/feed'],
  ['http://example.com/feed', ''],
  ['http://localhost.example.com/feed', ''],
  ['https://me:secret@example.com/feed', ''],
  ['file:///tmp/feed', ''],
  ['updates', ''],
])('the feed %s counts as "%s"', (typed, accepted) => {
  expect(sanitizeFeedUrl(typed)).toBe(accepted)
})

test('an error text shows no login and no signed query', () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  setFeedUrl('https://example.com/feed?customer=4711')
  expect(scrub('no answer from https://example.com/feed?customer=4711')).toBe(
    'no answer from https://example.com/feed',
  )
  expect(scrub('https://me:pw@example.com/a?x=1&ApiKey=abc#top')).toBe(
    'https://«redacted»@example.com/a?x=1&«redacted»#top',
  )
})

test('a refused address is stored as none, and the next feed applies', () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  vi.stubEnv('VAVEDI_UPDATE_FEED_URL', 'https://example.com/next?sig=1')
  expect(setFeedUrl('http://example.com/feed')).toBe('https://example.com/next?sig=1')
  expect(updateStatus()).toMatchObject({
    state: 'error',
    error:
      'Feed URL rejected — only https:// (or loopback http for dev) is allowed. Using the official feed: https://example.com/next',
  })
  setFeedUrl('https://example.com/feed')
  expect([feedUrl(), updateStatus().state]).toEqual(['https://example.com/feed', 'idle'])
})

test('a version is fetched when asked for, put in place behind the quit, and stays once it has a window', async () => {
  const { folder, quit, checkForUpdate, downloadUpdate, ...copy } = await openCopy()
  expect(await checkForUpdate()).toMatchObject({
    state: 'available',
    info: { version: '99.0.0', releaseNotes: 'Better' },
  })
  expect(copy.installUpdate()).toBe(false)
  expect(copy.updateStatus().error).toBe('No update has been downloaded yet.')

  expect(await downloadUpdate()).toMatchObject({ state: 'downloaded', info: { version: '99.0.0' } })
  expect(await checkForUpdate()).toMatchObject({ state: 'downloaded' })
  // A second launch while this one is open.
  settleUpdate(folder)
  expect(versionIn(folder)).toBe('1.0.0')

  quit()
  settleUpdate(folder)
  expect(versionIn(folder)).toBe('99.0.0')
  expect(readFileSync(join(folder, 'notes.txt'), 'utf8')).toBe('of the user')
  // The new one is still starting when the user launches it once more.
  settleUpdate(folder)
  expect(versionIn(folder)).toBe('99.0.0')

  copy.keepVersion()
  settleUpdate(folder)
  expect([versionIn(folder), existsSync(join(folder, '.update'))]).toEqual(['99.0.0', false])
})

test('a version that never opens its window is taken back by the next start', async () => {
  const { folder, quit, checkForUpdate, downloadUpdate } = await openCopy()
  await checkForUpdate()
  await downloadUpdate()
  quit()
  settleUpdate(folder)
  // Above the highest number that a process can have.
  writeFileSync(join(folder, '.update', 'trial'), '99999999')
  settleUpdate(folder)
  expect([versionIn(folder), existsSync(join(folder, 'dist/main/index.js'))]).toEqual(['1.0.0', true])
})

test.each([
  ['one byte of the archive changed', { spoil: true }, 'its checksum differs'],
  ['no checksum', { about: { sha512: undefined } }, 'no checksum'],
  ['a file of another host', { about: { file: '//example.com/a.tgz' } }, 'no file that lies beside it'],
  ['a version that is none', { about: { version: 'newest' } }, 'names no version'],
  ['another version in the archive', { about: { version: '99.0.1' } }, 'does not hold version 99.0.1'],
])('%s: an error, and the old version stays', async (_fault, feed, reason) => {
  const { folder, quit, ...copy } = await openCopy(feed)
  const found = await copy.checkForUpdate()
  if (found.state === 'available') await copy.downloadUpdate()
  expect(copy.updateStatus()).toMatchObject({ state: 'error', error: expect.stringContaining(reason) })
  quit()
  settleUpdate(folder)
  expect(versionIn(folder)).toBe('1.0.0')
})

test('a feed without anything newer', async () => {
  const { checkForUpdate } = await openCopy({ about: { version: '0.0.1' } })
  expect(await checkForUpdate()).toMatchObject({ state: 'none', info: { version: '0.0.1' } })
})

test('a copy that runs from its source is told how it is updated', async () => {
  const { folder, checkForUpdate } = await openCopy()
  mkdirSync(join(folder, '.git'))
  const { error } = await checkForUpdate()
  expect(error).toBe('This copy runs from its source: update it with git pull.')
})

test('a copy from the store leaves updates to it', async () => {
  const { installUpdate, checkForUpdate } = await openCopy()
  vi.stubEnv('PACKAGE_FAMILY_NAME', 'Vavedi_1')
  expect(installUpdate()).toBe(false)
  expect((await checkForUpdate()).error).toMatch(/^STORE_MANAGED: /)
})

test('the one check by itself comes after ten minutes, where there is a feed and nobody minds', async () => {
  vi.useFakeTimers()
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  scheduleAutoCheck()
  expect(vi.getTimerCount()).toBe(0)
  setFeedUrl('https://example.com/feed')
  scheduleAutoCheck()
  expect(vi.getTimerCount()).toBe(1)
})

interface Feed {
  about?: Record<string, unknown>
  spoil?: boolean
}

/** An installed copy of version 1.0.0, with a feed on the loopback address that offers 99.0.0. */
async function openCopy({ about = {}, spoil = false }: Feed = {}) {
  const [folder, newer] = [tempFolder(), tempFolder()]
  writeVersion(folder, '1.0.0')
  writeFileSync(join(folder, 'notes.txt'), 'of the user')
  writeVersion(newer, '99.0.0')
  const archive = execFileSync('tar', ['-cz', 'bin', 'dist', 'resources', 'package.json'], { cwd: newer })
  const sha512 = createHash('sha512').update(archive).digest('hex')
  if (spoil) archive[archive.length - 1] = (archive.at(-1) ?? 0) ^ 1
  const latest = { version: '99.0.0', notes: 'Better', file: 'a.tgz', size: archive.length, sha512, ...about }

  const server = createServer(({ url }, response) => {
    if (url === '/feed/latest.json?sig=1') response.end(JSON.stringify(latest))
    else if (url === '/feed/a.tgz?sig=1') response.end(archive)
    else response.writeHead(404).end()
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close().closeAllConnections())

  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  // Each test has the modules fresh, and with them a client that has downloaded nothing yet.
  const { setPlatform } = await import('../../platform/index.ts')
  const updates = await import('./updates.ts')
  const { updateStatus } = await import('./status.ts')
  const { keepVersion } = await import('./folder.ts')
  const stops: (() => void)[] = []
  const headless = createHeadlessPlatform()
  setPlatform({
    ...headless,
    paths: { ...headless.paths, resources: () => join(folder, 'resources') },
    onQuit: (steps) => void stops.push(() => void steps.stops?.()),
  })
  updates.setFeedUrl(`http://127.0.0.1:${(server.address() as AddressInfo).port}/feed?sig=1`)
  return {
    ...updates,
    updateStatus,
    keepVersion,
    folder,
    quit() {
      for (const stop of stops) stop()
    },
  }
}

function writeVersion(folder: string, version: string): void {
  for (const part of ['bin', 'dist/main', 'resources']) mkdirSync(join(folder, part), { recursive: true })
  writeFileSync(join(folder, 'bin/desktop.js'), '')
  writeFileSync(join(folder, 'dist/main/index.js'), '')
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ version }))
}

const versionIn = (folder: string): string =>
  JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')).version
