/*
 * Checks that plugin addresses without https, or leading to this machine or a private network, are
 * refused with a reason and leave no plugin behind.
 */
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { plugins } from './plugins.ts'

// Vitest moves this above the imports, so the plugin code already sees the false lookup.
vi.mock('node:dns/promises', async (original) => ({
  ...(await original<object>()),
  lookup: async () => [{ address: '127.0.0.1', family: 4 }],
}))

// The name in the first row resolves to loopback too, yet the scheme is the reason given: it is
// judged first.
test.each([
  ['http://plugins.example.org/p.json', 'only https:// plugin URLs are allowed'],
  ['https://10.0.0.5/p.json', 'loopback/private network URLs are not allowed'],
  // A name of the web that leads to this machine.
  ['https://plugins.example.org/p.json', 'loopback/private network URLs are not allowed'],
])('no plugin comes from %s', async (address, reason) => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  await expect(plugins.pluginsInstallUrl?.(address)).rejects.toThrow(`PLUGIN_URL_BLOCKED: ${reason}`)
  expect(await plugins.pluginsList?.()).toEqual([])
})
