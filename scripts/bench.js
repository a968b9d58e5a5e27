// Prints figures, each beside what it is measured against in the same run. Never fails a build.
import { readdirSync } from 'node:fs'
import { ROOT, setUp } from './setup.js'

await setUp()

const { loadConfigFromFile, runnerImport } = await import('vite')
// `runnerImport` reads no configuration file by itself.
const loaded = await loadConfigFromFile({ command: 'serve', mode: 'main' }, `${ROOT}vite.main.config.ts`)
const only = process.argv[2]
for (const file of readdirSync('test/bench').sort()) {
  const name = file.replace(/\.ts$/, '')
  if (!file.endsWith('.ts') || (only && !name.includes(only))) continue
  process.stdout.write(`\n${name}\n`)
  try {
    const { module } = await runnerImport(`${ROOT}test/bench/${file}`, loaded?.config)
    for (const { what, figure, against } of await /** @type {any} */ (module).default()) {
      process.stdout.write(`  ${what.padEnd(52)} ${figure.padStart(12)}   ${against}\n`)
    }
  } catch (error) {
    process.stdout.write(`  failed: ${error instanceof Error ? error.message : error}\n`)
  }
}
process.exit(0)
