// What `npm start` and `npm test` need on a machine with nothing but Node.js and git. No package may be
// imported at the top of this file: it installs them.
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { findBrowser } from '../main/platform/chromium/find.js'

export const ROOT = fileURLToPath(new URL('..', import.meta.url))
process.chdir(ROOT)

/** All that the program needs to run. */
export async function setUp() {
  ensureBrowser()
  ensurePackages()
  await ensureBuild()
}

/** Installs the packages when the lock file is newer than what is installed. */
export function ensurePackages() {
  if (changed('package-lock.json') <= changed('node_modules/.package-lock.json')) return
  say('installing packages')
  run('npm', ['ci', '--no-audit', '--no-fund'])
}

const SETTINGS = ['package-lock.json', 'package.json', 'vite.shared.ts']

/** What is built, from what. `mode` reaches the configuration. */
const BUILDS = [
  {
    name: 'page',
    config: 'vite.config.ts',
    mode: 'production',
    from: ['src', 'shared', 'scripts/bootGuard.js'],
  },
  { name: 'main', config: 'vite.main.config.ts', mode: 'main', from: ['main', 'shared', 'resources'] },
  { name: 'cli', config: 'vite.main.config.ts', mode: 'cli', from: ['main', 'shared', 'resources'] },
  {
    name: 'code',
    config: 'vite.main.config.ts',
    mode: 'code',
    from: ['main/agent/code', 'main/agent/rpc', 'main/services', 'shared'],
  },
  {
    name: 'documents',
    config: 'vite.main.config.ts',
    mode: 'documents',
    from: ['main/agent/documents', 'main/agent/toolkit', 'shared'],
  },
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
    writeFileSync(stamp, '')
    // What was saved while it was building is built next time.
    utimesSync(stamp, started, started)
  }
}

/** Installs a browser where that takes no question; otherwise says what to do. */
export function ensureBrowser() {
  if (findBrowser()) return
  const named = process.env.VAROVA_BROWSER
  if (named) stop(`VAROVA_BROWSER names no program: ${named}`)
  if (canInstall()) install([isUbuntu() ? 'chromium-browser' : 'chromium'])
  if (!findBrowser())
    stop('no Chromium-type browser found. Install Chromium, Chrome or Edge, or set VAROVA_BROWSER.')
}

/** A screen, its windows, its bus, notifications, a panel, the clipboard, mouse and keys. */
const DESKTOP = ['Xvfb', 'openbox', 'dbus-daemon', 'dunst', 'xfce4-panel', 'xclip', 'xdotool']

/** The tests open their windows on a screen of their own, which only Linux needs programs for. */
export function ensureDisplay() {
  if (process.platform !== 'linux') return
  const folders = (process.env.PATH ?? '').split(delimiter)
  const missing = DESKTOP.filter((name) => !folders.some((folder) => existsSync(join(folder, name))))
  if (missing.length === 0) return
  if (canInstall()) install(missing.map((name) => name.toLowerCase()))
  else stop(`the tests open windows on a screen of their own. Install ${missing.join(' and ')}.`)
}

const canInstall = () => process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')
const isUbuntu = () => /^ID=ubuntu$/m.test(readFileSync('/etc/os-release', 'utf8'))

/** @param {string[]} packages */
function install(packages) {
  say(`installing ${packages.join(', ')}`)
  const quiet = { DEBIAN_FRONTEND: 'noninteractive' }
  run('apt-get', ['update', '-qq'], quiet)
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], quiet)
}

/** @param {string} text */
function say(text) {
  process.stdout.write(`varova: ${text}\n`)
}

/** @param {string} text @returns {never} */
function stop(text) {
  say(text)
  process.exit(1)
}

/** Silent unless it fails. @param {string} program @param {string[]} args @param {Record<string, string>} env */
function run(program, args, env = {}) {
  const shell = process.platform === 'win32'
  const { status, stderr, error } = spawnSync(program, args, {
    stdio: ['ignore', 'ignore', 'pipe'],
    encoding: 'utf8',
    shell,
    env: { ...process.env, ...env },
  })
  if (status !== 0) stop(`${program} ${args.join(' ')} failed.\n${error?.message ?? stderr}`)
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
