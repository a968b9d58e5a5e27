import type { ChildProcess } from 'node:child_process'
import { PUSHES } from '../../../shared/bridge/pushes.ts'
import type { DevStatus, PreviewEvent } from '../../../shared/workspace/preview.ts'
import { platform } from '../../platform/index.ts'
import type { LocalServer } from '../net/localServer.ts'

/** The built-in server, while it listens. */
export interface StaticServer {
  server: LocalServer
  url: string
  root: string
  /** The folder whose changes the page may show. */
  watched: string
}

/** The project's own server. It stays here with its last words until it is stopped, or another one starts. */
export interface DevServer {
  /** Null once the process has ended. */
  child: ChildProcess | null
  /** The npm script, or for other runtimes the command. */
  script: string
  workspace: string
  /** Where it has answered. */
  url: string | null
  state: Exclude<DevStatus['state'], 'idle'>
  lines: string[]
  startedAt: number
}

/** The program has one server of each kind. */
export const slots: { site: StaticServer | null; dev: DevServer | null } = { site: null, dev: null }

export const tell = (event: PreviewEvent): void => platform().send(PUSHES.onPreviewEvent, event)
