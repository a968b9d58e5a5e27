/*
 * Takes a tool server from being added to being ended, with a scripted model in place of a real
 * one. The program saves two servers, reloads its page, and lets the agent read a file through one
 * of them after an approval. The other, `stubborn`, offers no tools and ignores SIGTERM. It leaves
 * its process id in a file, by which the test checks after the end that it is gone.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openProgram, startWith } from './support/browser/index.ts'
import { filesystemServer, scriptedServer } from './support/mcpServer.ts'
import { startModelServer, turn } from './support/modelServer/index.ts'
import { tempFolder } from './support/tempFolder.ts'

/** Wants to live on when it is asked to end, and leaves its process id where it is told to. */
const stubborn = scriptedServer(({ id, method }, { answer }) => {
  if (id === undefined || method === 'initialize') return
  // The process id is written last, so whoever finds the file knows that SIGTERM is already
  // ignored and that the timer keeps the process alive.
  if (method === 'tools/list') {
    process.on('SIGTERM', () => {})
    setInterval(() => {}, 1000)
    process.getBuiltinModule('node:fs').writeFileSync(process.env.PID_FILE ?? '', `${process.pid}`)
  }
  answer({ tools: [] })
})

test('the agent reads a file through a server that was added a moment ago, and quitting ends all servers', async () => {
  const folder = join(tempFolder(), 'project')
  mkdirSync(folder)
  const notes = join(folder, 'notes.txt')
  writeFileSync(notes, 'The lamp is green.')
  const pidFile = join(tempFolder(), 'pid')
  // The turns are played in order: the first request gets the tool call, the next one the closing
  // text.
  const model = await startModelServer([
    turn.tool('mcp__filesystem__read_text_file', { path: notes }),
    turn.text('It says that the lamp is green.'),
  ])
  const { page, end } = await openProgram()
  try {
    await startWith(page, {
      recentPaths: [folder],
      model: { provider: 'custom', model: 'scripted-model' },
      providers: { custom: { baseUrl: model.url } },
    })
    for (const server of [filesystemServer(), { ...stubborn, env: { PID_FILE: pidFile } }])
      expect(await page.evaluate(`varova.mcpServerSave(${JSON.stringify(server)})`)).toEqual({ ok: true })
    // Marks the old document. After the reload the mark is gone, so the wait below cannot be met
    // by the page from before.
    await page.evaluate('void (window.old = true)')
    page.session.tell('Page.reload')
    await page.until(
      `!window.old && document.querySelector('.statusbar')?.textContent.includes('MCP tools · 14')`,
    )

    await page.click('.composer-input')
    await page.type('Use Filesystem to read notes.txt')
    await page.press('Enter')
    const detail = await page.until<string>(`document.querySelector('.approval-detail')?.textContent`)
    expect(detail).toContain('Filesystem → read_text_file')
    expect(detail).toContain(notes)
    await page.click('.approval-button[data-action="allow"]')
    await page.until(`document.querySelector('.transcript').textContent.includes('the lamp is green')`)
    // The scripted answer says `the lamp` in small letters, so this text with its capital can only
    // come from the file.
    expect(JSON.stringify(model.requests.at(-1))).toContain('The lamp is green.')
  } finally {
    // Runs after a failure too, so that no server outlives the test.
    await end()
    await model.close()
  }
  const pid = Number(readFileSync(pidFile, 'utf8'))
  // Signal 0 sends nothing and only asks whether the process exists. `ESRCH` means that it does
  // not.
  expect(() => process.kill(pid, 0)).toThrow('ESRCH')
})
