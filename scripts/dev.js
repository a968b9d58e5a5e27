// The program with the page served by Vite, so that an edit shows at once.
import { spawn } from 'node:child_process'
import { ensureBrowser, ensureBuild, ensurePackages } from './setup.js'

ensurePackages()
await ensureBuild()
ensureBrowser()

const { createServer } = await import('vite')
const server = await createServer({ configFile: 'vite.config.ts' })
await server.listen()

const program = spawn(process.execPath, ['bin/desktop.js'], {
  stdio: 'inherit',
  env: { ...process.env, VAROVA_DEV_URL: server.resolvedUrls?.local[0] },
})
program.on('exit', (code) => {
  void server.close().finally(() => process.exit(code ?? 1))
})
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM']))
  process.on(signal, () => program.kill(signal))
