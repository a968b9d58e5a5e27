import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { agentLoop } from '../../main/agent/engine/loop/agentLoop.ts'
import { createRunSink } from '../../main/agent/engine/run/sink.ts'
import { streamTurn } from '../../main/agent/providers/turn.ts'
import type { ProviderMessage } from '../../main/agent/providers/types.ts'
import { offeredToolDefs } from '../../main/agent/tools/definitions.ts'
import { spawnModelServer } from '../support/modelServer/spawn.ts'
import { turn } from '../support/modelServer/turn.ts'
import { testRun } from '../support/testRun.ts'
import { toolContext } from '../support/toolContext.ts'

const TURNS = 200
const QUARTER = TURNS / 4
const ROUNDS = 3
const LINES = 'One line of a file, as long as they are on average.\n'.repeat(40)

/** What the engine adds to the model calls of a long run. The model is a process of its own and does not count. */
export default async function turns() {
  const workspace = mkdtempSync(join(tmpdir(), 'bench-turns-'))
  process.env.VAVEDI_TEST_USERDATA = workspace
  try {
    for (let n = 0; n < TURNS; n++) writeFileSync(join(workspace, `${n}.txt`), `${n}\n${LINES}`)
    let [spent, bare] = [Array<number>(TURNS).fill(Infinity), Array<number>(TURNS).fill(Infinity)]
    for (let round = 0; round < ROUNDS; round++) {
      const run = await wholeRun(workspace)
      spent = lower(spent, run.spent)
      bare = lower(bare, await requestsAlone(run.messages))
    }
    const growth = (ms: number[]) => average(ms.slice(-QUARTER)) - average(ms.slice(0, QUARTER))
    return [
      {
        what: `a turn with one read_file, of ${TURNS}`,
        figure: `${(average(spent) - average(bare)).toFixed(2)} ms`,
        against: `at most 3 ms, beside ${average(bare).toFixed(2)} ms for the request alone`,
      },
      {
        what: `the last ${QUARTER} turns beside the first ${QUARTER}`,
        figure: `+${growth(spent).toFixed(2)} ms`,
        against: `the request alone: +${growth(bare).toFixed(2)} ms`,
      },
    ]
  } finally {
    delete process.env.VAVEDI_TEST_USERDATA
    rmSync(workspace, { recursive: true, force: true })
  }
}

const script = Array.from({ length: TURNS }, (_, n) => turn.tool('read_file', { path: `${n}.txt` }))
const request = { system: 'You help.', tools: offeredToolDefs([], 'full') }

/** The time that each turn of a run takes this process, and the conversation at its end. */
async function wholeRun(workspace: string): Promise<{ messages: ProviderMessage[]; spent: number[] }> {
  const server = await spawnModelServer(script)
  const spent: number[] = []
  const lap = stopwatch()
  const sink = createRunSink({ send: (event) => event.type === 'tool_result' && spent.push(lap()) })
  const { run } = testRun({ url: server.url, workspace, sink })
  const { ctx } = toolContext(workspace, { sessionId: run.params.sessionId })
  const messages = [{ role: 'user' as const, text: 'Read them all.' }]
  const result = await agentLoop(run, { ...request, messages, ctx, maxTurns: TURNS })
  await server.close()
  if (run.counters.toolFailures > 0) throw new Error(JSON.stringify(result.messages.at(-1)))
  return { messages: result.messages, spent }
}

/** The same model calls without an engine around them. */
async function requestsAlone(messages: readonly ProviderMessage[]): Promise<number[]> {
  const server = await spawnModelServer(script)
  const { signal } = new AbortController()
  const spent: number[] = []
  for (let n = 0; n < TURNS; n++) {
    const lap = stopwatch()
    await streamTurn({
      ...request,
      model: { provider: 'custom', model: 'scripted-model' },
      baseUrl: server.url,
      messages: messages.slice(0, 1 + 2 * n),
      signal,
      onText() {},
      onToolUse() {},
    })
    spent.push(lap())
  }
  await server.close()
  return spent
}

/** Processor time since the last look, in milliseconds: the model's pace would hide ours on the clock. */
function stopwatch(): () => number {
  let before = process.cpuUsage()
  return () => {
    const { user, system } = process.cpuUsage(before)
    before = process.cpuUsage()
    return (user + system) / 1000
  }
}

/** The best of all rounds for each turn: what else the machine does only ever adds. */
const lower = (best: number[], spent: number[]) => best.map((ms, n) => Math.min(ms, spent[n] ?? ms))

const average = (values: readonly number[]) =>
  values.reduce((total, value) => total + value, 0) / values.length
