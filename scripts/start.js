/*
 * Brings packages and builds up to date, then runs the desktop program as a child, handing signals
 * down and its exit code up.
 */
import { spawn } from 'node:child_process'
import { setUp } from './setup.js'

await setUp()

const program = spawn(process.execPath, ['bin/desktop.js'], { stdio: 'inherit' })
// The code is null when a signal ended the child; that counts as 1.
program.on('exit', (code) => process.exit(code ?? 1))
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM']))
  process.on(signal, () => program.kill(signal))
