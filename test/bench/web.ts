import { ChildProcess } from 'node:child_process'
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { get } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { staticStart, staticStop } from '../../main/services/preview/static/server.ts'
import { previewStatus } from '../../main/services/preview/status.ts'

const PACKAGES = 3000
const FILES_EACH = 8

// Measured while this file is being imported: later the preview can't load what it keeps for its first use.
const figures = await measure()

/** What the live preview costs beside the page that it shows. */
export default () => figures

async function measure() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  try {
    for (const name of ['plain', 'packed']) {
      mkdirSync(join(folder, name))
      writeFileSync(join(folder, name, 'index.html'), '<p>hello')
    }
    install(join(folder, 'packed'))
    const plain = await watchesOf(join(folder, 'plain'))
    const packed = await watchesOf(join(folder, 'packed'))

    writeFileSync(join(folder, 'small.mp4'), '')
    truncateSync(join(folder, 'small.mp4'), 1e6)
    writeFileSync(join(folder, 'large.mp4'), '')
    truncateSync(join(folder, 'large.mp4'), 1e9)
    // The first one pays for the buffers that all of them use.
    await memoryFor(join(folder, 'large.mp4'))
    const small = await memoryFor(join(folder, 'small.mp4'))
    const large = await memoryFor(join(folder, 'large.mp4'))
    return [
      {
        what: `watches, ${PACKAGES * FILES_EACH} files in node_modules`,
        figure: `${packed}`,
        against: `without them: ${plain} (as many)`,
      },
      {
        what: 'memory to serve 1 GB',
        figure: mb(large),
        against: `1 MB: ${mb(small)} (and what is not yet collected)`,
      },
      {
        what: 'processes that a status starts',
        figure: `${await startedBy(previewStatus)}`,
        against: 'none',
      },
    ]
  } finally {
    staticStop()
    rmSync(folder, { recursive: true, force: true })
  }
}

function install(project: string): void {
  for (let number = 0; number < PACKAGES; number++) {
    const home = join(project, 'node_modules', `package${number}`)
    mkdirSync(home, { recursive: true })
    for (let file = 0; file < FILES_EACH; file++) writeFileSync(join(home, `${file}.js`), '')
  }
}

/** As Linux counts them. */
async function watchesOf(project: string): Promise<number | string> {
  await staticStart(project)
  await sleep(1000)
  if (process.platform !== 'linux') return '?'
  const open = readdirSync('/proc/self/fdinfo').map((file) => {
    try {
      return readFileSync(`/proc/self/fdinfo/${file}`, 'utf8')
    } catch {
      // It was the list itself.
      return ''
    }
  })
  return open.join('').match(/^inotify /gm)?.length ?? 0
}

/** The most that the process has grown by while it sent a file, and this end threw it away. */
async function memoryFor(file: string): Promise<number> {
  const started = await staticStart(file)
  if (!started.ok) throw new Error(started.error)
  const { href } = new URL(`/__varova/raw/${file.split('/').at(-1)}`, started.url)
  const before = process.memoryUsage().rss
  let most = 0
  await new Promise((resolve, reject) => {
    // Not over the connection of the server before it.
    get(href, { agent: false }, (response) => {
      if (response.statusCode !== 200) reject(new Error(`HTTP ${response.statusCode}`))
      response.on('data', () => {
        most = Math.max(most, process.memoryUsage.rss() - before)
      })
      response.on('end', resolve)
    }).on('error', reject)
  })
  return most
}

async function startedBy(work: () => Promise<unknown>): Promise<number> {
  const prototype = ChildProcess.prototype as unknown as { spawn(options: object): unknown }
  const { spawn } = prototype
  let started = 0
  prototype.spawn = function (options) {
    started++
    return spawn.call(this, options)
  }
  try {
    await work()
  } finally {
    prototype.spawn = spawn
  }
  return started
}

function mb(bytes: number): string {
  return `${Math.round(bytes / 1e6)} MB`
}
