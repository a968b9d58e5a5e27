export type LibraryKind = 'image' | 'document' | 'download' | 'export' | 'file'

/** A file that the agent has made or fetched, in whatever conversation. */
export interface LibraryItem {
  id: string
  kind: LibraryKind
  title: string
  path: string
  createdAt: number
  size?: number
  sessionId?: string
  /** What made it, such as the name of a tool. */
  origin?: string
}

export interface LibraryScanHealth {
  ok: boolean
  /** How many folders were looked through. */
  wells: number
  found: number
  error?: string
}

/** A change of the list. What could not be written holds until the program ends. */
export interface LibraryChange {
  ok: boolean
  persisted: boolean
  error?: string
}
