/*
 * Measures the processor time that this process spends on one streamed answer of 20,000 chunks,
 * for two providers and in three ways: decoding the bytes, parsing each event as well, and taking
 * the answer through a whole recorded turn. The three follow one another in every round and use
 * the same server, so their medians can be set side by side as ratios.
 */
import { spawnModelServer } from '../support/modelServer/spawn.ts'
import { turn } from '../support/modelServer/turn.ts'
import { recordTurn } from '../support/recordTurn.ts'
import { median } from '../support/timing.ts'

const CHUNKS = 20_000
const ROUNDS = 15

/** What a streamed answer costs this process, beside the least that anyone can do with its bytes. */
export default async function streaming() {
  const answer = turn.text(Array.from({ length: CHUNKS }, (_, index) => ` word${index}`))
  const figures = []
  for (const provider of ['custom', 'anthropic'] as const) {
    // One scripted answer for each request: three in a round, 45 in all.
    const server = await spawnModelServer(Array.from({ length: 3 * ROUNDS }, () => answer))
    const path = provider === 'custom' ? '/v1/chat/completions' : '/v1/messages'
    const decoded: number[] = []
    const parsed: number[] = []
    const streamed: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      decoded.push(await cpuTime(() => read(server.url + path, () => {})))
      parsed.push(await cpuTime(() => read(server.url + path, JSON.parse)))
      streamed.push(
        await cpuTime(async () => {
          const seen = await recordTurn({ model: { provider, model: 'm' }, baseUrl: server.url })
          // A turn that broke off early would look cheap, so it ends the benchmark instead of
          // entering the median.
          if (seen.text.length !== CHUNKS) throw seen.error ?? new Error('The answer is not whole.')
        }),
      )
    }
    await server.close()
    const turnMs = median(streamed)
    // A turn of 300 ms beside a reading of 200 ms gives "200 ms, 1.50 times".
    const beside = (times: number[]) =>
      `${median(times).toFixed(0)} ms, ${(turnMs / median(times)).toFixed(2)} times`
    figures.push({
      what: `${provider}: an answer of ${CHUNKS} chunks`,
      figure: `${turnMs.toFixed(0)} ms`,
      against: `to read and decode it: ${beside(decoded)} (at most 1.5); to parse its events too: ${beside(parsed)}`,
    })
  }
  return figures
}

/** The least that anyone can do with an answer: its bytes as text, and each event handed on. */
async function read(url: string, take: (event: string) => void) {
  const response = await fetch(url, {
    method: 'POST',
    body: JSON.stringify({ model: 'm', messages: [{ role: 'user', content: 'Hello?' }] }),
  })
  const decoder = new TextDecoder()
  let rest = ''
  for await (const chunk of response.body ?? []) {
    const lines = (rest + decoder.decode(chunk, { stream: true })).split('\n')
    // A chunk may end inside a line, so the unfinished tail waits for the next one; the decoder
    // does the same for a character cut in two.
    rest = lines.pop() ?? ''
    // Cutting six characters leaves the JSON from its brace on. Data that is no object is passed
    // over, so JSON.parse never meets it.
    for (const line of lines) if (line.startsWith('data: {')) take(line.slice(6))
  }
}

/** The server's own pace would hide ours on the clock. */
async function cpuTime(work: () => Promise<unknown>): Promise<number> {
  const before = process.cpuUsage()
  await work()
  const { user, system } = process.cpuUsage(before)
  return (user + system) / 1000
}
