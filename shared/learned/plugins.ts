/** Where a plugin came from: the starters of this program, a file that was picked, or an address. */
export const PLUGIN_SOURCES = ['builtin', 'file', 'url'] as const
export type PluginSource = (typeof PLUGIN_SOURCES)[number]

/** An installed plugin as lists show it. */
export interface PluginInfo {
  id: string
  name: string
  version: string
  description?: string
  author?: string
  enabled: boolean
  source: PluginSource
  /** In milliseconds since 1970. */
  installedAt: number
  mcpCount: number
  promptCount: number
  /** Its folder. */
  dir: string
}

/** A plugin that this program brings along, before it is installed. */
export interface StarterInfo {
  id: string
  name: string
  version: string
  description?: string
  mcpCount: number
  promptCount: number
  mcpNames: string[]
  promptNames: string[]
}
