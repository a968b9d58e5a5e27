// Lint, types, unit tests and the tests of the whole program; one summary at the end.
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { delimiter } from 'node:path'
import { aptInstall, ensureBrowser, ensureBuild, ensurePackages } from './setup.js'

ensurePackages()
ensureBrowser()
ensureDisplay()
mkdirSync('.cache', { recursive: true })

const LIMIT_MS = 5 * 60_000
const deadline = Date.now() + LIMIT_MS

/** Steps on one line run side by side. */
const quick = [
  step('lint', 'biome', ['check', '--error-on-warnings', '.']),
  step('floors', process.execPath, ['scripts/floors.js']),
  step('types: main', 'tsc', ['-p', 'tsconfig.main.json']),
  step('types: page', 'tsc', ['-p', 'tsconfig.page.json']),
  tests('unit', ['node', 'page']),
]
const results = await Promise.all(quick)
await ensureBuild()
results.push(await tests('program', ['program']))

const passed = results.reduce((sum, result) => sum + result.passed, 0)
const failed = results.reduce((sum, result) => sum + result.failed, 0)
for (const { name, ok, seconds } of results)
  process.stdout.write(`${ok ? '✓' : '✗'} ${name} (${seconds} s)\n`)
process.stdout.write(`\n${passed} passed, ${failed} failed\n`)
process.exit(results.every((result) => result.ok) ? 0 : 1)

/** @param {string} name @param {string[]} projects */
async function tests(name, projects) {
  const file = `.cache/${name}.json`
  rmSync(file, { force: true })
  const picked = projects.flatMap((project) => ['--project', project])
  const args = ['run', ...picked, '--reporter=default', '--reporter=json', `--outputFile=${file}`]
  const result = await step(name, 'vitest', args)
  if (!existsSync(file)) return result
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(file, 'utf8'))
  return { ...result, passed: numPassedTests, failed: numFailedTests }
}

/**
 * Runs one program and prints what it said if it failed. It gets a process group of its own, which is ended
 * with it: nothing that a test started is left behind.
 * @param {string} name @param {string} program @param {string[]} args
 * @returns {Promise<{ name: string, ok: boolean, seconds: string, passed: number, failed: number }>}
 */
function step(name, program, args) {
  const started = Date.now()
  const path = `node_modules/.bin${delimiter}${process.env.PATH}`
  const detached = process.platform !== 'win32'
  const child = spawn(program, args, {
    detached,
    shell: !detached,
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, PATH: path, FORCE_COLOR: '0' },
  })
  let said = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => (said += chunk))
  const end = () => {
    try {
      if (detached && child.pid) process.kill(-child.pid, 'SIGKILL')
      else child.kill()
    } catch {
      // It has already ended.
    }
  }
  const timer = setTimeout(() => {
    said += '\nStopped: the tests may take five minutes in all.\n'
    end()
  }, deadline - started)
  return new Promise((resolve) => {
    child.on('exit', (code) => {
      clearTimeout(timer)
      end()
      const ok = code === 0
      if (!ok) process.stdout.write(`\n── ${name} failed ──\n${said}\n`)
      resolve({ name, ok, seconds: ((Date.now() - started) / 1000).toFixed(1), passed: 0, failed: 0 })
    })
  })
}

/** The window's tests need a display: on a server, one of their own. */
function ensureDisplay() {
  const programs = { Xvfb: 'xvfb', openbox: 'openbox' }
  const onPath = (/** @type {string} */ name) =>
    (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(`${folder}/${name}`))
  const missing = Object.entries(programs).flatMap(([name, pack]) => (onPath(name) ? [] : [pack]))
  if (process.platform === 'linux' && process.getuid?.() === 0 && missing.length > 0) aptInstall(missing)
}
