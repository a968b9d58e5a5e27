/*
 * Answers questions about which tools exist and which languages have a real language server. Words
 * from the arguments are trimmed and lowercased first, then matched against the tool definitions
 * or the two language lists. Tool help either searches by keyword or prints a roster grouped by
 * family, and language help goes from wired languages to known gaps to a general answer. Nothing
 * here changes any state.
 */
import { CORE_DEFS } from '../../../shared/tools/catalogue/index.ts'
import { TOOL_FAMILY_LABELS, type ToolFamily, toolFamily } from '../../../shared/tools/family.ts'
import type { ToolDef } from '../../../shared/tools/types.ts'
import { LSP_GAP_LANGS, LSP_REAL_LANGS } from '../code/languages.ts'
import { mcpToolDefs } from '../mcp/toolDefs.ts'
import { asString } from '../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolExecutor, type ToolOutcome } from '../toolkit/context.ts'

/** With so many tools a model guesses names. These two let it look them up. */
export const discoveryTools: Record<string, ToolExecutor> = {
  // The list is put together on each call, because the MCP tools depend on the servers in the
  // current context.
  tool_help: async (args, ctx) => toolHelp(args, [...CORE_DEFS, ...mcpToolDefs(ctx.mcpServers)]),
  // The leading dot is dropped so that ".rs" finds the extension "rs".
  lsp_languages: async (args) => ok(lspLanguages(word(args.language).replace(/^\./, ''))),
}

const word = (value: unknown) => asString(value).trim().toLowerCase()

function toolHelp(args: ToolArgs, defs: readonly ToolDef[]): ToolOutcome {
  const query = word(args.query)
  // A keyword takes precedence, and a category given along with it is ignored.
  return query ? ok(matches(query, defs)) : roster(word(args.category), defs)
}

const MAX_MATCHES = 40

function matches(query: string, defs: readonly ToolDef[]): string {
  // The line break between name and description keeps a keyword from matching across the seam: a
  // name ending in "read" before a description starting with "File" is no hit for "readfile".
  const hits = defs.filter(({ name, description }) => `${name}\n${description}`.toLowerCase().includes(query))
  if (hits.length === 0) return `No tools match "${query}". Try tool_help with no args for the full roster.`
  // Each description is cut at its first dot and then at 160 characters, so "Reads v1.2 files"
  // would appear as "Reads v1".
  const lines = hits
    .slice(0, MAX_MATCHES)
    .map((def) => `- ${def.name} [${toolFamily(def)}]: ${def.description.split('.')[0]?.slice(0, 160)}`)
  // With 45 hits the heading says 45, 40 are listed and this line reports 5 more.
  if (hits.length > MAX_MATCHES) lines.push(`… ${hits.length - MAX_MATCHES} more — narrow the query.`)
  return [`TOOLS MATCHING "${query}" (${hits.length}):`, ...lines].join('\n')
}

/**
 * The order of the labels sets the order of the sections and of the choices named in a refusal.
 */
const FAMILIES = Object.keys(TOOL_FAMILY_LABELS) as ToolFamily[]

function roster(category: string, defs: readonly ToolDef[]): ToolOutcome {
  // An empty category lets every family through, while a given one has to equal a family name in
  // full.
  const sections = FAMILIES.filter((family) => category === '' || family === category).flatMap((family) => {
    const names = defs.filter((def) => toolFamily(def) === family).map(({ name }) => name)
    return names.length === 0
      ? []
      : ['', `${TOOL_FAMILY_LABELS[family]} (${names.length}):`, `  ${names.join(', ')}`]
  })
  // Families without tools add no section, so an unknown word and a known but empty family both
  // arrive here.
  if (sections.length === 0)
    return fail(`Unknown category "${category}". Use one of: ${FAMILIES.join(', ')}.`)
  // The number covers all the tools, even when only one family is listed below it.
  const title = `TOOL ROSTER — ${defs.length} registered tools${category ? ` · family: ${category}` : ''}`
  // The cheat sheet joins only the full roster. As it stands last, it is the first thing lost if
  // the text exceeds 16,000 characters.
  return ok([title, ...sections, ...(category ? [] : CHEAT_SHEET)].join('\n').slice(0, 16_000))
}

/**
 * The empty first entry sets the sheet apart from the last family.
 */
const CHEAT_SHEET = [
  '',
  'WHICH TOOL WHEN (audit cheat sheet):',
  '  • internet file → web_download {url, dest} (verified path + sha256; http_download is an alias); download_file for a custom cap.',
  '  • device folders → fs_browse with NO args (drives + home folders), fs_browse {path}, list_dir, read_file (any path on disk).',
  '  • real code intel → lsp_languages (support matrix), then lsp_definition / lsp_hover / lsp_diagnostics / lsp_references.',
  '  • PDF / docs → make_document {format:"pdf"} or pdf_make; Arabic comes out right with and without the desktop (other scripts, such as Chinese, need the desktop).',
  '  • unsure → tool_help {query:"keyword"} searches names + descriptions.',
]

function lspLanguages(query: string): string {
  if (query === '') return LANGUAGE_MATRIX
  // Part of a language name is enough, but an extension has to match as a whole. The first fitting
  // entry wins, so the order of the list matters for short words.
  const real = LSP_REAL_LANGS.find(
    ({ language, extensions, server }) =>
      language.toLowerCase().includes(query) || extensions.includes(query) || server.includes(query),
  )
  if (real)
    return `${real.language} (${real.extensions.join(', ')}) IS wired to a real language server: ${real.server}. Install: ${real.install}. Use lsp_definition / lsp_hover / lsp_diagnostics / lsp_references / lsp_rename / lsp_completion.`
  // Unwired languages are found by name only, and only after the wired ones have been tried.
  // Anything else falls through to the general answer.
  const gap = LSP_GAP_LANGS.find(({ language }) => language.toLowerCase().includes(query))
  if (gap)
    return `${gap.language} is NOT backed by a real LSP server in this build (would need: ${gap.wouldNeed}). Honest fallback: find_refs / symbol_outline / repo_map are heuristic but multi-language. No support is claimed.`
  const wired = LSP_REAL_LANGS.map(({ language }) => language).join(', ')
  return `"${query}" is not in the LSP matrix. Wired: ${wired}. Everything else uses the heuristic find_refs / symbol_outline / repo_map tools.`
}

/**
 * Built once when the module loads, from the same two lists that the lookup uses, so the table and
 * the single answers agree. The function above reads it only when called, which is why it can be
 * declared later.
 */
const LANGUAGE_MATRIX = [
  'LSP LANGUAGE SUPPORT (honest — mirrors the configured language servers):',
  '',
  'REAL LANGUAGE SERVERS WIRED:',
  ...LSP_REAL_LANGS.map(
    ({ language, extensions, server, install }) =>
      `  ✓ ${language} [${extensions.join(', ')}] → ${server} · install: ${install}`,
  ),
  '',
  'NOT WIRED (no real LSP server — use heuristic find_refs / symbol_outline / repo_map):',
  ...LSP_GAP_LANGS.map(({ language, wouldNeed }) => `  ✗ ${language} (would need: ${wouldNeed})`),
  '',
  'Tools that use the wired servers: lsp_definition, lsp_hover, lsp_diagnostics, lsp_references, lsp_rename, lsp_completion.',
  'A missing server is refused honestly with the exact install command — never faked. Pass language:"python" (etc.) to check one.',
].join('\n')
