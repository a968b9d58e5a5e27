import { takingTurns } from '../../../shared/base/async.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { useAppStore } from '../appStore.ts'
import { ask } from '../bridge.ts'

/**
 * Keeps one server, and nothing else of the page's own copy of the settings, which may be a minute old. A secret that the
 * page knows by its mask alone goes back as it came. Fails with the reason.
 */
export async function saveMcpServer(server: Partial<MCPServerConfig>): Promise<void> {
  const reply = await ask('mcpServerSave', server)
  if (!reply.ok) throw new Error(reply.error)
  await useAppStore.getState().reloadSettings()
}

const inTurn = takingTurns()

/**
 * Changes members of a stored server, and leaves the others as they are. One change waits for the one before: each sends
 * the whole record, and would undo the other. Nothing happens to a server that is gone.
 */
export const changeMcpServer = (id: string, change: Partial<MCPServerConfig>): Promise<void> =>
  inTurn(async () => {
    const server = useAppStore.getState().settings.mcpServers.find((one) => one.id === id)
    if (server) await saveMcpServer({ ...server, ...change })
  })

/** Fails when the server is still there: whoever removes one out of distrust must see that. */
export async function removeMcpServer(id: string): Promise<void> {
  await ask('mcpServerDelete', id)
  await useAppStore.getState().reloadSettings()
  if (useAppStore.getState().settings.mcpServers.some((server) => server.id === id))
    throw new Error('The server could not be removed.')
}
