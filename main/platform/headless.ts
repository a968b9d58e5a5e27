import { commonPaths, headlessUserData } from './paths.ts'
import { noSurroundings } from './surroundings.ts'
import type { Done, Platform, RequestHandler } from './types.ts'

const NO_DESKTOP: Done = { ok: false, error: 'No desktop is available.' }

export interface HeadlessPlatform extends Platform {
  /** The handlers that were registered, for callers without a window. */
  handlers: Map<string, RequestHandler>
}

/** No window, no dialogs, no keystore. Serves the command line and the tests. */
export function createHeadlessPlatform(): HeadlessPlatform {
  const handlers = new Map<string, RequestHandler>()
  let userData: string | undefined
  return {
    handlers,
    paths: { ...commonPaths, userData: () => userData ?? headlessUserData() },
    setUserData(folder) {
      userData = folder
    },
    singleInstance: async () => true,
    serve: () => {},
    createWindow() {
      throw new Error('NO_DESKTOP')
    },
    window: () => null,
    send: () => {},
    handle: (channel, handler) => addHandler(handlers, channel, handler),
    onQuit: () => {},
    quit: () => process.exit(0),
    exit: (code) => process.exit(code),
    keystore: {
      load: async () => {},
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
    openPage: async () => {
      throw new Error('NO_DESKTOP')
    },
    ...noSurroundings,
  }
}

export function addHandler(
  handlers: Map<string, RequestHandler>,
  channel: string,
  handler: RequestHandler,
): void {
  if (handlers.has(channel)) throw new Error(`CHANNEL_TAKEN: ${channel}`)
  handlers.set(channel, handler)
}

function noKeystore(): never {
  throw new Error('KEYSTORE_UNAVAILABLE')
}
