export interface LspLanguage {
  language: string
  extensions: readonly string[]
  server: string
  install: string
}

/** The languages with a real language server. */
export const LSP_REAL_LANGS: readonly LspLanguage[] = [
  {
    language: 'TypeScript / JavaScript',
    extensions: ['ts', 'tsx', 'js', 'jsx', 'mts', 'cts'],
    server: 'typescript-language-server',
    install: 'npm i -g typescript-language-server typescript',
  },
  {
    language: 'Python',
    extensions: ['py', 'pyi'],
    server: 'pyright-langserver',
    install: 'npm i -g pyright  (or: pip install pyright)',
  },
  {
    language: 'Go',
    extensions: ['go'],
    server: 'gopls',
    install: 'go install golang.org/x/tools/gopls@latest',
  },
  {
    language: 'Rust',
    extensions: ['rs'],
    server: 'rust-analyzer',
    install: 'rustup component add rust-analyzer',
  },
]

/** The languages that people ask for and that have none. */
export const LSP_GAP_LANGS: readonly { language: string; wouldNeed: string }[] = [
  { language: 'Java', wouldNeed: 'eclipse.jdt.ls' },
  { language: 'PHP', wouldNeed: 'phpactor / intelephense' },
  { language: 'Ruby', wouldNeed: 'solargraph' },
  { language: 'C#', wouldNeed: 'csharp-ls / omnisharp' },
  { language: 'C / C++', wouldNeed: 'clangd' },
  { language: 'Kotlin', wouldNeed: 'kotlin-language-server' },
  { language: 'Swift', wouldNeed: 'sourcekit-lsp' },
]
