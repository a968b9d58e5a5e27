/*
 * Tells from a path's extension which language a file is in and how to read it. `FAMILIES` is
 * written by family, for people to edit; at load it is flattened into `LANGUAGES`, one entry per
 * extension, which `languageOf` looks up. The result names a tree-sitter grammar or a set of line
 * patterns, and the family by which `extractImports` picks its import forms.
 */
import { extname } from 'node:path'
import type { GrammarName } from './grammars.ts'
import type { PatternName } from './patterns.ts'
import type { SymbolKind } from './types.ts'

/** Languages of one family write imports alike, and agree on what is a method. */
export interface Family {
  /** Names by extension, the most usual first. */
  languages: Readonly<Record<string, readonly string[]>>
  /** What finds the declarations: one for all, or by extension. */
  grammar?: GrammarName | Readonly<Record<string, GrammarName>>
  /**
   * An extension missing from a record gets none: `java` has no entry here, as its grammar reads
   * it.
   */
  patterns?: PatternName | Readonly<Record<string, PatternName>>
  /** A function in one of these is a method. */
  methodsIn?: readonly SymbolKind[]
}

/**
 * `enum` is not among them; Rust and Swift, which need it, spell out their own lists.
 */
const C_LIKE = ['class', 'struct', 'interface', 'impl', 'trait'] as const

/**
 * Extensions are written in lower case, because `extensionOf` lowers what it looks up. Each may
 * stand in one family only, since a later entry would replace the earlier one in `LANGUAGES`. Go
 * sets no `methodsIn`: its query marks methods itself, by their receiver.
 */
const FAMILIES = {
  js: {
    languages: {
      ts: ['TypeScript'],
      tsx: ['TypeScript'],
      js: ['JavaScript'],
      jsx: ['JavaScript'],
      mjs: ['JavaScript'],
      cjs: ['JavaScript'],
    },
    grammar: {
      ts: 'typescript',
      tsx: 'tsx',
      js: 'javascript',
      jsx: 'javascript',
      mjs: 'javascript',
      cjs: 'javascript',
    },
    methodsIn: C_LIKE,
  },
  /** Components: only their scripts are read. */
  embed: { languages: { vue: ['Vue'], svelte: ['Svelte'] }, grammar: 'typescript', methodsIn: C_LIKE },
  py: { languages: { py: ['Python'], pyi: ['Python'] }, grammar: 'python', methodsIn: ['class'] },
  go: { languages: { go: ['Go'] }, grammar: 'go' },
  rs: { languages: { rs: ['Rust'] }, grammar: 'rust', methodsIn: ['impl', 'trait', 'struct', 'enum'] },
  jvm: {
    languages: { java: ['Java'], kt: ['Kotlin'], kts: ['Kotlin'], cs: ['C#'], dart: ['Dart'] },
    grammar: { java: 'java', cs: 'csharp' },
    patterns: { kt: 'kotlin', kts: 'kotlin', dart: 'dart' },
    methodsIn: C_LIKE,
  },
  cpp: {
    languages: {
      c: ['C'],
      h: ['C', 'C++'],
      cpp: ['C++'],
      cxx: ['C++'],
      cc: ['C++'],
      hpp: ['C++'],
      hh: ['C++'],
    },
    grammar: 'cpp',
    methodsIn: C_LIKE,
  },
  php: { languages: { php: ['PHP'] }, grammar: 'php', methodsIn: ['class', 'interface', 'trait'] },
  ruby: { languages: { rb: ['Ruby'] }, grammar: 'ruby', methodsIn: ['class', 'module'] },
  sh: { languages: { sh: ['Shell'], bash: ['Shell'], zsh: ['Shell'] }, grammar: 'bash' },
  swift: {
    languages: { swift: ['Swift'] },
    patterns: 'swift',
    methodsIn: ['class', 'struct', 'interface', 'impl', 'enum'],
  },
  lua: { languages: { lua: ['Lua'] }, patterns: 'lua' },
  elixir: {
    languages: { ex: ['Elixir'], exs: ['Elixir'], heex: ['Elixir'] },
    patterns: 'elixir',
    methodsIn: ['class', 'module'],
  },
  r: { languages: { r: ['R'], rmd: ['R'] }, patterns: 'r' },
  zig: { languages: { zig: ['Zig'], zon: ['Zig'] }, patterns: 'zig', methodsIn: ['struct', 'class'] },
  md: { languages: { md: ['Markdown'], mdx: ['Markdown'] }, patterns: 'markdown' },
  data: {
    languages: { json: ['JSON'], jsonc: ['JSON'], yaml: ['YAML'], yml: ['YAML'] },
    patterns: 'data',
  },
  style: { languages: { css: ['CSS'], scss: ['SCSS'], less: ['Less'] }, patterns: 'style' },
  html: { languages: { html: ['HTML'], htm: ['HTML'] }, patterns: 'html' },
  sql: { languages: { sql: ['SQL'] }, patterns: 'sql' },
  ps: { languages: { ps1: ['PowerShell'], psm1: ['PowerShell'] }, patterns: 'powershell' },
  docker: { languages: { dockerfile: ['Dockerfile'] }, patterns: 'dockerfile' },
  hs: { languages: { hs: ['Haskell'], lhs: ['Haskell'] }, patterns: 'haskell' },
  clj: {
    languages: { clj: ['Clojure'], cljs: ['Clojure'], cljc: ['Clojure'], edn: ['Clojure'] },
    patterns: 'clojure',
  },
  scala: { languages: { scala: ['Scala'] }, patterns: 'scala' },
  pl: { languages: { pl: ['Perl'], pm: ['Perl'] }, patterns: 'perl' },
  objc: { languages: { m: ['Objective-C'], mm: ['Objective-C'] }, patterns: 'objc' },
  graphql: { languages: { graphql: ['GraphQL'], gql: ['GraphQL'] }, patterns: 'graphql' },
} as const satisfies Record<string, Family>

/**
 * Keys the import forms too. A family without forms there, such as `md` or `data`, imports
 * nothing, while `js`, `embed` and `go` are handled apart.
 */
export type FamilyName = keyof typeof FAMILIES

/**
 * One object serves all files with the same extension, so it must not be changed.
 */
export interface Language {
  /**
   * The first name listed for the extension: `h` gives `C`, though `C++` is listed too.
   */
  name: string
  family: FamilyName
  /**
   * Undefined where line patterns do the work, as for `kt`.
   */
  grammar: GrammarName | undefined
  patterns: PatternName | undefined
  /**
   * Empty, not undefined, when the family sets none.
   */
  methodsIn: readonly SymbolKind[]
}

/**
 * A `grammar` or `patterns` given as a string holds for the whole family, a record is asked by
 * extension. So `cs` becomes `C#` of family `jvm` with grammar `csharp` and no patterns, while
 * `kt` gets the patterns `kotlin` and no grammar. `Object.entries` widens the keys to `string`,
 * hence the cast back to `FamilyName`.
 */
const LANGUAGES = new Map(
  Object.entries<Family>(FAMILIES).flatMap(([family, row]) =>
    Object.entries(row.languages).map(([extension, [name = 'Unknown']]): [string, Language] => [
      extension,
      {
        name,
        family: family as FamilyName,
        grammar: typeof row.grammar === 'object' ? row.grammar[extension] : row.grammar,
        patterns: typeof row.patterns === 'object' ? row.patterns[extension] : row.patterns,
        methodsIn: row.methodsIn ?? [],
      },
    ]),
  ),
)

/** Null for a file that we find nothing in. */
export const languageOf = (path: string): Language | null => LANGUAGES.get(extensionOf(path)) ?? null

/** Lower case, without the dot. Empty for `Makefile` and `.env`. */
export const extensionOf = (path: string): string => extname(path).slice(1).toLowerCase()
