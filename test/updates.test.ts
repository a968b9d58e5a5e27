/*
 * Plays a whole update: it builds a release, unpacks it, makes that copy claim to be older and
 * lets it find and fetch the release from a local server. The copy is then started again from the
 * same folder and home, where it has to report the current version. The paths are relative, so the
 * test has to run from the project's root, with the built scripts in place.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { APP_VERSION } from '../shared/base/version.ts'
import { openProgram } from './support/browser/index.ts'
import { tempFolder } from './support/tempFolder.ts'

test('an older copy finds this version, fetches it when asked to, and is it at its next start', async () => {
  execFileSync(process.execPath, ['scripts/release.js', 'Brighter lamps'])
  const feed = await serve('dist/release')
  const folder = tempFolder()
  execFileSync('tar', ['-xzf', join('dist/release', `varova-${APP_VERSION}.tgz`), '-C', folder])
  makeOlder(join(folder, 'dist/main'))

  const home = tempFolder()
  const old = await openProgram({ folder, home })
  try {
    // The space at the end closes the version, so that 0.0.10 would not pass for 0.0.1.
    expect(old.said()).toContain('starting VAVEDI v0.0.1 ')
    await old.page.evaluate(`varova.updateSetFeedUrl(${JSON.stringify(feed)})`)
    expect(await old.page.evaluate('varova.updateCheck()')).toMatchObject({
      state: 'available',
      info: { version: APP_VERSION, releaseNotes: 'Brighter lamps' },
    })
    expect(await old.page.evaluate('varova.updateDownload()')).toMatchObject({ state: 'downloaded' })
  } finally {
    await old.end()
  }

  const current = await openProgram({ folder, home })
  try {
    expect(current.said()).toContain(`starting VAVEDI v${APP_VERSION} `)
    // Once the new version runs, the folder of the fetched update has to be gone.
    expect(existsSync(join(folder, '.update'))).toBe(false)
  } finally {
    await current.end()
  }
})

/** The version is written into the built scripts. */
function makeOlder(folder: string): void {
  // The build writes the version as a quoted string, so the quotes are part of what is replaced
  // and longer strings that merely contain the number stay as they are.
  for (const name of readdirSync(folder).filter((name) => name.endsWith('.js'))) {
    const script = readFileSync(join(folder, name), 'utf8')
    writeFileSync(join(folder, name), script.replaceAll(JSON.stringify(APP_VERSION), '"0.0.1"'))
  }
}

async function serve(folder: string): Promise<string> {
  const server = createServer(({ url = '' }, response) => void response.end(readFileSync(join(folder, url))))
  // `listen` returns the server and reports later, so `once` is in time for the event.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close().closeAllConnections())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}
