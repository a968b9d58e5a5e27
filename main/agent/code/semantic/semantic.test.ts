/*
 * Checks the search from the text of a file to the ranked hit, through the tool and on
 * SemanticIndex itself. A stubbed fetch answers for the provider, so a test chooses its vectors
 * and failures. Order matters within a test: the index, its file on disk and the time of the last
 * failure carry over from one search to the next.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { toolWorkspace } from '../../../../test/support/toolWorkspace.ts'
import { chunkText } from './chunks.ts'
import { embedHere, LOCAL } from './embed.ts'
import { SemanticIndex } from './semanticIndex.ts'

const TEXTS = { 'a.md': 'alpha beta', 'b.md': 'alpha alpha gamma', 'credentials.json': '{"alpha": 1}' }

// "alpha alpha gamma" has the counts 2 and 1, so alpha weighs 2/√5 = 0.894; in "alpha beta" it
// weighs 1/√2 = 0.707. A query without words gives all zeros, which stays below the least score.
test('texts are found by their words, the closest first', async () => {
  const { call, text } = toolWorkspace(TEXTS)
  const hits = 'b.md:1-1 (0.894)\nalpha alpha gamma\n\na.md:1-1 (0.707)\nalpha beta'
  expect((await call('semantic_search', { query: 'alpha' })).output).toBe(hits)
  expect(text('.varova/.gitignore')).toBe('/semantic-index.json\n')
  // The credentials file counts among the 3 files, but none of its text may reach the index.
  expect(text('.varova/semantic-index.json')).not.toContain('"text":"{')
  expect((await call('semantic_search', { query: '!?' })).output).toBe('No match in 3 indexed file(s).')
  expect(await call('semantic_search', { query: ' ' })).toMatchObject({
    ok: false,
    output: 'Missing required parameter: query',
  })
})

test('a word adds to its place or takes from it', () => {
  const places = (text: string) => [...embedHere(text).entries()].filter(([, value]) => value !== 0)
  expect(places('ABC')).toEqual([[11, -1]])
  expect(places('سلام')).toEqual([[62, 1]])
  expect(places('…')).toEqual([])
})

// Windows start 34 lines apart and stop once one reaches the end: for 100 lines the third covers
// 69 to 108, cut to 100.
test.each([
  [100, '1-40 35-74 69-100'],
  [40, '1-40'],
  [41, '1-40 35-41'],
])('%i lines are the chunks %s', (lines, chunks) => {
  const text = Array(lines).fill('x')
  const found = (end: string) =>
    chunkText(text.join(end)).map((chunk) => `${chunk.startLine}-${chunk.endLine}`)
  expect([found('\n').join(' '), found('\r\n').join(' ')]).toEqual([chunks, chunks])
  expect(chunkText('\n \n')).toEqual([])
})

const PROVIDER = {
  engine: 'provider',
  id: 'provider:x:m:native',
  url: 'https://x.test/embeddings',
  key: 'secret-key',
  model: 'm',
  dims: undefined,
  batchSize: 2,
  timeoutMs: 1000,
} as const

/** What a provider answers, each time it is asked. */
function provider(answer: (input: string[]) => Response) {
  const asked: RequestInit[] = []
  vi.stubGlobal('fetch', async (_: string, request: RequestInit) => {
    asked.push(request)
    return answer(JSON.parse(String(request.body)).input)
  })
  return asked
}
/**
 * The rows come in reverse, so vectors reach the right texts only if they are sorted by index.
 */
const rows = (vectors: number[][]) =>
  Response.json({ data: vectors.map((embedding, index) => ({ index, embedding })).reverse() })

afterEach(() => vi.useRealTimers())

test('a provider that fails is left alone for five minutes, and this machine steps in', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { ctx, put } = toolWorkspace(TEXTS)
  const index = new SemanticIndex(ctx.workspace)
  const search = () => index.search('alpha', 8, PROVIDER)

  const asked = provider(() => new Response('wrong key: secret-key', { status: 401 }))
  const refused = {
    hits: [{ path: 'b.md' }, { path: 'a.md' }],
    fault: 'embeddings HTTP 401: wrong key: [REDACTED]',
  }
  expect(await search()).toMatchObject(refused)
  // A changed file during the wait is embedded here, without a second request.
  put('c.md', 'delta')
  expect(await search()).toMatchObject({ ...refused, files: 4 })
  expect(asked).toHaveLength(1)
  expect(asked[0]).toMatchObject({ redirect: 'manual', headers: { Authorization: 'Bearer secret-key' } })

  // The wait ends at exactly 300,000 ms. The new maker then embeds all texts again, and a.md, at
  // right angles to the query, drops out with score 0.
  vi.setSystemTime(Date.now() + 300_000)
  provider((input) => rows(input.map((text) => (text.includes('beta') ? [2, 0] : [0, 3]))))
  expect(await search()).toMatchObject({ hits: [{ path: 'b.md', score: 1 }, { path: 'c.md' }], fault: null })
})

test('vectors of two makers are never compared', async () => {
  const { ctx, put } = toolWorkspace({ 'a.md': 'alpha' })
  const index = new SemanticIndex(ctx.workspace)
  const other = { ...PROVIDER, id: 'provider:other:m:native' }
  provider((input) => rows(input.map(() => [1, 0])))
  expect(await index.search('one', 8, other)).toMatchObject({ hits: [{ path: 'a.md' }], fault: null })
  put('b.md', 'beta')
  // One failed batch turns the whole index local, a.md included; its score of 1 comes from local
  // vectors on both sides.
  provider(() => rows([]))
  expect(await index.search('alpha', 8, other)).toMatchObject({
    hits: [{ path: 'a.md', score: 1 }],
    fault: 'embeddings: row count mismatch',
  })
})

test('an index on disk is taken over, and a damaged one is made anew', async () => {
  const { ctx, at } = toolWorkspace(TEXTS)
  const file = at('.varova/semantic-index.json')
  const search = async () => (await new SemanticIndex(ctx.workspace).search('alpha', 8, LOCAL)).hits
  const hits = await search()
  // The workspace file keeps its time and size, so the altered text can only come from the saved
  // index.
  writeFileSync(file, readFileSync(file, 'utf8').replace('alpha beta', 'kept text'))
  expect(await search()).toMatchObject([{ path: 'b.md' }, { text: 'kept text' }])
  for (const damaged of ['{', '{"chunks":[1],"files":[]}']) {
    writeFileSync(file, damaged)
    // Scores match exactly because both runs compute their vectors; saved ones are rounded to four
    // decimals.
    expect(await search()).toEqual(hits)
  }
})
