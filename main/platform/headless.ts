import { homedir, tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { headlessUserData } from './paths.ts'
import type { Done, Platform, RequestHandler } from './types.ts'

const NO_DESKTOP: Done = { ok: false, error: 'No desktop is available.' }

export interface HeadlessPlatform extends Platform {
  /** The handlers that were registered, for callers without a window. */
  handlers: Map<string, RequestHandler>
}

/** No window, no dialogs, no keystore. Serves the command line and the tests. */
export function createHeadlessPlatform(): HeadlessPlatform {
  const handlers = new Map<string, RequestHandler>()
  return {
    handlers,
    paths: {
      userData: () => headlessUserData(),
      home: () => homedir(),
      downloads: () => join(homedir(), 'Downloads'),
      temp: () => tmpdir(),
      resources: resourcesFolder,
    },
    send: () => {},
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`CHANNEL_TAKEN: ${channel}`)
      handlers.set(channel, handler)
    },
    keystore: {
      available: () => false,
      backend: () => null,
      encrypt: noKeystore,
      decrypt: noKeystore,
    },
    pickFolder: async () => null,
    saveFile: async () => null,
    ask: async (question) => question.cancelId,
    errorBox: async (title, text) => {
      process.stderr.write(`${title}\n${text}\n`)
    },
    openExternal: async () => NO_DESKTOP,
    openPath: async () => NO_DESKTOP,
    reveal: async () => NO_DESKTOP,
    trash: async () => NO_DESKTOP,
    canOpenPages: () => false,
  }
}

/** `resources/` of the program: beside `dist/` when built, beside `main/` when run from source. */
export function resourcesFolder(): string {
  return join(dirname(fileURLToPath(import.meta.url)), '..', '..', 'resources')
}

function noKeystore(): never {
  throw new Error('KEYSTORE_UNAVAILABLE')
}
