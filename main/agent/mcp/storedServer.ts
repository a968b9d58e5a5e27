import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { getSettings } from '../../services/settings/store.ts'

/**
 * What a server is: the record of the settings, whatever the caller holds. The page knows masks in place of keys, and a
 * run carries what stood there when it began. Servers that the settings don't have, such as those of plugins, are as given.
 */
export const storedServer = (server: MCPServerConfig): MCPServerConfig =>
  getSettings().mcpServers.find(({ id }) => id === server.id) ?? server
