/*
 * Checks the whole way of a server through the form: the argument line is split and joined, a
 * stored server or a catalogue entry fills a form, serverFault judges it, and configFromForm turns
 * it back into what is saved. The catalogue tests run over the real entries, so a change of that
 * list can break them.
 */
import { expect, test } from 'vitest'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { joinArgs, splitArgs } from './args.ts'
import { configFromCatalogEntry, isAdded, MCP_CATALOG, needsManualSetup } from './catalogue.ts'
import {
  configFromForm,
  emptyServerForm,
  formFromCatalogEntry,
  formFromConfig,
  type McpServerForm,
  serverFault,
} from './form.ts'
import { catalogLogoFor } from './logos.ts'

// Quotes hold blanks together when they open an argument. Inside a word, as in --title="a b", or
// without a closing partner, they are ordinary characters.
test.each([
  ['run --with "two words" x', ['run', '--with', 'two words', 'x']],
  ['--title="a b"', ['--title="a', 'b"']],
  ['"open end', ['"open', 'end']],
  ['"a"b', ['a', 'b']],
  ['  ', []],
])('the arguments of %j', (line, args) => {
  expect(splitArgs(line)).toEqual(args)
})

// The empty argument is the hard one: joined with plain blanks it would vanish.
test('a line reads back as the arguments it was made of', () => {
  const args = ['-y', 'two words', '', '{"a":1}']
  expect(splitArgs(joinArgs(args))).toEqual(args)
})

const stored: MCPServerConfig = {
  id: 's',
  name: 'Mine',
  command: 'npx',
  args: ['two words', 'both " and blank'],
  env: { KEY: 'sk-12…wxyz', ' ': 'x' },
  timeoutMs: 2000,
}

// The args line still equals joinArgs of the stored args, so argsOf copies those and does not
// split the line. The blank variable name is trimmed to nothing and dropped; transport and enabled
// are filled in.
test('a server that nobody has changed is saved as it was, its masks untouched', () => {
  expect(configFromForm(formFromConfig(stored))).toEqual({
    ...stored,
    env: { KEY: 'sk-12…wxyz' },
    transport: 'stdio',
    enabled: true,
  })
})

/**
 * Valid for every transport, so a case fails only by what it changes.
 */
const form = (some: Partial<McpServerForm>): McpServerForm => ({
  ...emptyServerForm(),
  name: 'x',
  command: 'x',
  url: 'HTTPS://x.test',
  ...some,
})

// The first fault wins: with a blank name and a timeout of 999, the timeout is reported, as it is
// checked earlier. "1e3" would be 1000 as a number, but only digits are accepted.
test.each([
  [{ name: ' ', timeout: '999' }, 'mcp.err.timeout'],
  [{ name: ' ', timeout: ' 2000 ' }, 'mcp.err.name'],
  [{ timeout: '1e3' }, 'mcp.err.timeout'],
  [{ command: ' ' }, 'mcp.err.command'],
  [{ transport: 'http', command: '' }, null],
  [{ transport: 'sse', url: 'ftp://x.test' }, 'mcp.err.url'],
  [{ transport: 'http', headers: '[1]' }, 'mcp.err.headers'],
  [{ headers: 'no JSON, for a server that has no headers' }, null],
] as const)('a form with %j', (some, fault) => {
  expect(serverFault(form(some))).toBe(fault)
})

test('a mask under another name would save nothing, so it is refused', () => {
  const edited = formFromConfig(stored)
  expect(serverFault(edited)).toBeNull()
  const renamed = { ...edited, envRows: [{ key: 'OTHER', value: 'sk-12…wxyz' }] }
  expect(serverFault(renamed)).toMatchObject({ en: expect.stringContaining('OTHER') })
})

test('headers are texts', () => {
  const { headers } = configFromForm(form({ transport: 'http', headers: '{"a":3,"b":"c"}' }))
  expect(headers).toEqual({ a: '3', b: 'c' })
})

test('these servers of the catalogue are added without a form, all others open one', () => {
  expect(MCP_CATALOG.filter((entry) => !needsManualSetup(entry)).map(({ id }) => id)).toEqual(
    'blender firebase vercel supabase playwright context7 sequential-thinking puppeteer linear notion sentry'.split(
      ' ',
    ),
  )
})

// Pushing to the new server's args must leave the shared entry alone, so the args have to be a
// copy.
test('a server keeps its tie to the catalogue, and changes nothing there', () => {
  for (const entry of MCP_CATALOG) {
    const server = configFromCatalogEntry(entry, 'new')
    server.args?.push('more')
    expect(isAdded(entry, [{ ...server, name: 'renamed' }])).toBe(true)
    expect(entry.args ?? []).not.toContain('more')
    expect(configFromForm(formFromCatalogEntry(entry)).catalogId).toBe(entry.id)
  }
})

test('a logo is found by the entry, else by the name', () => {
  const gitHub = catalogLogoFor({ name: 'x', catalogId: 'github' })
  // Without this, the next comparison could pass with two missing logos.
  expect(gitHub).toBeTruthy()
  expect(catalogLogoFor({ name: ' github ', catalogId: 'gone' })).toBe(gitHub)
  expect(catalogLogoFor({ name: 'Hugging Face (Local CLI)' })).toBe(catalogLogoFor({ name: 'hugging face' }))
  expect(catalogLogoFor({ name: 'x' })).toBeUndefined()
})
