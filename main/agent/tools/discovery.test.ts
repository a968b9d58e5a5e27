/*
 * Checks the answers of the two lookup tools by calling them through the dispatcher with JSON
 * arguments, as text in and text out. Expectations lean on the real tool catalogue, so a renamed
 * family or a reworded description can break them.
 */
import { expect, test } from 'vitest'
import { CORE_DEFS } from '../../../shared/tools/catalogue/index.ts'
import { toolContext } from '../../../test/support/toolContext.ts'
import { executeTool } from './dispatch.ts'

/**
 * The count is taken from the catalogue, so adding a tool does not break the title checks.
 */
const TITLE = `TOOL ROSTER — ${CORE_DEFS.length} registered tools`

const ask = (name: string, args: object) => executeTool(name, JSON.stringify(args), toolContext('/ws').ctx)

test('tool_help shows the whole roster and ends with the cheat sheet', async () => {
  const { output } = await ask('tool_help', {})
  const lines = output.split('\n')
  expect(lines.slice(0, 2)).toEqual([TITLE, ''])
  expect(lines[2]).toMatch(/^INTERNET \/ DOWNLOAD \(\d+\):$/)
  // The cheat sheet is this heading and five lines, which puts it sixth from the end. The check
  // would also fail if the length limit cut the text short.
  expect(lines.at(-6)).toBe('WHICH TOOL WHEN (audit cheat sheet):')
  expect(output).not.toContain('MCP TOOLS')
})

test('tool_help lists one family', async () => {
  const { output } = await ask('tool_help', { category: 'LSP' })
  // The gap in the pattern skips the blank line between title and family.
  const [title, , ...family] = output.split('\n')
  expect(title).toBe(`${TITLE} · family: lsp`)
  expect(family.join('\n')).toMatch(/^LSP & CODE INTELLIGENCE \(\d+\):\n {2}code_search, /)
  expect(output).not.toContain('WHICH TOOL WHEN')
})

// The name "mcp" is a known family and even appears in the list of choices, but a family without
// tools is refused like an unknown one.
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
  // One common letter matches more tools than are listed, which brings out the closing line with
  // the remainder.
  expect((await ask('tool_help', { query: 'e' })).output).toMatch(/\n… \d+ more — narrow the query\.$/)
  // Finding nothing is still a successful answer.
  expect(await ask('tool_help', { query: 'qqq' })).toMatchObject({ ok: true })
})

// The rows cover an extension with its dot, a server name, a language without a server in
// capitals, an unknown word, and no word at all.
test.each([
  ['.rs', 'Rust (rs) IS wired'],
  ['pyright', 'Python (py, pyi) IS wired'],
  ['PHP', 'PHP is NOT backed by a real LSP server in this build (would need: phpactor / intelephense).'],
  ['vue', '"vue" is not in the LSP matrix. Wired: TypeScript / JavaScript, Python, Go, Rust.'],
  ['', 'LSP LANGUAGE SUPPORT'],
])('lsp_languages knows "%s"', async (language, answer) => {
  expect((await ask('lsp_languages', { language })).output.startsWith(answer)).toBe(true)
})
