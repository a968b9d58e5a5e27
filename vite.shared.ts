import { readFileSync } from 'node:fs'

const { version } = JSON.parse(readFileSync(new URL('./package.json', import.meta.url), 'utf8')) as {
  version: string
}

/** What the build writes into both halves. */
export const define = { __APP_VERSION__: JSON.stringify(version) }
