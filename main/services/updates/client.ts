import { createHash } from 'node:crypto'
import { createWriteStream, existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import { gt, satisfies } from 'semver'
import { takingTurns } from '../../../shared/base/async.ts'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { APP_VERSION } from '../../../shared/base/version.ts'
import { sanitizeFeedUrl } from '../../../shared/updates.ts'
import { platform } from '../../platform/index.ts'
import { runProgram } from '../shell/runProgram.ts'
import { clearUpdates, programFolder, updateFolder } from './folder.ts'
import { parseRelease, type Release } from './release.ts'
import type { News } from './status.ts'

const CHECK_MS = 30_000
const UNPACK_MS = 120_000
const MAX_REDIRECTS = 5
const ARCHIVE = 'archive.tgz'

/** Every operation rejects when it fails. They run one after the other, however they are asked for. */
export interface UpdateClient {
  check(feed: string): Promise<void>
  /** What the last check has found. It is put in place when the program has quit. */
  download(feed: string): Promise<void>
  /** Whether a version waits for the program to quit. */
  isReady(): boolean
}

export function createUpdateClient(tell: (news: News) => void): UpdateClient {
  let found: { feed: string; release: Release } | null = null
  let ready: string | null = null
  const inTurn = takingTurns()

  async function check(feed: string): Promise<void> {
    refuseSource()
    tell({ state: 'checking' })
    found = null
    const response = await get(feed, 'latest.json', AbortSignal.timeout(CHECK_MS))
    const release = parseRelease(await response.text())
    const { version, notes } = release
    if (!gt(version, APP_VERSION)) return tell({ state: 'none', info: { version } })
    found = { feed, release }
    if (version === ready) return tell({ state: 'downloaded', info: { version } })
    tell({ state: 'available', info: { version, releaseNotes: notes } })
  }

  async function download(feed: string): Promise<void> {
    refuseSource()
    if (found?.feed !== feed) throw new Error('No newer version is known. Check for updates first.')
    const { release } = found
    const { version } = release
    if (version !== ready) {
      ready = null
      clearUpdates()
      try {
        mkdirSync(updateFolder())
        await fetchArchive(feed, release, tell)
        await unpack(version)
      } catch (error) {
        clearUpdates()
        throw error
      }
      ready = version
    }
    tell({ state: 'downloaded', info: { version } })
  }

  platform().onQuit({
    stops() {
      if (ready) renameSync(join(updateFolder(), 'unpacked'), join(updateFolder(), 'next'))
    },
  })
  return {
    check: (feed) => inTurn(() => check(feed)),
    download: (feed) => inTurn(() => download(feed)),
    isReady: () => ready !== null,
  }
}

/** Where the sources lie, the next build would undo the update. */
function refuseSource(): void {
  if (['.git', 'main'].some((name) => existsSync(join(programFolder(), name))))
    throw new Error('This copy runs from its source: update it with git pull.')
}

/** Redirects are followed to places that could be a feed themselves, so never out of an encrypted connection. */
async function get(feed: string, name: string, signal?: AbortSignal): Promise<Response> {
  let url = besideFeed(feed, name)
  for (let left = MAX_REDIRECTS; left >= 0; left--) {
    const response = await fetch(url, { redirect: 'manual', ...(signal && { signal }) }).catch(tellCause)
    const target = response.headers.get('location')
    if (response.ok) return response
    await response.body?.cancel()
    if (response.status < 300 || response.status >= 400 || !target)
      throw new Error(`The update feed answered ${name} with status ${response.status}.`)
    url = new URL(target, url)
    if (!sanitizeFeedUrl(url.href)) throw new Error('The update feed leads to an address that is not safe.')
  }
  throw new Error('The update feed leads from one address to the next without an end.')
}

/** A feed may be signed, so its query goes along. */
function besideFeed(feed: string, name: string): URL {
  const url = new URL(feed)
  url.pathname = url.pathname.replace(/\/?$/, `/${name}`)
  return url
}

/** What `fetch` says by itself is "fetch failed". */
function tellCause(error: Error): never {
  throw error.cause instanceof Error && error.cause.message ? error.cause : error
}

async function fetchArchive(feed: string, release: Release, tell: (news: News) => void): Promise<void> {
  const { version, file, size: total, sha512 } = release
  const response = await get(feed, file)
  const hash = createHash('sha512')
  let transferred = 0
  let shown = -1

  async function* measured(chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      transferred += chunk.length
      if (transferred > total) break
      hash.update(chunk)
      const percent = Math.round((transferred / total) * 100)
      if (percent !== shown)
        tell({ state: 'downloading', info: { version }, progress: { percent, transferred, total } })
      shown = percent
      yield chunk
    }
  }
  await pipeline(
    Readable.fromWeb(response.body as ReadableStream),
    measured,
    createWriteStream(join(updateFolder(), ARCHIVE)),
  )
  if (transferred !== total || hash.digest('hex') !== sha512)
    throw new Error(`${file} is not the file that the update feed describes: its checksum differs.`)
}

async function unpack(version: string): Promise<void> {
  const folder = join(updateFolder(), 'unpacked')
  mkdirSync(folder)
  const args = ['--no-same-owner', '-xzf', ARCHIVE, '-C', 'unpacked']
  const run = await runProgram('tar', args, { cwd: updateFolder(), timeoutMs: UNPACK_MS })
  if (run.code !== 0) throw new Error(`The update could not be unpacked: ${run.stderr.trim()}`)

  const about = parseRecord(readFileSync(join(folder, 'package.json'), 'utf8'))
  const isWhole = ['bin/desktop.js', 'dist/main/index.js'].every((name) => existsSync(join(folder, name)))
  if (about?.version !== version || !isWhole) throw new Error(`The archive does not hold version ${version}.`)
  const node = isRecord(about.engines) ? String(about.engines.node) : '*'
  if (!satisfies(process.versions.node, node)) throw new Error(`Version ${version} needs Node.js ${node}.`)
}
