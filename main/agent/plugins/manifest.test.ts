/*
 * Checks validateManifest from two sides: the record it returns for a good manifest, and the
 * message it throws for a bad one. The refused rows mostly start from one valid manifest and spoil
 * a part of it. Rows with two faults fix which of them is told first. The last test holds the
 * built-in plugins to the same rules.
 */
import { expect, test } from 'vitest'
import { validateManifest } from './manifest.ts'
import { STARTER_PLUGINS } from './starters.ts'

const PLUGIN = { id: 'my-plugin', name: 'Mine', version: '1.0' }
const withServer = (server: object) => ({ ...PLUGIN, mcpServers: [{ name: 'one', ...server }] })
const withPrompts = (...prompts: object[]) => ({ ...PLUGIN, prompts })

test('what is stored', () => {
  // Covers the repairs in one go: names are trimmed, a missing server id is taken from the name,
  // and `enabled: false` on a server becomes true. The unknown `homepage` survives at the top,
  // while the unknown `icon` of a prompt does not.
  const manifest = {
    ...PLUGIN,
    name: ' Mine ',
    homepage: 'kept',
    mcpServers: [
      { name: ' local ', command: 'node', args: ['a.js'], cwd: '/srv', enabled: false },
      { name: 'far', transport: 'http', url: 'https://example.com/mcp' },
    ],
    prompts: [{ name: ' Ship ', prompt: 'Do it.\n', description: 'Two\r\nlines', icon: 'dropped' }],
  }
  expect(validateManifest(manifest)).toEqual({
    ...PLUGIN,
    homepage: 'kept',
    enabled: true,
    mcpServers: [
      {
        id: 'local',
        name: 'local',
        transport: 'stdio',
        command: 'node',
        args: ['a.js'],
        cwd: '/srv',
        enabled: true,
      },
      {
        id: 'far',
        name: 'far',
        transport: 'http',
        command: 'http',
        url: 'https://example.com/mcp',
        enabled: true,
      },
    ],
    prompts: [{ name: 'ship', prompt: 'Do it.\n', description: 'Two lines' }],
  })
})

// Some rows sit on a limit. The name has 120 letters and a space, and its length is taken before
// trimming, so 121 is too long. The Arabic letter takes two bytes, so 40,000 of them are 80,000
// bytes, over the 65,536 allowed. The row with an empty version and a prompt without a body must
// tell of the prompt, as the version is checked last.
test.each([
  [[], 'not a JSON object'],
  [{ ...PLUGIN, id: '../up' }, 'id must match'],
  [{ ...PLUGIN, name: `${'n'.repeat(120)} ` }, 'name must be a non-empty string (max 120 chars)'],
  [{ ...PLUGIN, author: null }, 'author must be a string (max 500 chars)'],
  [{ ...PLUGIN, enabled: 'no' }, 'enabled must be a boolean'],
  [{ ...PLUGIN, mcpServers: {}, prompts: 1 }, 'mcpServers must be an array'],
  [withServer({}), 'each mcpServer needs a name and command|url'],
  [withServer({ transport: 'sse', command: 'x' }), 'each mcpServer needs a name and command|url'],
  [
    withServer({ transport: 'sse', url: 'https://a:b@example.com' }),
    'mcpServers[0] url must be a plain http(s) URL',
  ],
  [
    withServer({ transport: 'http', url: 'ftp://example.com' }),
    'mcpServers[0] url must be a plain http(s) URL',
  ],
  [withServer({ command: 'a\0b' }), 'mcpServers[0] command is invalid'],
  [withServer({ command: 'a', args: [1] }), 'mcpServers[0] args must be ≤64 short strings'],
  [withServer({ command: 'a', env: null }), 'mcpServers[0] env must be a small object'],
  [withServer({ command: 'a', env: { PORT: 1 } }), 'mcpServers[0] env.PORT must be a string'],
  [withPrompts({ name: 'a.b', prompt: 'x' }), 'prompt name must match'],
  [withPrompts({ name: 'Help', prompt: 'x' }), 'prompt name "/help" is reserved by a builtin command'],
  [withPrompts({ name: 'a', prompt: 'x' }, { name: 'A', prompt: 'y' }), 'duplicate prompt name "/a"'],
  [withPrompts({ name: 'a', prompt: 'ش'.repeat(40_000) }), 'prompt "/a" needs a non-empty body (max 64KB)'],
  [{ ...withPrompts({ name: 'a' }), version: '' }, 'prompt "/a" needs a non-empty body (max 64KB)'],
  [{ ...PLUGIN, version: ' ' }, 'version must be a non-empty string (max 40 chars)'],
])('refused (%#): %j', (manifest, fault) => {
  // Given a string, toThrow looks for it anywhere in the message, so a row may hold just the
  // beginning.
  expect(() => validateManifest(manifest)).toThrow(`PLUGIN_INVALID: ${fault}`)
})

test.each(STARTER_PLUGINS)('the starter $id passes its own checks', (starter) => {
  // Equality means more than passing: a starter must already be written in the form that
  // validation would give it.
  expect(validateManifest(starter)).toEqual(starter)
})
