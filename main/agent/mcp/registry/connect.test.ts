/*
 * Plays a whole sign-in against one local web server, which is both the MCP server and its OAuth
 * authority. Listing the servers must end in a 401 without opening anything; connecting must open
 * one address and end with a token that the server accepts.
 */
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { webServer } from '../../../../test/support/webServer.ts'
import { createHeadlessPlatform } from '../../../platform/headless.ts'
import { platform, setPlatform } from '../../../platform/index.ts'
import { closeAllMcpClients } from '../pool.ts'
import { saveServer } from './save.ts'
import { connect, listServers } from './servers.ts'

test('the browser opens when the user connects, and never by itself', async () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  const { url } = await webServer(({ url: path, headers, body }, response) => {
    const answer = (value: object) => response.end(JSON.stringify(value))
    if (path.startsWith('/.well-known'))
      return answer({
        authorization_endpoint: `${url}/authorize`,
        token_endpoint: `${url}/token`,
        registration_endpoint: `${url}/register`,
      })
    if (path === '/register') return answer({ client_id: 'c' })
    if (path === '/token') return answer({ access_token: 'granted' })
    // Any path not handled above counts as an MCP request and needs the granted token.
    if (headers.authorization !== 'Bearer granted') return response.writeHead(401).end()
    return answer({ id: JSON.parse(body).id, result: { tools: [{ name: 't' }] } })
  })
  const opened: string[] = []
  setPlatform({
    ...createHeadlessPlatform(),
    paths: platform().paths,
    async openExternal(address) {
      opened.push(address)
      const { redirect_uri, state = '' } = Object.fromEntries(new URL(address).searchParams)
      // Stands in for the user's consent. It is not awaited, so the opener returns without waiting
      // for the redirect to be answered; the state goes back unchanged.
      void fetch(`${redirect_uri}?${new URLSearchParams({ code: 'c', state })}`)
      return { ok: true }
    },
  })
  saveServer({ id: 'remote', name: 'R', transport: 'http', url })
  expect((await listServers()).servers).toMatchObject([
    { state: 'error', error: expect.stringContaining('HTTP 401') },
  ])
  // Has to come before connect, which adds to the same list.
  expect(opened).toEqual([])
  expect(await connect('remote')).toMatchObject({ state: 'connected', toolCount: 1 })
  expect(opened).toHaveLength(1)
  await closeAllMcpClients()
})
