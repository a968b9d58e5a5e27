import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { enabledPluginMcpServers, listPlugins, pluginFile, pluginsRoot } from './store.ts'

function put(folder: string, content: string) {
  const file = join(pluginsRoot(), folder, 'plugin.json')
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
}

test('only folders whose manifest names them are plugins, whatever else is in it', () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  expect(listPlugins()).toEqual([])

  put('two', '\uFEFF{"id":"two","enabled":"yes","prompts":{}}')
  put(
    'one',
    '{"id":"one","name":"One","enabled":true,"mcpServers":[{"name":"x","command":"node"},null,{"name":"y"}]}',
  )
  put('other-name', '{"id":"one"}')
  put('Upper', '{"id":"Upper"}')
  put('broken', '{"id":')
  writeFileSync(join(pluginsRoot(), '.command-owners.json'), '{}')
  symlinkSync(join(pluginsRoot(), 'one'), join(pluginsRoot(), 'linked'))

  expect(listPlugins()).toMatchObject([
    { id: 'one', name: 'One', version: '0.0.0', enabled: true, mcpCount: 3 },
    { id: 'two', name: 'two', enabled: false, promptCount: 0, source: 'file', installedAt: 0 },
  ])
  expect(enabledPluginMcpServers()).toEqual([
    { id: 'plugin__one__x', name: 'plugin__one__x', command: 'node', enabled: true },
  ])
})

test('an id never leads out of the folder', () => {
  expect(() => pluginFile('../settings')).toThrow('PLUGIN_INVALID_ID')
})
