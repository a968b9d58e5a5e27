/** The servers behind the live preview. */
export interface PreviewStatus {
  dev: DevStatus
  static: { running: boolean; url?: string; root?: string }
  /** Open ports on which development servers usually listen. */
  ports: number[]
}

export interface DevStatus {
  running: boolean
  state: 'idle' | 'starting' | 'ready' | 'error' | 'stopped'
  url?: string
  script?: string
  lines: string[]
  startedAt?: number
  agentUrls: string[]
  /** Servers that commands of the agent have started. */
  agentSources: { url: string; cwd: string; id: string; command: string }[]
}

/** What the preview's servers and the watched folder tell the page. */
export type PreviewEvent =
  | { kind: 'log'; level: 'info' | 'warn'; text: string }
  | {
      kind: 'dev' | 'static'
      state: 'ready' | 'error' | 'stopped'
      url?: string
      ws?: string
      /** The last of its output. */
      lines?: string[]
      error?: string
    }
  | { kind: 'watch'; path: string; ws: string }

/** Something in a workspace that can be looked at. */
export interface PreviewTarget {
  /** What has to be started for it: the project's own server, or ours for a folder, a page or any other file. */
  kind: 'dev' | 'static' | 'file' | 'artifact'
  label: string
  /** The folder to serve, or the file itself; for a development server the workspace. */
  dir: string
  /** What runs the development server; npm without one. */
  runtime?: Exclude<DevRuntime, 'npm'>
}

export type DevRuntime = 'npm' | 'python' | 'go' | 'custom'
