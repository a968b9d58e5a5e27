// Lint, types, unit tests and the tests of the whole program; one summary at the end.
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { delimiter } from 'node:path'
import { ensureBrowser, ensureBuild, ensureDisplay, ensurePackages } from './setup.js'

ensureBrowser()
ensureDisplay()
ensurePackages()
mkdirSync('.cache', { recursive: true })

const LIMIT_MS = 30 * 60_000
const deadline = Date.now() + LIMIT_MS
/** Ends each step that is still at work. @type {Set<() => void>} */
const running = new Set()
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP']))
  process.on(signal, () => {
    for (const end of running) end()
    process.exit(1)
  })

const results = await Promise.all([
  step('lint', 'biome', ['check', '--error-on-warnings', '.']),
  step('floors', process.execPath, ['scripts/floors.js']),
  step('types: main', 'tsc', ['-p', 'tsconfig.main.json']),
  step('types: page', 'tsc', ['-p', 'tsconfig.page.json']),
  tests('unit', ['node', 'page']),
])
await ensureBuild()
results.push(await tests('program', ['program']))

const passed = results.reduce((sum, result) => sum + result.passed, 0)
const failed = results.reduce((sum, result) => sum + result.failed, 0)
const broken = results.filter(({ ok }) => !ok).map(({ name }) => name)
if (broken.length > 0) process.stdout.write(`\nFailed, with its reasons above: ${broken.join(', ')}\n`)
// The last line, in this form: whoever runs the tests unattended reads the figures from it.
process.stdout.write(`\n${passed} passed, ${failed} failed\n`)
process.exit(broken.length > 0 ? 1 : 0)

/** @param {string} name @param {string[]} projects */
async function tests(name, projects) {
  const file = `.cache/${name}.json`
  rmSync(file, { force: true })
  const picked = projects.flatMap((project) => ['--project', project])
  const args = ['run', ...picked, '--reporter=dot', '--reporter=json', `--outputFile=${file}`]
  const result = await step(name, 'vitest', args)
  if (!existsSync(file)) return result
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(file, 'utf8'))
  return { ...result, passed: numPassedTests, failed: numFailedTests }
}

/**
 * Runs one program and prints what it said if it failed. It gets a process group of its own, which is ended
 * with it: nothing that a test started is left behind.
 * @param {string} name @param {string} program @param {string[]} args
 * @returns {Promise<{ name: string, ok: boolean, passed: number, failed: number }>}
 */
function step(name, program, args) {
  const started = Date.now()
  const path = `node_modules/.bin${delimiter}${process.env.PATH}`
  const detached = process.platform !== 'win32'
  const child = spawn(program, args, {
    detached,
    shell: !detached,
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, PATH: path, NO_COLOR: '1', FORCE_COLOR: undefined },
  })
  let said = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => (said += chunk))
  const end = () => {
    running.delete(end)
    try {
      if (detached && child.pid) process.kill(-child.pid, 'SIGKILL')
      else child.kill()
    } catch {
      // It has already ended.
    }
  }
  running.add(end)
  const timer = setTimeout(() => {
    said += '\nStopped: the tests may take half an hour in all.\n'
    end()
    for (const stream of [child.stdout, child.stderr]) stream.destroy()
  }, deadline - started)
  return new Promise((resolve) => {
    child.on('exit', end)
    // Only now the last words, which tell most, have been read.
    child.on('close', (code) => {
      clearTimeout(timer)
      const ok = code === 0
      const seconds = ((Date.now() - started) / 1000).toFixed(1)
      if (!ok) process.stdout.write(`\n── ${name} ──\n${said}\n`)
      process.stdout.write(`${ok ? '✓' : '✗'} ${name} (${seconds} s)\n`)
      resolve({ name, ok, passed: 0, failed: 0 })
    })
  })
}
