/*
 * Walks the program through five sections of its settings, once in English and once in Arabic, and
 * saves a picture of each at two widths, twenty in all. Nothing is asserted: what comes out is the
 * pictures under /tmp/g26e and one printed line of settings, so the test fails only when a step
 * throws or the two minutes run out.
 */
import { execSync } from 'node:child_process'
import { chmodSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'vitest'
import { findBrowser } from '../main/platform/chromium/find.js'
import { openProgram, startWith } from './support/browser/index.ts'

test('look', async () => {
  const browser = join(mkdtempSync(join(tmpdir(), 'mic-')), 'browser')
  // The wrapper hands its arguments on and adds a flag that gives the browser a fake microphone,
  // so the voice section needs no hardware. With `exec` the browser takes the shell's place and
  // keeps its process id.
  writeFileSync(browser, `#!/bin/sh\nexec "${findBrowser()}" --use-fake-device-for-media-stream "$@"\n`)
  chmodSync(browser, 0o755)
  const program = await openProgram({ folder: '/tmp/g26e-build', env: { TAP_BROWSER: browser } })
  const { page, home } = program
  try {
    const folder = join(home, 'project')
    mkdirSync(folder)
    // The worktree's new branch needs a commit to start from, and an empty one will do.
    execSync('git init -q -b main && git -c user.name=a -c user.email=a@b commit -q --allow-empty -m x', { cwd: folder })
    execSync('git worktree add -q ../vavedi-fix -b vavedi/fix && touch ../vavedi-fix/new.txt', { cwd: folder })
    const size = (width: number, height: number) =>
      page.session.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false })
    const wait = (ms: number) => new Promise((done) => setTimeout(done, ms))
    for (const [language, theme] of [['en', 'obsidian'], ['ar', 'light']] as const) {
      await size(1480, 920)
      await startWith(page, language === 'en' ? { theme, recentPaths: [folder] } : { recentPaths: [folder], language, theme })
      for (const id of ['advanced', 'apiServer', 'remote', 'git', 'voice']) {
        await page.evaluate(`window.dispatchEvent(new CustomEvent('varova:open-settings', { detail: { section: '${id}' } }))`)
        await page.until(`!!document.querySelector('.set-page .set-card')`)
        await wait(700)
        if (id === 'apiServer' || id === 'remote') {
          // Both rounds use one program and a click toggles the switch, so only the first round
          // clicks it.
          if (language === 'en') await page.evaluate(`document.querySelector('.set-page [role=switch]').click()`)
          await wait(1500)
        }
        if (id === 'voice') {
          await page.evaluate(`document.querySelector('.set-page .btn-primary').click()`)
          await wait(1600)
          if (language === 'ar') { await page.evaluate(`document.querySelector('.set-page .btn-primary').click()`); await wait(700) }
        }
        for (const width of [1480, 700]) {
          await size(width, id === 'advanced' || id === 'apiServer' ? 1350 : 1000)
          await wait(250)
          await page.screenshot(`/tmp/g26e/${language}-${id}-${width}.png`)
        }
        await size(1480, 920)
      }
    }
    console.log(await page.evaluate(`varova.getSettings().then((s) => JSON.stringify([s.apiServer, s.remote, s.voice]))`))
  } finally {
    await program.end()
  }
}, 120000)
