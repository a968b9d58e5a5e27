/*
 * Runs the listing of tools against a scripted server that reads its answers from a file, so that
 * a case changes what is offered by writing the file again. The cases cover paging, names that
 * clash for the model, and a recent list that is used again or stands in for a failure. Lists and
 * claims to names outlive a case, as they are module state, so every case takes server ids of its
 * own.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { scriptedServer } from '../../../../test/support/mcpServer.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { closeAllMcpClients, disposePersistentClient } from '../pool.ts'
import { cachedToolsForEngine, knownTools, mcpListTools } from './discovery.ts'

afterEach(async () => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  await closeAllMcpClients()
})

/** Lists the tools that stand in a file; none is left when the file is gone. */
function changing(id: string, name = id) {
  const file = join(tempFolder(), 'tools.json')
  const server = scriptedServer(
    ({ id, method, params }, { answer, say }) => {
      if (method !== 'tools/list') return
      try {
        const pages = JSON.parse(process.getBuiltinModule('fs').readFileSync(process.env.TOOLS ?? '', 'utf8'))
        // With two pages or more there is a next cursor on every answer and the pages come round
        // again, so only the limit of ten requests ends the listing: two pages are read five times
        // each.
        const page = Number(params.cursor ?? 0)
        answer({
          tools: pages[page % pages.length],
          ...(pages.length > 1 && { nextCursor: String(page + 1) }),
        })
      } catch {
        say({ id, error: { message: 'no list' } })
      }
    },
    { id, name, env: { TOOLS: file } },
  )
  const offer = (...pages: unknown[][]) => writeFileSync(file, JSON.stringify(pages))
  return { server, offer }
}
const tools = (...names: string[]) => names.map((name) => ({ name }))

test('ten pages are read, and the first of two tools with one name stays', async () => {
  const { server, offer } = changing('pages')
  // What is no record, or has no name, is dropped. The order is by code units, so "Z" comes before
  // "a".
  offer([{ name: 'b', description: 'first' }, 'none', {}], [{ name: 'b' }, { name: 'a' }, { name: 'Z' }])
  expect(await mcpListTools(server)).toEqual({
    ok: true,
    tools: [{ name: 'Z' }, { name: 'a' }, { name: 'b', description: 'first' }],
  })
})

test('tools that the model could not tell apart are left out, and denied ones hide nobody', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { server, offer } = changing('git-1', 'Git')
  // "Search" is kept though it is offered second: the list is sorted before clashes are looked
  // for.
  offer(tools('search', 'Search'))
  expect(await mcpListTools(server)).toMatchObject({ tools: [{ name: 'Search' }] })
  expect(warn.mock.calls).toEqual([[expect.stringContaining('keeping "Search" and skipping "search"')]])
  warn.mockClear()
  // The bracket is escaped and taken literally; as a bare expression it would throw. "SEARCH"
  // denies both spellings, as case does not count.
  const denying = { ...server, toolDeny: ['[', 'SEARCH'] }
  expect(cachedToolsForEngine(denying)).toEqual([])

  const other = changing('git-2', 'git')
  other.offer(tools('search'))
  // A clash between servers is only warned of, and the tool stays. "git-1" keeps its claim from
  // the first listing.
  expect(await mcpListTools(other.server)).toMatchObject({ tools: [{ name: 'search' }] })
  expect(warn.mock.calls).toEqual([[expect.stringContaining('already claimed by server "git-1"')]])
})

test('a list that has just come is used again, and stands in for a failure', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { server, offer } = changing('cached')
  offer(tools('a'))
  await mcpListTools(server)
  offer(tools('a', 'b'))
  // The old one at once, and the new one is asked for behind it.
  expect(await mcpListTools(server)).toMatchObject({ tools: [{ name: 'a' }] })
  // Nobody awaits the second listing, so the test polls the stored list.
  await vi.waitFor(() => expect(knownTools('cached')).toHaveLength(2))

  writeFileSync(server.env?.TOOLS ?? '', 'gone')
  // With a pooled client the stored list would be given at once, and the failure never met.
  await disposePersistentClient('cached')
  expect(cachedToolsForEngine(server)).toBeNull()
  expect(await mcpListTools(server)).toMatchObject({ ok: true, tools: [{}, {}] })
  await disposePersistentClient('cached')
  // Another timeout makes another config signature, so the stored list no longer counts and the
  // error comes through.
  expect(await mcpListTools({ ...server, timeoutMs: 5000 })).toEqual({
    ok: false,
    error: 'MCP "cached" (stdio): no list',
  })
})
