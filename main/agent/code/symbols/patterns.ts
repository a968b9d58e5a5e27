/*
 * Describes with regular expressions how declarations look in languages that are read line by line
 * instead of by a grammar. Each entry of `PATTERNS` joins a comment style, the marks that open and
 * close a block, and an ordered list of forms; a family in `languages.ts` picks its entry by name.
 * The small builders `some`, `form` and `anyCase` assemble the expressions, and a form's groups
 * `name` and `word` carry out what was found.
 */
import { type BlockMarks, BRACES } from './blockEnds.ts'
import type { CommentStyle } from './cleanLines.ts'
import type { SymbolKind } from './types.ts'

/** A way to write a declaration. Its pattern has the groups `name`, and `word` where that decides the kind. */
export interface Form {
  /**
   * Those made by `form` are tied to the start of the line; the two for HTML may fit anywhere in
   * it. None has the `g` flag, so no position is carried over from one line to the next.
   */
  pattern: RegExp
  /**
   * Either one kind for whatever fits, or a table asked with the group `word`. Each word the
   * pattern allows needs a key in it. Keys are lower case even where case is ignored, so the
   * `TABLE` of a SQL line has to be looked up as `table`.
   */
  kind: SymbolKind | Readonly<Record<string, SymbolKind>>
  /** Not where statements stand: `print(x)` looks like a method there. */
  outside?: true
  /** Also statements fit it: their words are no names. */
  loose?: true
  /** The name, where the pattern finds more or less than that. Nothing when it is none. */
  tidy?(name: string, line: string): string
}

/**
 * The order of `forms` decides between those that fit the same line. `FROM node:20 AS build` fits
 * both `FROM` forms of the Dockerfile: the first names it `build`, the second would name it
 * `node:20`. Dart's types likewise stand before its very wide form for functions.
 */
export interface Patterns {
  /**
   * Markdown needs `none`, as its headings begin with the `#` that opens a comment elsewhere.
   */
  comments: CommentStyle
  /** Without it, a declaration is one line. */
  blocks?: BlockMarks
  /** Lines that are read with what is quoted in them. */
  verbatim?: RegExp
  /** The first form that fits a line counts. */
  forms: readonly Form[]
}

/** Any of these words, in any order. */
const some = (words: string) => `(?:(?:${words.replaceAll(' ', '|')})\\s+)*`
/**
 * Allows any indent before the pattern. The pattern arrives as a string, so its backslashes must
 * survive: callers use `String.raw` or double them, as in `deinit\\b`.
 */
const form = (pattern: string, kind: Form['kind'], more: Omit<Form, 'pattern' | 'kind'> = {}): Form => ({
  pattern: new RegExp(`^\\s*${pattern}`),
  kind,
  ...more,
})
/**
 * `public.users` gives `users`, and a name without a dot stays whole. After a trailing dot the
 * result is empty, which as a `tidy` means no name.
 */
const lastPart = (name: string): string => name.split('.').at(-1) ?? name
/**
 * Keeps the kind and the options, but replaces the pattern's flags: only `i` is left.
 */
const anyCase = (made: Form): Form => ({ ...made, pattern: new RegExp(made.pattern, 'i') })

/**
 * Shared by Kotlin and Dart. Words before the type are skipped, so `data class User` gives the
 * word `class` and the name `User`. The optional `class` after the word keeps `record class Point`
 * from being named `class`.
 */
const JVM_TYPE = form(
  `${some('public private protected internal abstract final open data sealed inner value non-sealed static partial readonly enum')}` +
    String.raw`(?<word>class|interface|enum|struct|object|record|mixin)\s+(?:class\s+)?(?<name>\w+)`,
  {
    class: 'class',
    interface: 'interface',
    enum: 'enum',
    struct: 'struct',
    object: 'class',
    record: 'class',
    mixin: 'class',
  },
)
/**
 * Must stand before `JVM_TYPE`, which skips `enum` as a leading word and would report `enum class
 * Color` as a class.
 */
const JVM_ENUM = form(
  String.raw`${some('public private protected internal')}enum\s+class\s+(?<name>\w+)`,
  'enum',
)

const SWIFT_MARKS = String.raw`(?:@\w+(?:\([^)]*\))?\s+)*`

/** Languages without a grammar of ours, read line by line. */
export const PATTERNS = {
  kotlin: {
    comments: 'c',
    blocks: BRACES,
    forms: [
      JVM_ENUM,
      JVM_TYPE,
      form(
        `${some('public private protected internal final open override abstract suspend inline operator infix tailrec external actual expect')}` +
          String.raw`fun\s+(?:<[^>]*>\s*)?(?:[\w.<>?]+\.)?(?<name>\w+)\s*\(`,
        'function',
      ),
    ],
  },
  dart: {
    comments: 'c',
    blocks: BRACES,
    forms: [
      JVM_TYPE,
      form(String.raw`(?:[\w<>[\],.? ]+\s)?(?<name>\w+(?:\.\w+)?)\s*\(`, 'function', {
        outside: true,
        loose: true,
      }),
    ],
  },
  swift: {
    comments: 'c',
    blocks: BRACES,
    forms: [
      form(
        SWIFT_MARKS +
          some('public private fileprivate internal open final indirect frozen required nonisolated') +
          String.raw`(?<word>class|struct|enum|protocol|extension|actor)\s+(?!func\b|var\b|let\b|subscript\b)(?<name>[\w.]+)`,
        {
          class: 'class',
          actor: 'class',
          struct: 'struct',
          enum: 'enum',
          protocol: 'interface',
          extension: 'impl',
        },
      ),
      form(
        SWIFT_MARKS +
          some(
            'public private fileprivate internal open static class final override required convenience mutating nonmutating nonisolated',
          ) +
          String.raw`func\s+(?<name>\w+)`,
        'function',
      ),
      form(
        `${SWIFT_MARKS}${some('public private internal override convenience required')}(?<name>init(?=[!?(])|deinit\\b)`,
        'function',
      ),
    ],
  },
  lua: {
    comments: 'lua',
    blocks: { marks: /\b(?:function|if|do|end)\b/g, pairs: { function: 'end', if: 'end', do: 'end' } },
    forms: [form(String.raw`(?:local\s+)?function\s+(?<name>\w[\w.:]*)`, 'function')],
  },
  elixir: {
    comments: 'hash',
    // The short form "do: …" opens no block.
    blocks: { marks: /\b(?:do|fn|end)\b(?!:)/g, pairs: { do: 'end', fn: 'end' } },
    forms: [
      form(String.raw`defmodule\s+(?<name>[\w.]+)`, 'module'),
      form(
        String.raw`(?:defp?|defmacrop?|defdelegate|defoverridable|defstruct|defimpl)\s+(?<name>\w+[?!]?)`,
        'function',
        { loose: true },
      ),
    ],
  },
  r: {
    comments: 'hash',
    blocks: BRACES,
    forms: [
      form(String.raw`(?<name>[\w.]+)\s*(?:<-|=)\s*function\s*\(`, 'function', {
        loose: true,
        tidy: lastPart,
      }),
    ],
  },
  zig: {
    comments: 'c',
    blocks: BRACES,
    forms: [
      form(
        String.raw`(?:pub\s+)?const\s+(?<name>\w+)\s*=\s*(?:(?:extern|packed)\s+)?(?:struct|enum|union|opaque)\b`,
        'struct',
      ),
      form(String.raw`${some('pub extern inline noinline export')}fn\s+(?<name>\w+)`, 'function'),
    ],
  },
  markdown: {
    comments: 'none',
    forms: [
      {
        pattern: /^ {0,3}#{1,6}\s+(?<name>\S.*)/,
        kind: 'module',
        // Takes off the closing `#` marks, then the emphasis and code marks, and cuts the rest at
        // 80 characters: "Setup `npm` ##" becomes "Setup npm". Underscores within a word go as
        // well, so `read_file` turns into `readfile`. A heading made only of such marks, like `#
        // **`, ends up empty and so has no name.
        tidy: (name) =>
          name
            .replace(/\s+#+\s*$/, '')
            .replace(/[*_`]/g, '')
            .trim()
            .slice(0, 80),
      },
    ],
  },
  data: {
    comments: 'hash',
    forms: [form(String.raw`(?:-\s+)?(?<name>[A-Za-z_][\w.\- ]*):`, 'const', { loose: true })],
  },
  style: {
    comments: 'c',
    blocks: BRACES,
    forms: [
      form(String.raw`@(?:mixin|function)\s+(?<name>[\w-]+)`, 'function'),
      form(String.raw`(?<name>[$@][\w-]+)\s*:`, 'variable'),
      form(String.raw`(?<name>[^{}@\s][^{}]*)\{`, 'const', {
        loose: true,
        // What is quoted in a selector belongs to its name.
        tidy: (name, line) =>
          line.slice(0, line.indexOf('{')).replace(/\s+/g, ' ').trim().slice(0, 80) || name,
      }),
    ],
  },
  html: {
    comments: 'none',
    forms: [
      { pattern: /(?<![\w-])id\s*=\s*["'](?<name>[^"']+)["']/, kind: 'const' },
      {
        pattern: /<\s*(?<name>[A-Za-z][\w.-]*)/,
        kind: 'class',
        // Components and custom elements; the others are in every page.
        tidy: (name) => (/[A-Z-]/.test(name) ? name : ''),
      },
    ],
  },
  sql: {
    comments: 'c',
    verbatim: /\bCREATE\b/i,
    forms: [
      anyCase(
        form(
          String.raw`CREATE\s+(?:OR\s+REPLACE\s+)?(?:(?:TEMP|TEMPORARY|UNIQUE)\s+)?` +
            String.raw`(?<word>TABLE|VIEW|INDEX|FUNCTION|PROCEDURE|TRIGGER|SCHEMA|TYPE)\s+(?:IF\s+NOT\s+EXISTS\s+)?(?<name>[^\s(;]+)`,
          {
            table: 'struct',
            view: 'struct',
            index: 'const',
            function: 'function',
            procedure: 'function',
            trigger: 'function',
            schema: 'module',
            type: 'type',
          },
          { tidy: (name) => lastPart(name.replace(/["'`[\]]/g, '')) },
        ),
      ),
    ],
  },
  powershell: {
    comments: 'hash',
    blocks: BRACES,
    forms: [
      form(String.raw`class\s+(?<name>\w+)`, 'class'),
      form(String.raw`function\s+(?<name>[\w-]+)`, 'function'),
      form(String.raw`(?<name>\w+-[\w-]+)\s*\{`, 'function', { loose: true }),
    ].map(anyCase),
  },
  dockerfile: {
    comments: 'hash',
    forms: [
      form(String.raw`FROM\s+(?:--\S+\s+)*\S+\s+AS\s+(?<name>\S+)`, 'module'),
      form(String.raw`FROM\s+(?:--\S+\s+)*(?:\S+\/)?(?<name>[^\s/]+)`, 'module'),
      form(String.raw`ENV\s+(?<name>\w+)=`, 'const'),
    ].map(anyCase),
  },
  haskell: {
    comments: 'hash',
    forms: [
      form(String.raw`(?<word>module|data|newtype|type|class|instance)\s+(?<name>[A-Z][\w.']*)`, {
        module: 'module',
        data: 'struct',
        newtype: 'struct',
        type: 'type',
        class: 'interface',
        instance: 'impl',
      }),
      form(String.raw`(?<name>[a-z_][\w']*)\s*::`, 'function', { loose: true }),
    ],
  },
  clojure: {
    comments: 'hash',
    forms: [
      form(
        String.raw`\((?<word>ns|defn-?|defmacro|defmulti|defmethod|deftype|defrecord|defprotocol|def)\s+(?<name>[\w.-]+)`,
        {
          ns: 'module',
          defn: 'function',
          'defn-': 'function',
          defmacro: 'function',
          defmulti: 'function',
          defmethod: 'function',
          def: 'const',
          defprotocol: 'interface',
          deftype: 'struct',
          defrecord: 'struct',
        },
      ),
    ],
  },
  scala: {
    comments: 'c',
    forms: [
      form(
        `${some('case final abstract sealed implicit lazy override')}` +
          String.raw`(?<word>class|object|trait|def|val|var|type)\s+(?<name>\w+)`,
        {
          class: 'class',
          object: 'module',
          trait: 'interface',
          def: 'function',
          val: 'const',
          var: 'variable',
          type: 'type',
        },
      ),
    ],
  },
  perl: {
    comments: 'hash',
    forms: [
      form(String.raw`(?<word>sub|package)\s+(?<name>\w[\w:]*)`, { sub: 'function', package: 'module' }),
    ],
  },
  objc: {
    comments: 'c',
    blocks: {
      // "@protocol Name;" only announces one.
      marks: /@(?:interface|implementation|protocol(?!.*;)|end)\b/g,
      pairs: { '@interface': '@end', '@implementation': '@end', '@protocol': '@end' },
    },
    forms: [
      form(String.raw`@(?<word>interface|implementation|protocol)\s+(?<name>\w+)`, {
        interface: 'interface',
        protocol: 'interface',
        implementation: 'impl',
      }),
      form(String.raw`[+-]\s*\([^)]*\)\s*(?<name>\w+)`, 'method', { loose: true }),
    ],
  },
  graphql: {
    comments: 'hash',
    forms: [
      form(
        String.raw`(?<word>type|interface|enum|input|scalar|union|schema|query|mutation|subscription|fragment)\s+(?<name>\w+)`,
        {
          type: 'type',
          scalar: 'type',
          union: 'type',
          interface: 'interface',
          enum: 'enum',
          input: 'struct',
          schema: 'module',
          query: 'function',
          mutation: 'function',
          subscription: 'function',
          fragment: 'function',
        },
      ),
    ],
  },
} as const satisfies Record<string, Patterns>

/**
 * `satisfies` checks the entries without widening their keys, so this stays a list of exact names,
 * and a family that asks for an unknown one does not compile.
 */
export type PatternName = keyof typeof PATTERNS
