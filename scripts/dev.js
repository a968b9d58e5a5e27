// The program with the page served by Vite, so that an edit shows at once.
import { setUp } from './setup.js'

await setUp()

const { createServer } = await import('vite')
const server = await createServer({ configFile: 'vite.config.ts' })
await server.listen()
process.env.VAROVA_DEV_URL = server.resolvedUrls?.local[0]
await import('./start.js')
