/*
 * Holds the rows for tools that search and understand code, as plain data that a model reads to
 * choose between them. They form two groups. The first works on the workspace by search, index and
 * outline; the second, with names in lsp_, asks a language server and is exact where one is wired.
 * The descriptions steer from one group to the other when a language has no server. The tools that
 * look up a symbol in a file share one set of position arguments, so they are asked in the same
 * way.
 */
import { bool, int, obj, str } from '../schema.ts'
import type { ToolRow } from '../types.ts'

/**
 * Shared by the position arguments and by lsp_diagnostics, which needs a file but no place in it.
 * A change of this text reaches both.
 */
const sourceFile = str('Source file, absolute or workspace-relative')
const position = {
  path: sourceFile,
  line: int('1-based line of the symbol'),
  character: int('1-based column of the symbol'),
}
/**
 * The required list that goes with position. These are plain strings, which the compiler does not
 * compare with the keys above, so rename a key in both places; a required name without a declared
 * property is what the catalogue test reports. lsp_rename spreads the list into a new array to add
 * new_name, which leaves this one as it is for the other rows. Extras such as include_declaration
 * and limit stay out of it and are therefore optional.
 */
const POSITION = ['path', 'line', 'character']

/**
 * The wired languages are written out in three rows: lsp_definition, lsp_hover and lsp_languages.
 * A further language has to be added in each, or the model gets contradictory advice. Tool names
 * in a "Do NOT" sentence, such as search_files and glob_files in code_search, are looked up by the
 * catalogue test for the rows in CORE_DEFS. Names elsewhere in a text, such as multi_file_edit in
 * lsp_rename, are not, so follow them by hand when a tool is renamed. That mention matters:
 * lsp_rename returns proposed edits, and another tool has to write them.
 */
export const CODE_TOOLS = {
  code_search: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use to find WHERE something is implemented: a code search ranked by relevance that skips node_modules and dist and returns the top file:line hits. Prefer it over search_files when you hunt by concept. Do NOT use it for exact regular expressions (search_files) or for file names (glob_files). Example: {query:"approval checkpoint create"}.',
    parameters: obj(
      {
        query: str('Search terms separated by blanks, such as "approval checkpoint create"'),
        path: str('Folder to search (default: the workspace root)'),
      },
      ['query'],
    ),
  },
  semantic_search: {
    kind: 'fs',
    profile: 'core',
    description:
      'Search by MEANING over a local embedding index of the workspace, ranked by cosine similarity. The default embedder is deterministic and offline. The index is kept in .varova/semantic-index.json, built on first use and updated incrementally after that. Use it when keyword search (code_search, search_grep) misses code that is related in meaning.',
    parameters: obj(
      {
        query: str('A question in natural language, or a fragment of code'),
        limit: int('Most chunks returned (default 8, cap 20)'),
      },
      ['query'],
    ),
  },
  find_refs: {
    kind: 'fs',
    profile: 'core',
    description:
      'Find where a symbol is used, over an index of the workspace that knows definitions, methods and imports (TypeScript and JavaScript, Python, Go, Rust, Java, the C family and more) and keeps itself up to date. Far better than text search for "where is this used"; returns the call sites with file:line.',
    parameters: obj(
      { name: str('The symbol, such as "runAgent"'), limit: int('Most results (default 60)') },
      ['name'],
    ),
  },
  symbol_outline: {
    kind: 'fs',
    profile: 'core',
    description:
      'Outline one file: every function, class, method and type with its line numbers. In large repositories read this skeleton before you read the whole file.',
    parameters: obj({ path: str('The file, absolute or workspace-relative') }, ['path']),
  },
  impact_of: {
    kind: 'fs',
    profile: 'core',
    description:
      'Analyse the blast radius of a symbol: its definition, every file that refers to it, and for each such file whether it imports the defining module. Run it before you change a widely used symbol.',
    parameters: obj({ name: str('The symbol to analyse') }, ['name']),
  },
  repo_map: {
    kind: 'fs',
    profile: 'core',
    description:
      'Map the repository by importance: the top symbols of each file, compressed to a budget. Call it FIRST in an unfamiliar or large repository, before you search or read.',
    parameters: obj({
      budget_chars: int('Approximate size of the output in characters (default 4000, max 12000)'),
    }),
  },
  lsp_definition: {
    kind: 'fs',
    profile: 'core',
    description:
      'REAL go-to-definition through a language server: the exact file:line:character of the symbol at a position, precise where find_refs and repo_map are heuristic. Wired languages: TypeScript and JavaScript (ts, tsx, js, jsx), Python (py, pyi), Go (go), Rust (rs). Java, PHP, Ruby, C#, C and C++, Kotlin and Swift have no server wired: use find_refs, symbol_outline and repo_map for them. When the server is not installed the answer says so, with an install hint. lsp_languages shows the support matrix.',
    parameters: obj(position, POSITION),
  },
  lsp_hover: {
    kind: 'fs',
    profile: 'core',
    description:
      'REAL hover documentation and type signature from a language server at a source position (TypeScript and JavaScript, Python, Go, Rust): exact facts about an interface instead of guesses. For other languages see lsp_languages and use the heuristic find_refs and symbol_outline.',
    parameters: obj(position, POSITION),
  },
  lsp_diagnostics: {
    kind: 'fs',
    profile: 'core',
    description:
      'REAL compiler and linter diagnostics that the language server reports for a file: errors, warnings and information, each with line:column. Run it after edits, to catch broken code that tests miss.',
    parameters: obj({ path: sourceFile }, ['path']),
  },
  lsp_references: {
    kind: 'fs',
    profile: 'core',
    description:
      'REAL references from a language server for the symbol at a position: every file:line that uses it, the declaration included unless you ask otherwise.',
    parameters: obj(
      { ...position, include_declaration: bool('Include the declaration (default true)') },
      POSITION,
    ),
  },
  lsp_rename: {
    kind: 'fs',
    profile: 'core',
    description:
      'Ask a REAL language server what renaming a symbol would change, and get the proposed edits (file, line, new text) across all files. It never writes anything: apply the edits with multi_file_edit, so that the change stays reviewable and goes through approval.',
    parameters: obj({ ...position, new_name: str('The new name of the symbol') }, [...POSITION, 'new_name']),
  },
  lsp_completion: {
    kind: 'fs',
    profile: 'core',
    description:
      'REAL completion suggestions of a language server at a source position (label and detail), to find the available members and interfaces exactly.',
    parameters: obj({ ...position, limit: int('Most suggestions (default 30, cap 100)') }, POSITION),
  },
  lsp_languages: {
    kind: 'fs',
    profile: 'core',
    description:
      'Use to learn which languages have REAL language-server support (TypeScript and JavaScript, Python, Go, Rust) and which are gaps (Java, PHP, Ruby, C#, C and C++, Kotlin, Swift). Do NOT call the lsp_ tools for a gap language; use the heuristic tools instead (find_refs, symbol_outline). Example: {language:"python"}.',
    parameters: obj({
      language: str('Language name or file extension to check, such as "python", "php" or ".rs"'),
    }),
  },
} satisfies Record<string, ToolRow>
