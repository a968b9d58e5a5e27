/*
 * Holds a table with one row for each language server, and the lookups that read it. The extension
 * of a file picks the row; the row tells what to start, how it can be installed, what marks the
 * root of a project and whether the user must agree first. Before a start the session code turns a
 * row into a `ServerStart`, through the row's own `start` or from the program that it found and
 * `args`. The texts at the end are for the case that no server answers, when tools fall back on
 * the symbols.
 */
import { extensionOf } from '../symbols/languages.ts'
import { startTypescript } from './typescript.ts'

/** One language server. Its texts stand in refusals and notices as they are here. */
export interface ServerSpec {
  /** Keys sessions and what is remembered of installing. */
  lang: string
  /** For people. */
  language: string
  /** What the server calls the language of a document; for some extensions it has another name. */
  languageId: string
  /**
   * Keyed by extension, written as in `exts`. An extension without an entry gets `languageId`, so
   * only the exceptions need to stand here.
   */
  languageIds?: Readonly<Record<string, string>>
  /** In lower case, without the dot. */
  exts: readonly string[]
  /**
   * The name that is looked up before anything starts; when it is not found, the server counts as
   * not installed. For `dart` and `Rscript` it is the program of the language itself and `args`
   * choose the server, so finding it does not prove that the server is there. With R but without
   * its languageserver package, the failure comes at the start.
   */
  command: string
  /**
   * Used for a row without `start`. Where there is a `start`, the arguments are those that it
   * returns.
   */
  args: readonly string[]
  /**
   * Text for people, which may name several ways or a requirement, so it can't be run as it is.
   * What can be run stands in `install`.
   */
  installHint: string
  /** Null when no single command installs it. */
  install: InstallRecipe | null
  /** What stands in the root of a project; "*.sln" is any name that ends so. */
  rootFiles: readonly string[]
  /** What must be there besides the server. */
  externalBinary?: string
  /**
   * Added to the message that the server is missing, so it should help somebody who has just read
   * that.
   */
  note?: string
  /** It builds the project that it answers for, or loads plugins or start files from it. */
  runsProject?: true
  /** For a server that is not simply started by its name. */
  start?(program: string): ServerStart
  /** Without one of these above a file, the server sees no files but those that were opened. */
  knowsOnlyOpen?: readonly string[]
}

/**
 * Kept apart from `installHint` because this is run, after the user has seen it and agreed.
 */
export interface InstallRecipe {
  /**
   * One whole command line. It is the first line of the card that asks the user, so what is agreed
   * to is what stands here.
   */
  command: string
  /**
   * In milliseconds: 300_000 is five minutes, 600_000 is ten.
   */
  timeoutMs: number
}

/** How a server is started that was found at some place. */
export interface ServerStart {
  /** An absolute path. */
  program: string
  /**
   * They are joined to `program` with spaces in the question that the user gets before a server
   * may run project code, so whatever is passed to the server should be in here.
   */
  args: readonly string[]
  /** Its `initializationOptions`. */
  options?: object
  /**
   * This one decides whether the user is asked before the start, not the field of the same name in
   * `ServerSpec`. For a row without `start` it is copied from there; a `start` function has to set
   * it itself, or the server starts without a question.
   */
  runsProject?: boolean
  /** For a server that takes its time to publish what is wrong with a document. */
  diagnose?(ask: AskServer, file: string): Promise<unknown[]>
}

/**
 * Sends one request to the running server. The result is `unknown` because it comes from another
 * process, so whoever asks must check its shape before use.
 */
export type AskServer = (method: string, params: object) => Promise<unknown>

/**
 * Takes the packages as they stand on a command line, so several can go in one string:
 * 'typescript-language-server typescript' installs both with one command and one consent.
 */
const npm = (packages: string): InstallRecipe => ({
  command: `npm install -g --no-fund --no-audit ${packages}`,
  timeoutMs: 300_000,
})
/**
 * For installers other than npm. It takes the whole command and allows twice the time.
 */
const tool = (command: string): InstallRecipe => ({ command, timeoutMs: 600_000 })

/** The first row with a file's extension is its server. */
export const LSP_SERVERS: readonly ServerSpec[] = [
  {
    lang: 'typescript',
    language: 'TypeScript / JavaScript',
    languageId: 'typescript',
    languageIds: { tsx: 'typescriptreact', js: 'javascript', jsx: 'javascriptreact' },
    exts: ['ts', 'tsx', 'js', 'jsx', 'mts', 'cts'],
    command: 'typescript-language-server',
    args: ['--stdio'],
    installHint: 'npm i -g typescript-language-server typescript',
    install: npm('typescript-language-server typescript'),
    rootFiles: ['package.json', 'tsconfig.json', 'jsconfig.json'],
    note: 'The server runs on the Node.js runtime that this application already provides.',
    start: startTypescript,
    knowsOnlyOpen: ['tsconfig.json', 'jsconfig.json'],
  },
  {
    lang: 'python',
    language: 'Python',
    languageId: 'python',
    exts: ['py', 'pyi'],
    command: 'pyright-langserver',
    args: ['--stdio'],
    installHint: 'npm i -g pyright  (or: pip install pyright)',
    install: npm('pyright'),
    rootFiles: ['pyrightconfig.json', 'pyproject.toml', 'setup.py', 'requirements.txt'],
    note: 'Pyright is Node-based; it does not need a Python interpreter to analyse code.',
  },
  {
    lang: 'go',
    language: 'Go',
    languageId: 'go',
    exts: ['go'],
    command: 'gopls',
    args: [],
    installHint: 'go install golang.org/x/tools/gopls@latest',
    install: tool('go install golang.org/x/tools/gopls@latest'),
    rootFiles: ['go.mod', 'go.work'],
    externalBinary: 'Go toolchain (the `go` command must already be installed and on PATH).',
  },
  {
    lang: 'rust',
    language: 'Rust',
    languageId: 'rust',
    exts: ['rs'],
    command: 'rust-analyzer',
    args: [],
    installHint: 'rustup component add rust-analyzer',
    install: tool('rustup component add rust-analyzer'),
    rootFiles: ['Cargo.toml'],
    externalBinary: 'Rust toolchain + rustup (the `rustup` command must be installed).',
    runsProject: true,
  },
  {
    lang: 'java',
    language: 'Java',
    languageId: 'java',
    exts: ['java'],
    command: 'jdtls',
    args: [],
    installHint:
      'Install jdtls (`brew install jdtls`, or unpack an Eclipse JDT language server release and add its bin/ to PATH) — requires a JDK 17+ on PATH (`java -version`)',
    install: null,
    rootFiles: ['pom.xml', 'build.gradle', 'build.gradle.kts', 'settings.gradle', 'settings.gradle.kts'],
    externalBinary: 'Java JDK 17+ (`java` on PATH). jdtls cannot run without it.',
    note: 'First launch may download the Eclipse JDT bundle; needs network access once.',
    runsProject: true,
  },
  {
    lang: 'php',
    language: 'PHP',
    languageId: 'php',
    exts: ['php', 'phtml'],
    command: 'intelephense',
    args: ['--stdio'],
    installHint: 'npm i -g intelephense',
    install: npm('intelephense'),
    rootFiles: ['composer.json'],
    note: 'Pure Node.js server; no PHP binary is required for analysis.',
  },
  {
    lang: 'ruby',
    language: 'Ruby',
    languageId: 'ruby',
    exts: ['rb', 'rake', 'gemspec'],
    command: 'solargraph',
    args: ['stdio'],
    installHint: 'gem install solargraph  — requires Ruby + RubyGems',
    install: tool('gem install solargraph'),
    rootFiles: ['Gemfile', '*.gemspec', '.ruby-version'],
    externalBinary: 'Ruby runtime + RubyGems (`ruby`, `gem` on PATH).',
    runsProject: true,
  },
  {
    lang: 'cpp',
    language: 'C / C++',
    languageId: 'cpp',
    exts: ['c', 'h', 'cpp', 'cxx', 'cc', 'hpp', 'hh'],
    command: 'clangd',
    args: ['--background-index'],
    installHint: 'apt install clangd   |   brew install llvm   |   download an LLVM release (clangd)',
    install: null,
    rootFiles: ['compile_commands.json', 'CMakeLists.txt', '.clangd', 'Makefile'],
    externalBinary: 'clangd binary (part of LLVM). Not bundled — install via your OS package manager.',
    note: 'Best results with a compile_commands.json in the project root.',
    knowsOnlyOpen: ['compile_commands.json'],
  },
  {
    lang: 'csharp',
    language: 'C#',
    languageId: 'csharp',
    exts: ['cs'],
    command: 'csharp-ls',
    args: [],
    installHint: 'dotnet tool install -g csharp-ls  — requires the .NET SDK',
    install: tool('dotnet tool install -g csharp-ls'),
    rootFiles: ['*.sln', '*.csproj', 'global.json'],
    externalBinary: '.NET SDK (`dotnet` on PATH). csharp-ls is a .NET global tool.',
    runsProject: true,
  },
  {
    lang: 'kotlin',
    language: 'Kotlin',
    languageId: 'kotlin',
    exts: ['kt', 'kts'],
    command: 'kotlin-language-server',
    args: [],
    installHint:
      'Download a kotlin-language-server release ZIP from GitHub, unzip, add its bin/ to PATH — requires Java 11+',
    install: null,
    rootFiles: ['settings.gradle.kts', 'build.gradle.kts', 'pom.xml', 'gradlew'],
    externalBinary: 'Java JRE/JDK 11+ (`java` on PATH) + the downloaded server binary.',
    note: 'Not installable with npm/pip; this build will NOT auto-install it.',
    runsProject: true,
  },
  {
    lang: 'swift',
    language: 'Swift',
    languageId: 'swift',
    exts: ['swift'],
    command: 'sourcekit-lsp',
    args: [],
    installHint: 'Install the Swift toolchain (or Xcode on macOS); sourcekit-lsp is included',
    install: null,
    rootFiles: ['Package.swift', '*.xcodeproj', '*.xcworkspace'],
    externalBinary: 'Swift toolchain / Xcode (`sourcekit-lsp` on PATH). Not available on stock Windows.',
    runsProject: true,
  },
  {
    lang: 'dart',
    language: 'Dart',
    languageId: 'dart',
    exts: ['dart'],
    command: 'dart',
    args: ['language-server', '--protocol=lsp'],
    installHint: 'Install the Dart SDK; the `dart language-server` command is bundled',
    install: null,
    rootFiles: ['pubspec.yaml'],
    externalBinary: 'Dart SDK (`dart` on PATH).',
    runsProject: true,
  },
  {
    lang: 'elixir',
    language: 'Elixir',
    languageId: 'elixir',
    exts: ['ex', 'exs', 'heex'],
    command: 'elixir-ls',
    args: [],
    installHint: 'Download/build elixir-ls from GitHub releases, add its release/ dir to PATH',
    install: null,
    rootFiles: ['mix.exs'],
    externalBinary: 'Elixir + Erlang/OTP runtime (`elixir`, `erl` on PATH).',
    note: 'No npm/pip distribution; not auto-installed.',
    runsProject: true,
  },
  {
    lang: 'r',
    language: 'R',
    languageId: 'r',
    exts: ['r', 'rmd'],
    command: 'Rscript',
    args: ['-e', 'languageserver::run()'],
    installHint: `Rscript -e "install.packages('languageserver')"  — requires R`,
    install: null,
    rootFiles: ['*.Rproj', 'DESCRIPTION', '.Rprofile'],
    externalBinary: 'R runtime (`Rscript` on PATH).',
    runsProject: true,
  },
  {
    lang: 'lua',
    language: 'Lua',
    languageId: 'lua',
    exts: ['lua'],
    command: 'lua-language-server',
    args: [],
    installHint: 'Download lua-language-server from GitHub releases and add its bin/ to PATH',
    install: null,
    rootFiles: ['.luarc.json', 'lua.cfg', '.luarc.jsonc'],
    externalBinary: 'lua-language-server binary (prebuilt in the GitHub release).',
    runsProject: true,
  },
  {
    lang: 'zig',
    language: 'Zig',
    languageId: 'zig',
    exts: ['zig', 'zon'],
    command: 'zls',
    args: [],
    installHint: 'Build or download zls from GitHub releases; place `zls` on PATH',
    install: null,
    rootFiles: ['build.zig', 'build.zig.zon'],
    externalBinary: 'Zig toolchain + the zls binary (match the zls build to your Zig version).',
    runsProject: true,
  },
]

/**
 * Gives null for an extension that no row has, and for a name without one, such as Makefile.
 * `ensureSession` makes an `LspUnavailableError` of that, which lets a tool answer from the
 * symbols instead.
 */
export function specForFile(file: string): ServerSpec | null {
  // The comparison below is exact, so it relies on getting the extension in the form of `exts`:
  // Main.PY has to arrive as "py".
  const ext = extensionOf(file)
  // The order of the rows makes no difference as long as no extension stands in two of them, which
  // a test holds to. A second row with "ts" would simply not be reached.
  return LSP_SERVERS.find((spec) => spec.exts.includes(ext)) ?? null
}

/**
 * Expects the row that `specForFile` gave for the same file. With the TypeScript row, a.tsx finds
 * "typescriptreact", while a.mts has no entry and gets "typescript"; a.py belongs to a row without
 * `languageIds` and gets "python" at once.
 */
export function languageIdOf(spec: ServerSpec, file: string): string {
  return spec.languageIds?.[extensionOf(file)] ?? spec.languageId
}

/** What knows every language a little, and stands in where no server can answer. */
export const HEURISTIC_FALLBACKS = ['find_refs', 'symbol_outline', 'repo_map', 'search_files'].join(' / ')

/** Stands before every answer of theirs that a language server was asked for. */
export const HEURISTIC_LABEL = `HEURISTIC FALLBACK (${HEURISTIC_FALLBACKS}; NOT LSP):`

/**
 * A whole sentence, put after a full stop in the errors for a file without a server and for a
 * server that was not allowed to start. The tests look for its first words, "Honest fallback: ".
 */
export const heuristicSentence = (): string =>
  `Honest fallback: ${HEURISTIC_FALLBACKS} are heuristic but multi-language — use them; no LSP support is claimed for this file.`
