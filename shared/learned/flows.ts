export type FlowScope = 'global' | 'workspace'

/** A saved prompt that the user starts with one click. */
export interface FlowRecord {
  id: string
  name: string
  prompt: string
  scope: FlowScope
  createdAt: number
  lastRun?: number
  runCount: number
}

/** How often the user has sent a request, and whether the page offers to make a flow of it. */
export interface FlowHit {
  count: number
  suggest: boolean
  /** The request without digits, marks and capitals. */
  text: string
}

export interface FlowSuggestion {
  text: string
  /** As it was first typed. */
  raw: string
  count: number
  suggested: boolean
}

export interface FlowsInfo {
  globalCount: number
  workspaceCount: number
  hitsTracked: number
  repeatedPrompts: number
  suggestionTexts: string[]
}

/** Something that the user has turned down again and again. */
export interface FlowCorrection {
  id: string
  category: string
  raw: string
  count: number
  suggestedName: string
}

export interface FlowReplay {
  ok: boolean
  exitCode: number
  detail: string
}
