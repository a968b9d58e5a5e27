/** What the settings page knows of the control API. */
export interface ApiServerStatus {
  running: boolean
  port: number
  /** Only while the server is on. */
  token?: string
  tokenMasked: string
  baseUrl: string
  /** Why it is not running, or why a change was not kept. */
  error?: string
  startedAt?: number
  requests: number
}

export interface ApiServerPatch {
  enabled?: boolean
  port?: number
  /** At least 16 characters; a shorter one changes nothing. */
  token?: string
}
