import { LSP_SERVERS } from './lsp/servers.ts'

export interface LspLanguage {
  language: string
  extensions: readonly string[]
  server: string
  install: string
}

/** The languages whose servers are offered. Others have one too, but what it takes to run them differs by project. */
export const LSP_REAL_LANGS: readonly LspLanguage[] = LSP_SERVERS.slice(0, 4).map(
  ({ language, exts, command, installHint }) => ({
    language,
    extensions: exts,
    server: command,
    install: installHint,
  }),
)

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
