/** The pages that the agent has open, as the dock beside the conversation shows them. */
export interface BrowserState {
  open: boolean
  url: string
  title: string
  /** The last picture of the page that the agent works on, as a `data:` address. */
  lastShot?: string
}

export interface BrowserTabInfo {
  /** "default", or the id of a further tab. */
  id: string
  url: string
  title: string
  active: boolean
}

export interface BrowserRequestInfo {
  method: string
  /** The code, "ERR", or "…" while nothing has come back. */
  status: string
  type?: string
  ms?: number
  kb?: number
  url: string
  errorText?: string
}

export interface BrowserNetworkInfo {
  url: string
  /** The oldest first. */
  entries: BrowserRequestInfo[]
}

export interface BrowserEvent {
  kind: 'navigated' | 'shot' | 'closed'
  /** The conversation; for what was done to a single tab, `<conversation>::tab::<tab>`. */
  sessionId: string
  url: string
  title: string
}
