import { expect, test } from 'vitest'
import { toolContext } from '../../../test/support/toolContext.ts'
import { executeTool } from './dispatch.ts'

const ask = (name: string, args: object) => executeTool(name, JSON.stringify(args), toolContext('/ws').ctx)

test('tool_help shows the whole roster and ends with the cheat sheet', async () => {
  const { output } = await ask('tool_help', {})
  const lines = output.split('\n')
  expect(lines.slice(0, 3)).toEqual(['TOOL ROSTER — 145 registered tools', '', 'INTERNET / DOWNLOAD (8):'])
  expect(lines.at(-6)).toBe('WHICH TOOL WHEN (audit cheat sheet):')
  expect(output).not.toContain('MCP TOOLS')
})

test('tool_help lists one family', async () => {
  const { output } = await ask('tool_help', { category: 'LSP' })
  expect(output).toMatch(
    /^TOOL ROSTER — 145 registered tools · family: lsp\n\nLSP & CODE INTELLIGENCE \(13\):\n {2}code_search, /,
  )
  expect(output).not.toContain('WHICH TOOL WHEN')
})

test('tool_help refuses a family without tools', async () => {
  expect(await ask('tool_help', { category: 'mcp' })).toEqual({
    ok: false,
    output: 'Unknown category "mcp". Use one of: web, lsp, fs, exec, documents, device, meta, mcp.',
  })
})

test('tool_help searches names and descriptions', async () => {
  const { output } = await ask('tool_help', { query: 'Hover' })
  expect(output).toMatch(/^TOOLS MATCHING "hover" \(\d\):\n- /)
  expect(output).toContain('- lsp_hover [lsp]: REAL hover documentation')
  expect((await ask('tool_help', { query: 'e' })).output).toMatch(/\n… 105 more — narrow the query\.$/)
  expect(await ask('tool_help', { query: 'qqq' })).toMatchObject({ ok: true })
})

test.each([
  ['.rs', 'Rust (rs) IS wired'],
  ['pyright', 'Python (py, pyi) IS wired'],
  ['PHP', 'PHP is NOT backed by a real LSP server in this build (would need: phpactor / intelephense).'],
  ['vue', '"vue" is not in the LSP matrix. Wired: TypeScript / JavaScript, Python, Go, Rust.'],
  ['', 'LSP LANGUAGE SUPPORT'],
])('lsp_languages knows "%s"', async (language, answer) => {
  expect((await ask('lsp_languages', { language })).output.startsWith(answer)).toBe(true)
})
