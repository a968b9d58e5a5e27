/*
 * Settles a waiting update first, so that the import loads whichever version is then in place.
 */
import { fileURLToPath } from 'node:url'
import { settleUpdate } from './settleUpdate.js'

process.setSourceMapsEnabled(true)
settleUpdate(fileURLToPath(new URL('..', import.meta.url)))
await import(new URL('../dist/main/index.js', import.meta.url).href)
