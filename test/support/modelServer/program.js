// The scripted model as a program of its own: reads its turns as one JSON text from standard input's first line,
// prints its address, and ends when standard input closes, so it never outlives who started it.
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { runnerImport } from 'vite'

const { module } = await runnerImport(fileURLToPath(new URL('index.ts', import.meta.url)), {
  configFile: false,
  logLevel: 'error',
})
const { startModelServer } = /** @type {typeof import('./index.ts')} */ (module)
const input = createInterface(process.stdin)
const [turns] = await once(input, 'line')
const server = await startModelServer(JSON.parse(turns))
process.stdout.write(`${server.url}\n`)
input.on('close', () => process.exit(0))
