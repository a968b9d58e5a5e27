import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { ChatMessage } from '../../shared/session.ts'
import { openProgram, startWith, type TestPage } from '../support/browser/index.ts'

const ROWS = 5000
const ROUNDS = 5

/** How long the window takes to open a long conversation, and how evenly it scrolls there. */
export default async function transcript() {
  const program = await openProgram()
  const { page, home } = program
  try {
    const folder = join(home, 'project')
    mkdirSync(folder)
    await page.evaluate(`varova.saveSession(${JSON.stringify(conversation(folder))})`)
    await startWith(page, { recentPaths: [folder] })
    await page.evaluate(`(${lengthen})(${ROWS})`)

    const opened: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      await page.click('.home-actions button')
      await page.until('document.querySelector(".load-earlier") === null')
      opened.push(await page.evaluate(OPEN))
    }
    const newest = await scroll(page)
    await page.click('.load-earlier')
    await page.click('.load-earlier')
    const more = await scroll(page)
    return [
      {
        what: `opening ${ROWS} rows`,
        figure: `${least(opened)} ms`,
        against: `at most 300 ms; ${worstOf(opened)}`,
      },
      {
        what: 'scrolling the newest 100: longest frame',
        figure: `${least(newest)} ms`,
        against: `at most 50 ms; ${worstOf(newest)}`,
      },
      {
        what: 'scrolling 500: longest frame',
        figure: `${least(more)} ms`,
        against: `at most 50 ms; ${worstOf(more)}`,
      },
    ]
  } finally {
    await program.end()
  }
}

/** What else the machine has to do makes single frames late, but not the same ones in every round. */
const least = (times: number[]): number => Math.round(Math.min(...times))
const worstOf = (times: number[]): string =>
  `the calmest of ${ROUNDS} rounds, ${Math.round(Math.max(...times))} ms in the worst`

/** As many rows as are kept on the disk: questions, calls with their results, and answers with all that text can hold. */
function conversation(workspace: string) {
  const timestamp = Date.now()
  const turns = Array.from({ length: 125 }, (_, at): Omit<ChatMessage, 'id' | 'timestamp'>[] => [
    { role: 'user', content: `Task ${at}` },
    {
      role: 'tool',
      kind: 'tool_call',
      toolName: 'run_command',
      toolCallId: `${at}`,
      content: '{"command":"npm test"}',
    },
    {
      role: 'tool',
      kind: 'tool_result',
      toolCallId: `${at}`,
      content: 'ok\n'.repeat(at % 20),
      resultOk: at % 5 > 0,
    },
    {
      role: 'assistant',
      content: `Done: **${at}**\n\n- one\n- two\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n\`\`\`ts\nconst a = ${at}\n\`\`\``,
    },
  ])
  const messages = turns.flat().map((row, at) => ({ ...row, id: `row${at}`, timestamp }))
  return { id: 'long', title: 'Long', createdAt: timestamp, updatedAt: timestamp, workspace, messages }
}

/** A conversation grows longer than what is kept of it. Here it comes from the disk as long as it had become. */
function lengthen(rows: number): void {
  const parse = JSON.parse
  JSON.parse = (text) => {
    const value = parse(text)
    const record = Array.isArray(value)
      ? value.flat().find((one) => one?.id === 'long' && one.messages)
      : null
    if (!record) return value
    const stored = record.messages
    record.messages = Array.from({ length: rows }, (_, at) => {
      const row = stored[at % stored.length]
      const copy = Math.floor(at / stored.length)
      return {
        ...row,
        id: `${copy}-${row.id}`,
        ...(row.toolCallId && { toolCallId: `${copy}-${row.toolCallId}` }),
      }
    })
    return value
  }
}

/** From the click to the picture on the screen, in milliseconds. */
const OPEN = `new Promise((resolve) => {
  const start = performance.now()
  document.querySelector('.session-row').click()
  requestAnimationFrame(function look() {
    if (!document.querySelector('.load-earlier')) requestAnimationFrame(look)
    else requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)))
  })
})`

/** From the end to the top of what is mounted, at the pace of a quick hand. */
async function scroll(page: TestPage): Promise<number[]> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) times.push(await page.evaluate(SCROLL))
  return times
}

const SCROLL = `new Promise((resolve) => {
  const box = document.querySelector('.transcript-scroll')
  box.scrollTop = box.scrollHeight
  let last = 0
  let longest = 0
  requestAnimationFrame(function frame(now) {
    if (last) longest = Math.max(longest, now - last)
    last = now
    box.scrollTop -= 250
    if (box.scrollTop > 0) requestAnimationFrame(frame)
    else resolve(longest)
  })
})`
