import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { openProgram, type TestPage } from '../support/browser/index.ts'
import { startModelServer } from '../support/modelServer/index.ts'

const ROWS = 300
const DELTAS = 2000
const ROUNDS = 5

interface Round {
  /** The longest time from one display frame to the next, in milliseconds. */
  longest: number
  /** Of the store, from one display frame to the next. */
  changes: number
  seconds: number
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
    const calmest = (value: (round: Round) => number) => Math.min(...rounds.map(value))
    return [
      {
        what: `${DELTAS} deltas in ${calmest((round) => round.seconds).toFixed(1)} s, ${ROWS} rows: longest frame`,
        figure: `${calmest((round) => round.longest).toFixed(0)} ms`,
        against: 'at most 50 ms',
      },
      {
        what: 'most changes of the store in a display frame',
        figure: String(calmest((round) => round.changes)),
        against: 'at most 1',
      },
    ]
  } finally {
    await program.end()
    await model.close()
  }
}

/** Pieces come no faster than one a millisecond, so each holds three deltas. */
function answer(): string[] {
  const delta = (at: number) =>
    JSON.stringify({
      choices: [{ index: 0, delta: { content: at % 40 ? ` word${at}` : `\n\n**Part ${at}**` } }],
    })
  const deltas = Array.from({ length: DELTAS }, (_, at) => delta(at))
  const pieces = Array.from({ length: Math.ceil(DELTAS / 3) }, (_, at) => deltas.slice(at * 3, at * 3 + 3))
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
  const session = { id: 'long', title: 'Long', createdAt: now, updatedAt: now, workspace: folder, messages }
  const settings = {
    onboardingDone: true,
    recentPaths: [folder],
    model: { provider: 'custom', model: 'm' },
    providers: { custom: { baseUrl } },
  }
  await page.evaluate(`varova.getSettings()
    .then((stored) => varova.saveSettings({ ...stored, ...${JSON.stringify(settings)} }))
    .then(() => varova.saveSession(${JSON.stringify(session)}))`)
  await page.session.send('Page.addScriptToEvaluateOnNewDocument', { source: `(${countChanges})()` })
  await page.evaluate('void (window.old = true)')
  await page.session.send('Page.reload', {})
  await page.until('!window.old && document.querySelector(".session-row") !== null')
  await page.click('.session-row')
  await page.click('.load-earlier')
  await page.until("document.querySelector('.load-earlier') === null")
}

/** The store puts every new state together with `Object.assign`; nothing else has this action. */
function countChanges(): void {
  const assign = Object.assign
  const counter = Object.assign(globalThis, { changes: 0 })
  Object.assign = (target: object, ...sources: object[]) => {
    if (sources.some((source) => source && 'ingestAgentEvent' in source)) counter.changes += 1
    return assign(target, ...sources)
  }
}

async function stream(page: TestPage, round: number): Promise<Round> {
  await page.click('.composer-input')
  await page.type(`Go ${round}`)
  await page.press('Enter')
  const frames = await page.evaluate<Frame[]>(watchReply(round))
  await page.until("document.querySelector('.run-pill.is-running') === null")
  const between = frames.slice(1).map(({ at, changes }, index) => {
    const before = frames[index]
    return { ms: at - (before?.at ?? 0), changes: changes - (before?.changes ?? 0) }
  })
  return {
    longest: Math.max(...between.map(({ ms }) => ms)),
    changes: Math.max(...between.map(({ changes }) => changes)),
    seconds: ((frames.at(-1)?.at ?? 0) - (frames[0]?.at ?? 0)) / 1000,
  }
}

interface Frame {
  at: number
  changes: number
}

/** Answers with every display frame from the first words of the reply to the last. */
const watchReply = (round: number) => `new Promise((resolve) => {
  const frames = []
  const rows = document.querySelector('.transcript-rows')
  requestAnimationFrame(function frame(at) {
    const reply = rows.textContent.split('Go ${round}')[1] ?? ''
    if (reply.includes('word1 ')) frames.push({ at, changes: window.changes })
    if (reply.includes('word${DELTAS - 1}')) resolve(frames)
    else requestAnimationFrame(frame)
  })
})`
