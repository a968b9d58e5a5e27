import { watch } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { openProgram, type Program, startWith, type TestPage } from '../support/browser/index.ts'
import { median } from '../support/timing.ts'

const ROUNDS = 12
const LETTERS = 200
const LISTENED_S = 12

/** What the settings cost: to open them, to write in them, to look at a page that follows the machine, and closed. */
export default async function settingsDialog() {
  const program = await openProgram()
  const { page } = program
  try {
    await startWith(page, { recentPaths: [program.home] })
    await page.evaluate(NOTE_REQUESTS)
    const before = await requestsIn(page, LISTENED_S)
    const { all, eight } = await openingTimes(page)
    const writes = await writesOfMemory(program)
    await open(page, 'privacy')
    const looking = await requestsIn(page, LISTENED_S)
    await close(page)
    const closed = await requestsIn(page, LISTENED_S)
    return [
      {
        what: 'opening the settings',
        figure: `${all.toFixed(0)} ms`,
        against: `at most 1.1 times ${eight.toFixed(0)} ms, with eight of the names drawn`,
      },
      {
        what: `writes of settings.json for ${LETTERS} letters`,
        figure: String(writes),
        against: 'at most 5',
      },
      {
        what: `privacy page: questions for the status in ${LISTENED_S} s`,
        figure: String(looking.filter((channel) => channel.endsWith('sec:status')).length),
        against: `at most ${LISTENED_S / 6 + 1}, with the one on opening`,
      },
      {
        what: `closed again: requests in ${LISTENED_S} s`,
        figure: String(closed.length),
        against: `before it was opened: ${before.length}`,
      },
    ]
  } finally {
    await program.end()
  }
}

/** Every request to the main half is written as JSON: its number, its channel and what goes with it. */
const NOTE_REQUESTS = `void (() => {
  const { stringify } = JSON
  window.requests = []
  JSON.stringify = (value, ...more) => {
    if (typeof value?.[1] === 'string' && value[1].startsWith('plm:')) requests.push(value[1])
    return stringify(value, ...more)
  }
})()`

async function requestsIn(page: TestPage, seconds: number): Promise<string[]> {
  await page.evaluate('void (requests = [])')
  await sleep(seconds * 1000)
  return page.evaluate('requests')
}

async function open(page: TestPage, section: string): Promise<void> {
  await page.evaluate(
    `void dispatchEvent(new CustomEvent('varova:open-settings', { detail: { section: '${section}' } }))`,
  )
  await page.until(`document.querySelector('.section-list [aria-current]') !== null`)
}

async function close(page: TestPage): Promise<void> {
  await page.press('Escape')
  await page.until(`document.querySelector('.settings') === null`)
}

/** The median with all names and with eight, in turns: what else the machine does makes both late. */
async function openingTimes(page: TestPage): Promise<{ all: number; eight: number }> {
  await page.evaluate(`void document.head.appendChild(Object.assign(document.createElement('style'), {
    textContent: '.only-eight .section-list > button:nth-of-type(n + 9) { display: none }',
  }))`)
  const times = { all: [] as number[], eight: [] as number[] }
  for (let round = 0; round < ROUNDS; round += 1) {
    const names = round % 2 ? 'eight' : 'all'
    await page.evaluate(`void document.body.classList.toggle('only-eight', ${names === 'eight'})`)
    times[names].push(await page.evaluate<number>(OPEN))
    await close(page)
  }
  return { all: median(times.all), eight: median(times.eight) }
}

/** Milliseconds until the display frame after the one that has drawn the dialog. */
const OPEN = `new Promise((resolve) => {
  const start = performance.now()
  dispatchEvent(new CustomEvent('varova:open-settings', { detail: { section: 'general' } }))
  requestAnimationFrame(function frame() {
    if (!document.querySelector('.section-list')) return requestAnimationFrame(frame)
    requestAnimationFrame(() => resolve(performance.now() - start))
  })
})`

async function writesOfMemory({ page, userData }: Program): Promise<number> {
  await open(page, 'memory')
  await page.click('.set-area textarea')
  let writes = 0
  // A whole file takes the place of the old one, which is told as a new name.
  const watcher = watch(userData, (kind, name) => {
    if (kind === 'rename' && name === 'settings.json') writes += 1
  })
  try {
    for (let letter = 0; letter < LETTERS; letter += 1) await page.type('a')
    await close(page)
    await sleep(1000)
    return writes
  } finally {
    watcher.close()
  }
}
