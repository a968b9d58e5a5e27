/*
 * Measures the code index on 5,000 generated files: the first build, later updates, a search for
 * references, memory, and how long the main thread is held up. The index runs in a thread loaded
 * from `dist`, so the program has to be built first and the benchmark started from the root of the
 * project. Each figure is returned beside a yardstick measured in the same run, or a fixed limit.
 * The framing of long server answers is timed separately.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { pathToFileURL } from 'node:url'
import treeSitter from '@vscode/tree-sitter-wasm'
import type { JOBS } from '../../main/agent/code/index/jobs.ts'
import { FrameReader, frame } from '../../main/agent/rpc/framing.ts'
import { openThread } from '../../main/services/worker.ts'
import { ms, time } from '../support/timing.ts'

const FILES = 5000
const GRAMMARS = 'node_modules/@vscode/tree-sitter-wasm/wasm'

/** What the agent knows of a large project, and what that costs. */
export default async function code() {
  const workspace = mkdtempSync(join(tmpdir(), 'bench-code-'))
  const thread = openThread<typeof JOBS>(pathToFileURL('dist/code/thread.js'))
  try {
    // Spread over 50 folders: file 57 lies in `part7`, and each folder gets 100 files.
    const paths = Array.from({ length: FILES }, (_, at) => join(workspace, `part${at % 50}`, `file${at}.ts`))
    for (let part = 0; part < 50; part++) mkdirSync(join(workspace, `part${part}`))
    for (const [at, path] of paths.entries()) writeFileSync(path, textOf(at))
    const parsing = await timeOfParser(paths.map((path) => readFileSync(path, 'utf8')))

    const update = () => thread.ask('changes', { workspace, since: Number.MAX_SAFE_INTEGER })
    // This is the memory of the whole process, so the thread's share is taken as the growth during
    // the first index.
    const memory = process.memoryUsage().rss
    // Watches the event loop of this thread, not of the index. It counts in nanoseconds, hence the
    // division by 1e6 below.
    const stops = monitorEventLoopDelay({ resolution: 1 })
    stops.enable()
    const first = await time(update)
    stops.disable()
    const size = process.memoryUsage().rss - memory

    // The cost of an update that finds nothing changed. It is subtracted from the time for
    // references, which contains such an update.
    const idle = await median(update)
    const edited = await median(() => {
      // The clock serves as seed, so that the text differs from round to round and there is
      // something to index again.
      writeFileSync(paths[7] ?? '', textOf(Math.round(performance.now())))
      return update()
    })
    const references = await median(() =>
      thread.ask('references', { workspace, name: 'rareName', limit: 60 }),
    )
    const reading = await median(async () => {
      for (const path of paths) readFileSync(path, 'utf8').includes('rareName')
    })
    const [taking, json] = await timesOfLongAnswer()
    return [
      {
        what: `first index of ${FILES} files`,
        figure: ms(first),
        against: `parser: ${ms(parsing)} (at most twice that)`,
      },
      {
        what: 'update after one edit',
        figure: ms(edited),
        against: `nothing to do: ${ms(idle)} (at most 1.3 times)`,
      },
      { what: 'memory of the thread', figure: `${Math.round(size / 1e6)} MB`, against: 'at most 200 MB' },
      { what: 'longest stop of the window meanwhile', figure: ms(stops.max / 1e6), against: 'at most 50 ms' },
      {
        what: 'references to a name in 20 files',
        figure: ms(references - idle),
        against: `reading all files: ${ms(reading)} (at most a fifth), beside an update`,
      },
      {
        what: 'answer of 50 MB from a server',
        figure: ms(taking),
        against: `JSON.parse: ${ms(json)} (at most three times)`,
      },
    ]
  } finally {
    await thread.end()
    rmSync(workspace, { recursive: true })
  }
}

/** A file of some 3 KB, with a name that only a few of them hold. */
function textOf(seed: number): string {
  const parts = Array.from(
    { length: 10 },
    (_, at) => `
/** Adds up the entries of part ${at} that are still open. */
export function total${seed}x${at}(items: readonly Item[], options: Options = {}): number {
  const open = items.filter((item) => item.state !== 'closed' && item.id > ${seed})
  if (open.length === 0) return options.fallback ?? 0
  return open.reduce((sum, { price, count }) => sum + price * count, 0)
}
`,
  )
  // 5000 / 20 is 250, so the seeds 0, 250, 500 and so on up to 4750 hold the name: 20 files.
  const rare = seed % (FILES / 20) === 0 ? 'console.log(rareName)' : ''
  return `import { type Item, type Options } from './file${seed + 1}'\n${parts.join('')}${rare}`
}

async function timeOfParser(texts: readonly string[]): Promise<number> {
  const options = { wasmBinary: readFileSync(`${GRAMMARS}/tree-sitter.wasm`) }
  await treeSitter.Parser.init(options as never)
  const parser = new treeSitter.Parser()
  // The grammar is loaded before the clock starts, so only the parsing is timed.
  parser.setLanguage(await treeSitter.Language.load(readFileSync(`${GRAMMARS}/tree-sitter-typescript.wasm`)))
  return time(async () => {
    // A tree lives in the memory of the WebAssembly module, which is not garbage collected, so
    // each one is freed by hand.
    for (const text of texts) parser.parse(text)?.delete()
  })
}

async function timesOfLongAnswer(): Promise<[taking: number, json: number]> {
  const place = { uri: 'file:///a/long/path/to/some/file.ts', range: { start: { line: 1, character: 2 } } }
  // One object shared by all places saves memory here, but the JSON writes it out 500,000 times.
  const message = { result: Array(500_000).fill(place) }
  const [whole, text] = [frame(message), JSON.stringify(message)]
  const taking = await median(async () => {
    const reader = new FrameReader()
    // Handed over in pieces of 64 KB, as from a stream; `subarray` cuts the last one short at the
    // end.
    for (let at = 0; at < whole.length; at += 65_536) reader.read(whole.subarray(at, at + 65_536))
  }, 3)
  return [taking, await median(async () => JSON.parse(text), 3)]
}

async function median(work: () => Promise<unknown>, rounds = 9): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) times.push(await time(work))
  // Index 4 of nine sorted times, or 1 of three: with an odd number of rounds, the exact middle.
  return times.sort((a, b) => a - b)[Math.floor(rounds / 2)] ?? 0
}
