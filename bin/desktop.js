process.setSourceMapsEnabled(true)
await import(new URL('../dist/main/index.js', import.meta.url).href)
