// What `npm start` and `npm test` need on a machine with nothing but Node.js and git. No package may be
// imported at the top of this file: it installs them.
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { findBrowser } from '../main/platform/chromium/find.js'

export const ROOT = fileURLToPath(new URL('..', import.meta.url))
process.chdir(ROOT)

/** Installs the packages when the lock file is newer than what is installed. */
export function ensurePackages() {
  if (changed('package-lock.json') <= changed('node_modules/.package-lock.json')) return
  say('installing packages')
  run('npm', ['ci', '--no-audit', '--no-fund'])
}

const SETTINGS = ['package-lock.json', 'package.json', 'vite.shared.ts']

/** What is built, from what. `mode` reaches the configuration. */
const BUILDS = [
  { name: 'page', config: 'vite.config.ts', mode: 'production', from: ['src', 'shared'] },
  { name: 'main', config: 'vite.main.config.ts', mode: 'main', from: ['main', 'shared', 'resources'] },
  { name: 'cli', config: 'vite.main.config.ts', mode: 'cli', from: ['main', 'shared', 'resources'] },
]

/** Builds the parts whose sources have changed since the last build. */
export async function ensureBuild() {
  for (const { name, config, mode, from } of BUILDS) {
    const stamp = `dist/.${name}`
    const newest = Math.max(...[...from, config, ...SETTINGS].map(newestIn))
    if (newest <= changed(stamp)) continue
    say(`building ${name}`)
    const started = new Date()
    rmSync(stamp, { force: true })
    const { build } = await import('vite')
    await build({ configFile: join(ROOT, config), mode, logLevel: 'warn' })
    writeFileSync(stamp, started.toISOString())
  }
}

/** The browser's path. Installs one where that takes no question; otherwise says what to do. */
export function ensureBrowser() {
  const found = findBrowser()
  if (found) return found
  if (process.platform === 'linux' && process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    aptInstall(['chromium'])
    const installed = findBrowser()
    if (installed) return installed
  }
  throw new Error('No Chromium-type browser found. Install Chromium, Chrome or Edge, or set VAROVA_BROWSER.')
}

/** @param {string[]} packages */
export function aptInstall(packages) {
  say(`installing ${packages.join(', ')}`)
  const quiet = { DEBIAN_FRONTEND: 'noninteractive' }
  run('apt-get', ['update', '-qq'], quiet)
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], quiet)
}

/** @param {string} text */
export function say(text) {
  process.stdout.write(`varova: ${text}\n`)
}

/** @param {string} program @param {string[]} args @param {Record<string, string>} env */
function run(program, args, env = {}) {
  const shell = process.platform === 'win32'
  const done = spawnSync(program, args, {
    stdio: ['ignore', 'ignore', 'inherit'],
    shell,
    env: { ...process.env, ...env },
  })
  if (done.status !== 0) throw new Error(`${program} ${args.join(' ')} failed.`)
}

/** @param {string} path */
function changed(path) {
  return statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0
}

/** @param {string} path @returns {number} */
function newestIn(path) {
  const stat = statSync(path, { throwIfNoEntry: false })
  if (!stat) return 0
  if (!stat.isDirectory()) return stat.mtimeMs
  return Math.max(stat.mtimeMs, ...readdirSync(path).map((name) => newestIn(join(path, name))))
}
