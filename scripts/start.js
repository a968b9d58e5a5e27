import { spawn } from 'node:child_process'
import { ensureBrowser, ensureBuild, ensurePackages } from './setup.js'

ensurePackages()
await ensureBuild()
ensureBrowser()

const program = spawn(process.execPath, ['bin/desktop.js', ...process.argv.slice(2)], { stdio: 'inherit' })
program.on('exit', (code) => process.exit(code ?? 1))
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM']))
  process.on(signal, () => program.kill(signal))
