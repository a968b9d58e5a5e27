import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { defineConfig, type Plugin } from 'vite'
import { GRAMMAR_FILES } from './main/agent/code/symbols/grammars.ts'
import { define } from './vite.shared.ts'

/** Each mode is a build of its own, named by its folder in `dist/`. */
const ENTRIES = {
  main: { index: 'main/index.ts' },
  cli: { index: 'main/entries/cli/index.ts' },
  code: {
    thread: 'main/agent/code/index/thread.ts',
    debugAdapter: 'main/agent/code/debug/nodeAdapter/index.ts',
  },
  documents: { thread: 'main/agent/documents/thread.ts' },
} as const

const isBuild = (mode: string): mode is keyof typeof ENTRIES => Object.hasOwn(ENTRIES, mode)

/** The grammars that the code index reads by, beside the script that loads them. */
const grammars: Plugin = {
  name: 'grammars',
  generateBundle() {
    for (const fileName of GRAMMAR_FILES) {
      const source = readFileSync(`node_modules/@vscode/tree-sitter-wasm/wasm/${fileName}`)
      this.emitFile({ type: 'asset', fileName, source })
    }
  },
}

/**
 * The main half, with every package inside. `--mode cli` builds the command line, `code` and `documents` the threads that
 * both have.
 */
export default defineConfig(({ mode }) => {
  const build = isBuild(mode) ? mode : 'main'
  return {
    define,
    resolve: {
      // A font package reads this file from beside itself, which a bundle does not have.
      alias: { '#binary-trie': resolve('node_modules/unicode-properties/binaryTrie.browser.js') },
    },
    plugins: build === 'code' ? [grammars] : [],
    ssr: { noExternal: true },
    build: {
      ssr: true,
      outDir: `dist/${build}`,
      emptyOutDir: true,
      target: 'node20',
      sourcemap: true,
      rolldownOptions: {
        // The parser's script has one, for grammars that bring code along; ours bring none.
        checks: { eval: false },
        input: ENTRIES[build],
        output: { entryFileNames: '[name].js', chunkFileNames: '[name].js' },
      },
    },
  }
})
