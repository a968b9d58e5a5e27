/*
 * Measures what four kinds of work from outside cost: a request to the control API, a run with and
 * without followers, a scheduler tick with nothing due, and the phone page. The program's parts
 * work on a temporary user data folder, and a scripted model server speaks the replies. Settings
 * are saved before the API starts, since the runs need the model they name and the clients need
 * the address and token the API gives back. The measurements follow one another, so they don't
 * disturb each other. Limits are only text in the rows; nothing here enforces them.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { Agent, createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { freePort } from '../../main/agent/code/debug/adapters.ts'
import { apiServerHandlers, stopApiServer } from '../../main/entries/api/server.ts'
import { phonePage } from '../../main/entries/remote/phone/page.ts'
import { startOutsideRun } from '../../main/entries/runs/start.ts'
import { tick } from '../../main/entries/schedule/fire.ts'
import { loadSchedule, MAX_JOBS, storePath } from '../../main/entries/schedule/store.ts'
import { saveSettings } from '../../main/services/settings/store.ts'
import type { ApiServerStatus } from '../../shared/remote.ts'
import { DEFAULT_SETTINGS } from '../../shared/settings/settings.ts'
import { spawnModelServer } from '../support/modelServer/spawn.ts'
import { turn } from '../support/modelServer/turn.ts'
import { median, time as timed } from '../support/timing.ts'

/** Together with the clients below no more than a minute allows. */
const REQUESTS = 50
const ROUNDS = 5
const FOLLOWERS = 10
/** They come several times as fast as any model speaks. */
const WORDS = 1000

/** What scripts, jobs and the phone cost the program. */
export default async function outside() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-outside-'))
  process.env.VAVEDI_TEST_USERDATA = folder
  // One reply for each run that `followed` starts: a first one that doesn't count, then two in
  // each round, so 2 * 5 + 1 = 11. Another run added there needs another reply here.
  const model = await spawnModelServer(
    Array.from({ length: 2 * ROUNDS + 1 }, () =>
      turn.text(Array<string>(WORDS).fill('word '), { delayMs: 1 }),
    ),
  )
  try {
    saveSettings({
      ...DEFAULT_SETTINGS,
      recentPaths: [folder],
      providers: { custom: { baseUrl: model.url } },
      model: { provider: 'custom', model: 'scripted-model' },
    })
    const api = await startApi()
    return [await health(api), await followed(api), quietTick(), phoneSize()]
  } finally {
    // The server and the model end while the folder and the variable that names it still exist;
    // both go last.
    await stopApiServer()
    await model.close()
    delete process.env.VAVEDI_TEST_USERDATA
    rmSync(folder, { recursive: true, force: true })
  }
}

async function startApi(): Promise<ApiServerStatus> {
  const status = await apiServerHandlers.apiServerSet?.({ enabled: true, port: await freePort() })
  if (!status?.running) throw new Error(`The control API does not run: ${status?.error}`)
  return status
}

async function health({ port, token }: ApiServerStatus) {
  // Connections are kept and used again, so the median is that of a request and not of a new
  // connection.
  const agent = new Agent({ keepAlive: true })
  const ask = (at: number) =>
    new Promise<string>((resolve, reject) => {
      const headers = { Authorization: `Bearer ${token}` }
      request({ host: '127.0.0.1', port: at, path: '/health', agent, headers }, async (response) => {
        let text = ''
        for await (const piece of response) text += piece
        resolve(text)
      })
        .on('error', reject)
        .end()
    })
  // This first answer isn't timed. Its text becomes the body of the bare server, so both send the
  // same content.
  const text = await ask(port)
  const bare = createServer((_, response) =>
    response.writeHead(200, { 'Content-Type': 'application/json' }).end(text),
  ).listen(0, '127.0.0.1')
  await once(bare, 'listening')
  const { port: barePort } = bare.address() as AddressInfo
  const times = { ours: [] as number[], bare: [] as number[] }
  // Alternately, so that a busy machine slows both.
  for (let n = 0; n < REQUESTS; n++) {
    times.ours.push(await timed(() => ask(port)))
    times.bare.push(await timed(() => ask(barePort)))
  }
  // Closes the idle connections that the agent still holds, which would otherwise outlive the
  // measurement.
  agent.destroy()
  bare.close()
  const [ours, theirs] = [median(times.ours), median(times.bare)]
  return {
    what: 'GET /health',
    figure: `${ours.toFixed(2)} ms`,
    against: `a bare server: ${theirs.toFixed(2)} ms: ${(ours / theirs).toFixed(1)} times as long (at most 2)`,
  }
}

async function followed(api: ApiServerStatus) {
  // A run whose time is dropped, so that what happens only at the first one falls on neither side.
  await wholeRun(api, 0)
  const times = { alone: [] as number[], followed: [] as number[] }
  for (let round = 0; round < ROUNDS; round++) {
    times.alone.push(await wholeRun(api, 0))
    times.followed.push(await wholeRun(api, FOLLOWERS))
  }
  const [alone, withAll] = [median(times.alone), median(times.followed)]
  return {
    what: `a run of ${WORDS} words that ${FOLLOWERS} clients follow`,
    figure: `${withAll.toFixed(0)} ms`,
    against: `nobody follows: ${alone.toFixed(0)} ms: ${(withAll / alone).toFixed(2)} times as long (at most 1.1)`,
  }
}

/** The time that a run takes. Its clients are a process of their own, which is there before. */
async function wholeRun({ baseUrl, token }: ApiServerStatus, clients: number): Promise<number> {
  // The shell waits for a line with the run's id and puts it into the address, which stands there
  // once for each client. With `exec`, curl takes the place of the shell, so the exit awaited
  // below is curl's own.
  const follow = `read id; exec curl -sNZ --parallel-immediate -H "Authorization: Bearer ${token}" ${`${baseUrl}/events?runId=$id `.repeat(clients)}`
  // Without clients a shell still starts, reads the id and ends, so both kinds of run pay for a
  // process.
  const curl = spawn('sh', ['-c', clients > 0 ? follow : 'read id'], { stdio: ['pipe', 'ignore', 'ignore'] })
  const gone = once(curl, 'exit')
  const { id, run } = startOutsideRun('Say it')
  // The clock starts before the id is sent, so the clients connect within the measured time.
  const time = timed(() => run.returned)
  curl.stdin.end(`${id}\n`)
  // The run and its clients must both be over before the next round, or they would slow it.
  await Promise.all([run.end, gone])
  return time
}

/** None of the jobs is due, and each has to be looked for in all of the past that counts. */
function quietTick() {
  const now = Date.now()
  // Three weekdays on from today, so it can't be today: on a Friday (5 + 3) % 7 gives 1, a Monday.
  const farDay = (new Date(now).getDay() + 3) % 7
  // Minutes and hours differ from job to job: number 61 gets minute 1 and hour 13. With
  // `createdAt` at 0, the past to be looked through isn't cut short by a recent creation.
  const jobs = Array.from({ length: MAX_JOBS }, (_, n) => ({
    id: `${n}`,
    prompt: 'Look',
    workspace: '/',
    cron: `${n % 60} ${n % 24} * * ${farDay}`,
    createdAt: 0,
  }))
  writeFileSync(storePath(), JSON.stringify(jobs))
  loadSchedule(now)
  // All eleven ticks get the same `now`, the one the schedule was loaded with, so no job becomes
  // due between them.
  const times = Array.from({ length: 11 }, () => {
    const start = performance.now()
    tick(now)
    return performance.now() - start
  })
  return {
    what: `a tick over ${MAX_JOBS} jobs that are not due`,
    figure: `${median(times).toFixed(1)} ms`,
    against: 'at most 10 ms',
  }
}

function phoneSize() {
  // Counts bytes in UTF-8 and not characters, as the page would be sent.
  const size = Buffer.byteLength(phonePage().html)
  return { what: 'the page on the phone', figure: `${(size / 1024).toFixed(1)} KB`, against: 'at most 30 KB' }
}
