/*
 * Opens the program twice, on a home with little in it and on one with much, and compares how long
 * each view takes to draw. The full home is also scrolled, and an answer streams in while
 * different views are open. `fill` writes the files before the program starts, the script in
 * `HELPERS` does the timing inside the page, and `visit` brings the numbers back. The session list
 * is measured last and without a window, on the files that the second visit left behind. So the
 * folder may go only when all of it is done.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { list } from '../../main/services/sessions/store.ts'
import type { MCPServerConfig } from '../../shared/mcp.ts'
import { openProgram, startWith, type TestPage } from '../support/browser/index.ts'
import { scriptedServer } from '../support/mcpServer.ts'
import { startModelServer, turn } from '../support/modelServer/index.ts'

const FEW = 5
/**
 * `visit` recognizes this very object, so a copy with the same numbers would skip scrolling and
 * streaming.
 */
const MANY = { sessions: 2000, skills: 300, prompts: 200, servers: 20 }
const ROUNDS = 3
/** What a conversation of a day takes on disk. */
const SESSION_BYTES = 127_000
/**
 * The words count from 0, so the last one is word1999, which `workOfAnswer` waits for.
 */
const PIECES = 2000

/** Shown once a page has drawn what its list holds. The others hold nothing that was filled here. */
const ROWS: Readonly<Record<string, string>> = {
  sessions: '[aria-posinset]',
  skills: '[aria-posinset]',
  prompts: '[aria-posinset]',
  mcp: '.mcp-card',
}
/** Those that read the open conversation. */
const READERS = ['usage', 'artifacts', 'signature']

/** What the pages cost with much to show, beside the same with little. */
export default async function pages() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-pages-'))
  try {
    const few = await visit(join(folder, 'few'), {
      sessions: FEW,
      skills: FEW,
      prompts: FEW,
      servers: FEW,
    })
    const home = join(folder, 'many')
    const many = await visit(home, MANY)
    // The views come from the page's own menu, with the sessions added in front, so a new entry
    // there gets a row without a change here.
    const views = Object.keys(many.drawn)
    return [
      await listing(join(home, '.config', 'VAVEDI')),
      ...views.map((view) => {
        const [time = 0, before = 0] = [many.drawn[view], few.drawn[view]]
        return {
          what: `${view}: from the click to what it shows`,
          figure: ms(time),
          against: `at most 100 ms; with ${FEW} of each ${ms(before)}, ${(time / before).toFixed(2)} of at most 1.30`,
        }
      }),
      ...Object.entries(many.scrolled).map(([view, longest]) => ({
        what: `${view}: longest frame while it scrolls`,
        figure: ms(longest),
        against: 'at most 50 ms',
      })),
      ...READERS.map((view) => ({
        what: `${view}: work of the page while ${PIECES} pieces arrive`,
        figure: ms(many.streamed[view] ?? 0),
        against: `with the home page open: ${ms(many.streamed.home ?? 0)}`,
      })),
    ]
  } finally {
    // Tries again when something in the folder is still busy or a directory isn't empty yet.
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
  }
}

const ms = (value: number): string => `${value.toFixed(0)} ms`

/** With the list of the last time at hand, as at every change of a conversation. */
async function listing(userData: string) {
  // Points the store in this process to the folder of the second visit, whose program has ended by
  // now.
  process.env.VAVEDI_TEST_USERDATA = userData
  try {
    // This call isn't timed; it gives the store its earlier list and yields the ids. `fill` names
    // each file after its id, so the paths follow from them.
    const paths = (await list(MANY.sessions)).map(({ id }) => join(userData, 'sessions', `${id}.json`))
    const listed = await bestOf(() => list(MANY.sessions))
    const looked = await bestOf(async () => {
      for (const path of paths) await stat(path)
    })
    return {
      what: `the list of ${paths.length} conversations`,
      figure: ms(listed),
      against: `a stat of each, one after another: ${ms(looked)}`,
    }
  } finally {
    delete process.env.VAVEDI_TEST_USERDATA
  }
}

/**
 * The shortest of the rounds, since other work on the machine can only add time. `await` also
 * takes work that returns no promise.
 */
async function bestOf(work: () => unknown): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  return Math.min(...times)
}

async function visit(home: string, counts: typeof MANY) {
  const workspace = join(home, 'project')
  mkdirSync(workspace, { recursive: true })
  // The files have to lie there before the program opens on this home.
  fill(join(home, '.config', 'VAVEDI'), workspace, counts)
  const model = await startModelServer(() =>
    turn.text(Array.from({ length: PIECES }, (_, at) => ` word${at}`)),
  )
  const program = await openProgram({ home })
  const { page } = program
  try {
    await startWith(page, {
      recentPaths: [workspace],
      model: { provider: 'custom', model: 'm' },
      providers: { custom: { baseUrl: model.url } },
      mcpServers: servers(counts.servers),
    })
    // Puts `show`, `drawAll` and `scroll` on the window for the calls below and for
    // `workOfAnswer`; they are gone if the page is loaded anew.
    await page.evaluate(HELPERS)
    const drawn = await page.evaluate<Record<string, number>>(`drawAll(${JSON.stringify(ROWS)}, ${ROUNDS})`)
    const scrolled: Record<string, number> = {}
    const streamed: Record<string, number> = {}
    // The small home serves just as the measure for drawing, so its two other records stay empty.
    if (counts === MANY) {
      for (const view of ['sessions', 'skills', 'prompts'])
        scrolled[view] = await page.evaluate<number>(`scroll('${view}', ${ROUNDS})`)
      // The home page goes first and is what the readers are compared with.
      for (const view of ['home', ...READERS]) streamed[view] = await workOfAnswer(page, view)
    }
    return { drawn, scrolled, streamed }
  } finally {
    await program.end()
    await model.close()
  }
}

function fill(userData: string, workspace: string, counts: typeof MANY): void {
  const now = Date.now()
  mkdirSync(join(userData, 'sessions'), { recursive: true })
  // Five bytes a word: 127,000 / 5 = 25,400 repeats give the wanted size, to which the JSON around
  // it adds a little.
  const said = 'word '.repeat(SESSION_BYTES / 5)
  for (let at = 0; at < counts.sessions; at++) {
    // One hour between neighbours, so no two share a time and the order is plain: s0 is the
    // newest, s1999 is 1999 hours old.
    const time = now - at * 3_600_000
    const messages = [{ id: 'a', role: 'user', content: said, timestamp: time }]
    const times = { createdAt: time, updatedAt: time }
    const session = { id: `s${at}`, title: `Conversation ${at}`, ...times, workspace, messages, todos: [] }
    writeFileSync(join(userData, 'sessions', `s${at}.json`), JSON.stringify(session))
  }
  for (let at = 0; at < counts.skills; at++) {
    const skill = join(userData, 'skills', `skill-${at}`)
    mkdirSync(skill, { recursive: true })
    writeFileSync(
      join(skill, 'SKILL.md'),
      `---\nname: Skill ${at}\ndescription: Does it ${at}\n---\nDo it.\n`,
    )
  }
  const prompts = Array.from({ length: counts.prompts }, (_, at) => ({
    id: `p${at}`,
    name: `Prompt ${at}`,
    text: 'Look at {{file}}.',
    createdAt: now,
    updatedAt: now,
  }))
  writeFileSync(join(userData, 'prompts.json'), JSON.stringify({ prompts }))
}

/** One that never answers, and others that are switched off: they would take the machine, not the page. */
const servers = (count: number): MCPServerConfig[] =>
  Array.from({ length: count }, (_, at) =>
    scriptedServer(() => true, { id: `server${at}`, name: `Server ${at}`, enabled: at === 0 }),
  )

/** How long scripts, styles and layout take until an answer is whole, the first of its conversation. */
async function workOfAnswer(page: TestPage, view: string): Promise<number> {
  const { session, evaluate, until } = page
  // The metrics are collected only after this, so it comes before the first reading.
  await session.send('Performance.enable', {})
  // The browser gives running totals in seconds. The three parts are added up in milliseconds:
  // 0.2, 0.05 and 0.03 give 280. One reading says little; the caller takes the difference of two.
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    const parts = ['ScriptDuration', 'LayoutDuration', 'RecalcStyleDuration']
    return metrics.reduce((sum, { name, value }) => (parts.includes(name) ? sum + value * 1000 : sum), 0)
  }
  // Every measurement gets a conversation of its own, so earlier answers don't add to the work.
  await page.press('Control+N')
  // Until the old answer has left the chat, its last word would end the wait further down at once.
  await until(`!document.querySelector('.chat').textContent.includes('word')`)
  await evaluate(`show('${view}')`)
  await page.click('.composer-input')
  await page.type('Tell me a story')
  // Read after the view is drawn and the question typed, so neither counts.
  const before = await worked()
  await page.press('Enter')
  // The chat is asked for the last word even while another view is open, so its text has to stay
  // in the document.
  await until(`document.querySelector('.chat').textContent.includes(' word${PIECES - 1}')`)
  return (await worked()) - before
}

/**
 * Runs inside the page. `show` starts its clock after the menu is unfolded and stops one frame
 * after the wanted rows exist; it has no time limit, so a view needs a `.page-head` or a fitting
 * entry in `ROWS`. `drawAll` returns to the home page before each visit and drops the first of its
 * rounds + 1 times. `scroll` climbs from a row to the element that really scrolls, then moves it
 * 60 times by 400 pixels, one step a frame, and takes the lowest of the rounds' worst frames.
 */
const HELPERS = `
  const frame = () => new Promise(requestAnimationFrame)
  const rest = (time) => new Promise((done) => setTimeout(done, time))
  const rails = () => [...document.querySelectorAll('.rail-btn')]
  const railNamed = (name) => rails().find((button) => button.getAttribute('aria-label') === name)

  /** The button that leads to a view; it may stand in a menu that has to be unfolded first. */
  async function buttonOf(view) {
    if (view === 'home') return railNamed('Home')
    if (view === 'sessions') return railNamed('Sessions')
    railNamed('More views').click()
    await frame()
    return document.querySelector('[data-testid="rail-more-' + view + '"]')
  }

  window.show = async (view, rows = '.page-head') => {
    const button = await buttonOf(view)
    const start = performance.now()
    button.click()
    if (view !== 'home') while (!document.querySelector('.stage-body ' + rows)) await frame()
    await frame()
    return performance.now() - start
  }

  /** The best of some rounds for each view of the rail. The first one, which fetches its script, doesn't count. */
  window.drawAll = async (rows, rounds) => {
    railNamed('More views').click()
    await frame()
    const more = [...document.querySelectorAll('[data-testid^="rail-more-"]')]
    const views = ['sessions', ...more.map(({ dataset }) => dataset.testid.replace('rail-more-', ''))]
    railNamed('More views').click()
    const times = {}
    for (const view of views) {
      const seen = []
      for (let round = 0; round <= rounds; round++) {
        await show('home')
        await rest(150)
        seen.push(await show(view, rows[view]))
        // What a list still asks for must not arrive while the next page is drawn.
        await rest(rows[view] ? 700 : 150)
      }
      times[view] = Math.min(...seen.slice(1))
    }
    return times
  }

  /** The longest frame of the calmest round: what else the machine has to do doesn't come in every one. */
  window.scroll = async (view, rounds) => {
    await show(view, '[aria-posinset]')
    await rest(500)
    let place = document.querySelector('.stage-body [aria-posinset]')
    while (place.scrollHeight <= place.clientHeight || getComputedStyle(place).overflowY === 'visible')
      place = place.parentElement
    const longest = []
    for (let round = 0; round < rounds; round++) {
      place.scrollTop = 0
      await rest(200)
      let worst = 0
      let last = await frame()
      for (let step = 0; step < 60; step++) {
        place.scrollTop += 400
        const now = await frame()
        worst = Math.max(worst, now - last)
        last = now
      }
      longest.push(worst)
    }
    return Math.min(...longest)
  }
`
