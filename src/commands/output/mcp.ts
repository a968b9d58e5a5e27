/*
 * Fetches the configured servers first, since both listing and testing work on them, then branches
 * on the first word of the argument. A test looks up one server in that list and asks the bridge
 * for its health. Answers from the bridge are checked for their shape before use.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import { errorTextOf } from '../../lib/errors.ts'
import type { AppStore } from '../../store/appStore.ts'
import { ask } from '../../store/bridge.ts'
import { inserted, isStillHere, showAside, wordsOf } from '../answer.ts'

/** Lists the MCP servers, or tries one out. */
export async function run(store: AppStore, argument: string): Promise<void> {
  const { notify, now } = store
  const t = wordsOf(store)
  // `test My Docs` gives the word `test` and the id `My Docs`, so a name may hold spaces. An empty
  // argument matches too, with two empty parts, and means `list`.
  const [, word = '', id = ''] = argument.match(/^(\S*)\s*(.*)$/s) ?? []
  const task = word.toLowerCase() || 'list'
  let servers: Server[]
  try {
    servers = serversIn(await ask('mcpServersGet'))
  } catch {
    return now().notify(t('slash.mcp.bridge'))
  }
  if (task === 'test') return test(store, servers, id)
  if (task !== 'list') return notify(t('slash.mcp.bad'))
  if (servers.length === 0)
    return showAside(store, { title: '/mcp', kind: 'mcp', text: t('slash.mcp.empty') })
  const title = t('slash.mcp.listTitle', null, { n: servers.length })
  const lines = servers.map(({ id, state, toolCount, error }) =>
    inserted(store, `• ${id} — ${state || 'unknown'} · ${toolCount ?? 0} tools${error ? ` · ${error}` : ''}`),
  )
  showAside(store, { title, kind: 'mcp', text: [title, ...lines].join('\n') })
}

async function test(store: AppStore, servers: Server[], typed: string): Promise<void> {
  const { notify, now } = store
  const t = wordsOf(store)
  if (!typed) return notify(t('slash.mcp.testUsage'))
  // The id or the name has to match exactly, case included; the first match wins.
  const server = servers.find(({ id, name }) => id === typed || name === typed)
  if (!server) return notify(t('slash.mcp.notFound', null, { id: inserted(store, typed) }))
  if (isStillHere(store))
    now().appendAside(t('slash.mcp.testing', null, { id: inserted(store, typed) }), 'system-status')

  const id = inserted(store, server.id)
  const failed = (error: unknown) =>
    t('slash.mcp.failed', null, { id, error: errorTextOf(error || 'unknown') })
  let text: string
  try {
    const health = await ask('mcpHealthCheck', server.id)
    // An answer that isn't a record leaves these undefined, so the status isn't `up` and the test
    // is told as failed.
    const { status, toolCount, latencyMs, lastError } = isRecord(health) ? health : {}
    // A missing count becomes `NaN` and then 0, so the message never shows `NaN`.
    const [n, ms] = [Number(toolCount) || 0, Number(latencyMs) || 0]
    text = status === 'up' ? t('slash.mcp.connected', null, { id, n, ms }) : failed(lastError || status)
  } catch (error) {
    text = failed(error)
  }
  showAside(store, { title: '/mcp test', kind: 'mcp', text })
}

interface Server {
  id: string
  name?: string
  state?: string
  toolCount?: number
  error?: string
}

/**
 * Keeps the records with a string id, as servers are printed and tested by it. An answer of
 * another shape counts as an empty list.
 */
function serversIn(answer: unknown): Server[] {
  const servers = isRecord(answer) && Array.isArray(answer.servers) ? answer.servers : []
  return servers.filter((server): server is Server => isRecord(server) && typeof server.id === 'string')
}
