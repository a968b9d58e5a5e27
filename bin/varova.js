#!/usr/bin/env node
// Starts the command line build directly, with source maps on and no update settled.
process.setSourceMapsEnabled(true)
await import(new URL('../dist/cli/index.js', import.meta.url).href)
