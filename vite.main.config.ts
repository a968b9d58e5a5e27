import { readFileSync } from 'node:fs'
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
} as const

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

/** The main half, with every package inside. `--mode cli` builds the command line, `--mode code` what runs beside both. */
export default defineConfig(({ mode }) => {
  const build = mode === 'cli' || mode === 'code' ? mode : 'main'
  return {
    define,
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
