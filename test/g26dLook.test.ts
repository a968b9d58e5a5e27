/*
 * Walks through six settings pages, fills them with made-up data and prints and photographs the
 * result for a person to judge; it asserts nothing. The first half works in the page itself: a
 * command in a terminal, a switch, a text field and a message. The second writes files straight
 * into the program's folders and opens a page again to show them. At the end `shots` goes through
 * all of `PAGES` in Arabic, with a light theme and a narrow window.
 */
import { existsSync, mkdirSync, writeFileSync, readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { test } from 'vitest'
import { workspaceHashKey } from '../main/services/approvals/ruleFiles.ts'
import { openProgram, startWith } from './support/browser/index.ts'

const PAGES = ['privacy', 'approvals', 'evidence', 'feedback', 'updates', 'logs']

test('look', { timeout: 400_000 }, async () => {
  const program = await openProgram()
  const { page, home } = program
  const size = (width: number, height: number) =>
    page.session.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false })
  // When another section is already open, `.set-page` is there at once and the wait ends too
  // early, so the pause gives the new section its time.
  const open = async (section: string) => {
    await page.evaluate(`dispatchEvent(new CustomEvent('varova:open-settings', { detail: { section: '${section}' } }))`)
    await page.until(`document.querySelector('.set-page') !== null`)
    await sleep(900)
  }
  const shots = async (name: string) => {
    for (const section of PAGES) {
      await open(section)
      // Measures how far the first card lies below the dialog's top, how tall it is, and whether
      // the page is wider than its frame; true for the last means that it scrolls sideways.
      const m = await page.evaluate(`(() => { const top = document.querySelector('.modal:has(.settings)').getBoundingClientRect().top; const c = document.querySelector('.set-page .set-card').getBoundingClientRect(); return [Math.round(c.top - top), Math.round(c.height), document.querySelector('.settings-scroll').scrollWidth > document.querySelector('.settings-scroll').clientWidth] })()`)
      console.log(name, section, JSON.stringify(m))
      await page.screenshot(`/tmp/g26d/${name}-${section}.png`)
    }
  }
  mkdirSync('/tmp/g26d', { recursive: true })
  try {
    const folder = join(home, 'project')
    mkdirSync(folder)
    await startWith(page, { recentPaths: [folder], theme: 'obsidian' })
    await size(1480, 920)
    await open('privacy')
    await page.evaluate(`varova.termCreate('${folder}').then((id) => varova.termExec(id, 'sudo apt update'))`)
    // The terminal command is not awaited to its end; the step goes on once the second row has
    // counted to 1.
    await page.until(`document.querySelector('.gate-row:nth-of-type(2) .gate-value')?.textContent === '1'`)
    console.log('tally', await page.evaluate(`document.querySelector('.gate').innerText`))
    await page.screenshot('/tmp/g26d/blocked.png')
    await page.evaluate(`[...document.querySelectorAll('.set-page [role=radio]')].find((b) => b.textContent === 'OFF').click()`)
    await sleep(300)
    console.log('guard', await page.evaluate(`document.querySelector('.set-page [role=radio][aria-checked=true]').textContent + ' ' + document.querySelector('.gate .chip').textContent`))
    await open('updates')
    await page.click('.set-page input.set-text')
    // A click on the heading takes the focus out of the field. The line printed below then shows
    // the stored setting next to what the field holds.
    await page.click('.set-page h2')
    await sleep(300)
    console.log('feed', await page.evaluate(`varova.getSettings().then((s) => JSON.stringify(s.updates) + document.querySelector('.set-page input.set-text').value)`))
    await page.click('.updates-actions .btn-primary')
    await sleep(1500)
    await page.screenshot('/tmp/g26d/checked.png')
    await open('feedback')
    await page.click('.compose textarea')
    await page.type('More light, please')
    await page.click('.compose .btn-primary')
    await sleep(500)
    await page.screenshot('/tmp/g26d/sent.png')
    console.log('folder', await page.evaluate(`varova.feedbackOpenFolder().then(JSON.stringify)`))
    // The path is asked of the program, so the data lands where the program itself looks for it.
    const file = (await page.evaluate('varova.approvalsList().then((l) => l.file)')) as string
    const rule = (command: string, ts = Date.now()) => ({ command, ts })
    // Replaces the whole file: seven rules for this folder and one under another key. Among them
    // are an empty command with the time 0 and five very long commands, which try the layout.
    writeFileSync(file, JSON.stringify({
      [workspaceHashKey(folder)]: { 'cmd:git push': rule('git push origin main'), 'mcp:files': rule('', 0), ...Object.fromEntries([1, 2, 3, 4, 5].map((n) => [`cmd:npm run${n}`, rule(`npm run build${n} -- --with a-very-long-argument-that-goes-on --and-on and/another/path/that/is/long`)])) },
      other: { 'cmd:ls': rule('ls') },
    }))
    const dir = (await page.evaluate('varova.evidenceList(3).then((l) => l.proofs.dir)')) as string
    mkdirSync(dir, { recursive: true })
    writeFileSync(join(dir, 'proof-a.json'), JSON.stringify({ id: 'a', verdict: 'proven', createdAt: new Date().toISOString(), workspaceName: 'project' }))
    // A lone brace is not valid JSON, so the list has an unreadable proof beside a good one.
    writeFileSync(join(dir, 'proof-b.json'), '{')
    await page.evaluate(`varova.feedbackSave({ kind: 'bug', message: 'The lamp flickers when I open the third window of the house, and it does so each time.' })`)
    // The audit log is taken to lie in the same folder as the approvals file; the next line prints
    // whether it is there.
    const audit = join(dirname(file), 'audit.jsonl')
    console.log(existsSync(audit), readdirSync(dirname(file)).join(' '))
    const kinds = ['term_blocked', 'secret_redacted', 'permission', 'term_allow', 'fs_block', 'term_blocked', 'permission']
    // One JSON object a line, newest first: each entry is 100 seconds older than the one before,
    // the seventh 600 seconds older than the first. What the log held before is overwritten.
    writeFileSync(audit, kinds.map((kind, n) => JSON.stringify({ ts: new Date(Date.now() - n * 1e5).toISOString(), kind, detail: { cmd: 'sudo apt update', terminalId: 't1' } }) + '\n').join(''))
    await open('privacy')
    for (const [n, y] of [[4, 2200]]) {
      // A position past the end is cut down by the browser, so on a shorter page this shows its
      // bottom.
      await page.evaluate(`document.querySelector('.settings-scroll').scrollTo(0, ${y})`)
      await sleep(200)
      await page.screenshot(`/tmp/g26d/en-privacy${n}.png`)
    }
    // Found by its English words, so this has to happen before the language changes below.
    await page.evaluate(`[...document.querySelectorAll('.set-page button')].find((b) => b.textContent.includes('Open security panel')).click()`)
    await sleep(300)
    console.log('scrolled to', await page.evaluate(`document.querySelector('.settings-scroll').scrollTop`))
    await startWith(page, { recentPaths: [folder], theme: 'light', language: 'ar' })
    await size(700, 920)
    await shots('ar')
    await page.evaluate(`document.querySelector('.settings-scroll').scrollTo(0, 0)`)
    await size(1480, 920)
  } catch (error) {
    await page.screenshot('/tmp/g26d/fail.png')
    // Thrown again after the picture, so that the test still fails; the program is ended either
    // way.
    throw error
  } finally {
    await program.end()
  }
})
