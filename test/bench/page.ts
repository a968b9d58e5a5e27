import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { APP_VERSION } from '../../shared/base/version.ts'
import { openProgram, type TestPage } from '../support/browser/index.ts'
import { startModelServer } from '../support/modelServer/index.ts'

const ROWS = 300
const DELTAS = 2000
const ROUNDS = 5

interface Round {
  seconds: number
  /** The longest time from one display frame to the next, in milliseconds. */
  longest: number
  /** The most that the deltas changed the store from one display frame to the next. */
  changes: number
}

/** What the window does while an answer streams into a long conversation. */
export default async function page() {
  const model = await startModelServer(() => ({ events: answer(), delayMs: 1 }))
  const program = await openProgram()
  try {
    await openConversation(program.page, join(program.home, 'project'), model.url)
    const rounds: Round[] = []
    for (let round = 0; round < ROUNDS; round++) rounds.push(await stream(program.page, round))
    // What else the machine has to do makes single frames late, but not the same ones in every round.
    const calmest = rounds.reduce((best, round) => (round.longest < best.longest ? round : best))
    const worst = Math.max(...rounds.map(({ longest }) => longest))
    return [
      {
        what: `${DELTAS} deltas in ${calmest.seconds.toFixed(1)} s, ${ROWS} rows: longest frame`,
        figure: `${calmest.longest.toFixed(0)} ms`,
        against: `at most 50 ms; the calmest of ${ROUNDS} rounds, ${worst.toFixed(0)} ms in the worst`,
      },
      {
        what: 'most changes of the store by them in a frame',
        figure: String(Math.max(...rounds.map(({ changes }) => changes))),
        against: 'at most 1',
      },
      { what: 'the first script, compressed', figure: `${firstScript()} KB`, against: 'at most 273 KB' },
    ]
  } finally {
    await program.end()
    await model.close()
  }
}

function firstScript(): number {
  const [, script = ''] = /<script type="module"[^>]* src="([^"]+)"/.exec(read('index.html').toString()) ?? []
  return Math.round(gzipSync(read(script)).length / 1000)
}

const read = (file: string): Buffer => readFileSync(join('dist/page', file))

/** Pieces come no faster than one a millisecond, so each holds two deltas. */
function answer(): string[] {
  const delta = (at: number) =>
    JSON.stringify({
      choices: [{ index: 0, delta: { content: at % 40 ? ` word${at}` : `\n\n**Part ${at}**` } }],
    })
  const deltas = Array.from({ length: DELTAS }, (_, at) => delta(at))
  const pieces = Array.from({ length: DELTAS / 2 }, (_, at) => deltas.slice(at * 2, at * 2 + 2))
  const last = { choices: [{ index: 0, delta: {}, finish_reason: 'stop' }] }
  return [...pieces.map((piece) => piece.join('\n\ndata: ')), JSON.stringify(last), '[DONE]']
}

async function openConversation(page: TestPage, folder: string, baseUrl: string): Promise<void> {
  mkdirSync(folder)
  const now = Date.now()
  const messages = Array.from({ length: ROWS }, (_, at) => ({
    id: `row${at}`,
    role: at % 2 ? 'assistant' : 'user',
    kind: 'text',
    content: at % 2 ? `Done: **${at}**\n\n- one\n- two\n\n\`\`\`ts\nconst a = ${at}\n\`\`\`` : `Task ${at}`,
    timestamp: now,
  }))
  const todos = [{ id: 'one', content: 'Write much', status: 'in_progress' }]
  const session = {
    id: 'long',
    title: 'Long',
    createdAt: now,
    updatedAt: now,
    workspace: folder,
    messages,
    todos,
  }
  const settings = {
    onboardingDone: true,
    lastSeenVersion: APP_VERSION,
    recentPaths: [folder],
    model: { provider: 'custom', model: 'm' },
    providers: { custom: { baseUrl } },
  }
  await page.evaluate(`varova.getSettings()
    .then((stored) => varova.saveSettings({ ...stored, ...${JSON.stringify(settings)} }))
    .then(() => varova.saveSession(${JSON.stringify(session)}))`)
  await page.session.send('Page.addScriptToEvaluateOnNewDocument', { source: NOTE_CHANGES })
  await page.evaluate('void (window.old = true)')
  page.session.tell('Page.reload')
  await page.until('!window.old && document.querySelector(".rail-btn") !== null')
  await page.click('.rail-btn')
  await page.click('.session-row')
  await page.click('.load-earlier')
  await page.until("document.querySelector('.load-earlier') === null")
  await page.click('.jump-latest')
  // The docks and the ring of the context window draw along with every run.
  await page.click('.composer-input')
  await page.type('/goal Write much')
  await page.press('Enter')
  await page.until("document.querySelector('.composer-input').value === ''")
}

/** Notes the display frame in which the store takes text up. It makes every new state with `Object.assign`. */
const NOTE_CHANGES = `
  const assign = Object.assign
  window.changes = []
  Object.assign = (target, ...sources) => {
    if (sources.at(-1)?.liveStreamChars) changes.push(document.timeline.currentTime)
    return assign(target, ...sources)
  }`

async function stream(page: TestPage, round: number): Promise<Round> {
  await page.click('.composer-input')
  await page.type(`Go ${round}`)
  await page.evaluate(noteFrames(round))
  await page.press('Enter')
  await page.until('window.whole')
  await page.until("document.querySelector('.run-pill.is-running') === null")
  const frames = await page.evaluate<number[]>('seen')
  const changes = await page.evaluate<number[]>('changes')
  const lengths = frames.slice(1).map((time, at) => time - (frames[at] ?? 0))
  return {
    seconds: lengths.reduce((sum, length) => sum + length, 0) / 1000,
    longest: Math.max(...lengths),
    // The last frame also has the end of the run in it.
    changes: Math.max(...frames.slice(0, -1).map((frame) => changes.filter((time) => time === frame).length)),
  }
}

/** Notes every display frame from the first words of the reply until it is whole. */
const noteFrames = (round: number) => `void (() => {
  window.seen = []
  window.whole = false
  const rows = document.querySelector('.transcript-rows')
  requestAnimationFrame(function frame(time) {
    const reply = rows.textContent.split('Go ${round}')[1] ?? ''
    window.whole = reply.includes('word${DELTAS - 1}')
    if (window.whole) return
    if (reply.includes('word1 ')) seen.push(time)
    requestAnimationFrame(frame)
  })
})()`
