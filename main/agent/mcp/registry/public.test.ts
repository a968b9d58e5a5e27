/*
 * Covers the way of a directory entry from its raw form to a saved server: how it maps to an
 * install, how searches are cached, and how adding refuses duplicates and inside addresses. The
 * page cache belongs to the module and outlives a single call, so the order of the searches in the
 * second test matters.
 */
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { webServer } from '../../../../test/support/webServer.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { addFromRegistry } from './add.ts'
import { mapRegistryEntry, searchRegistry } from './public.ts'

/**
 * Leaving out the registry type is a case of its own: such a package counts as npm.
 */
const packaged = (identifier: string, registryType?: string) => ({
  server: {
    name: 'io.test/x',
    packages: [{ identifier, registryType, environmentVariables: [{ name: 'KEY' }] }],
  },
})

test.each([
  [packaged('@a/b', 'npm'), 'npx -y @a/b'],
  [packaged('b'), 'npx -y b'],
  [packaged('b-c', 'PyPI'), 'uvx b-c'],
  [packaged('ghcr.io/a/b:1.2', 'oci'), 'docker run --rm -i -e KEY ghcr.io/a/b:1.2'],
  [packaged('--call=x'), undefined],
  [packaged('../b'), undefined],
  [packaged('https://a.test/b.tgz'), undefined],
  [packaged('b.tgz'), undefined],
  [packaged('--privileged', 'oci'), undefined],
  [packaged('b', 'nuget'), undefined],
  [{ name: 'x', remotes: [{ url: 'https://a.test/sse', type: 'sse' }] }, 'sse https://a.test/sse'],
  [{ name: 'x', url: 'https://a.test/mcp' }, 'http https://a.test/mcp'],
  [{ name: 'x', url: 'http://192.168.0.1/mcp' }, undefined],
  [{ name: 'x' }, undefined],
])('%j is installed by %s', (entry, install) => {
  // Each install is flattened to one line for the table. A refused entry leaves an empty text,
  // which becomes undefined.
  const { transport, url, command = '', args = [] } = mapRegistryEntry(entry) ?? {}
  expect(url ? `${transport} ${url}` : [command, ...args].join(' ') || undefined).toBe(install)
})

test('a search is remembered, and stands in when the registry fails', async () => {
  // Changed later, so that the same web server begins to fail.
  let status = 200
  const { url, seen } = await webServer((_request, response) =>
    response
      .writeHead(status)
      .end(JSON.stringify({ servers: [packaged('b')], metadata: { nextCursor: 'n' } })),
  )
  expect(await searchRegistry(' Git ', '', url)).toMatchObject({
    ok: true,
    nextCursor: 'n',
    results: [{ name: 'x' }],
  })
  // The cache key is trimmed and in lower case, so `git` finds the page of ` Git `. The request
  // itself kept the capital, as the next line shows.
  expect(await searchRegistry('git', '', url)).toMatchObject({ ok: true, cached: true })
  expect(seen.map(({ url }) => url)).toEqual(['/?limit=20&search=Git'])
  status = 503
  // Nothing was remembered for this query, so the failure comes back without results.
  expect(await searchRegistry('other', '', url)).toMatchObject({ ok: false, offline: true, results: [] })
  // The base address is not part of the cache key, so the fresh page answers and the dead address
  // is never asked.
  expect(await searchRegistry('git', '', 'http://127.0.0.1:1')).toMatchObject({ cached: true })
  expect(await searchRegistry('new', '', 'http://127.0.0.1:1')).toMatchObject({
    ok: false,
    offline: true,
    error: expect.stringContaining('unreachable'),
  })
})

test('a server is added once, and none that leads inside', async () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  const found = mapRegistryEntry(packaged('b'))
  expect(await addFromRegistry(found ?? {}, ' Mine ')).toMatchObject({ ok: true, config: { name: 'Mine' } })
  const [server] = getSettings().mcpServers.slice(-1)
  // The name is not compared: the same package without the override is still known, and the error
  // gives the name it was saved under.
  expect(await addFromRegistry(found ?? {})).toEqual({
    ok: false,
    id: server?.id,
    error: 'Already configured as "Mine" — nothing new was added.',
  })
  // Replaces the real lookup. The hostname itself looks harmless, so it is the address found for
  // it that causes the refusal.
  const inside = async () => [{ address: '10.0.0.1', family: 4 }]
  const remote = { name: 'r', transport: 'http', url: 'https://site.test/mcp' } as const
  expect(await addFromRegistry(remote, '', inside)).toMatchObject({
    error: expect.stringContaining('no valid http'),
  })
})
