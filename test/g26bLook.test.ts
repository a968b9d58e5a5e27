import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { openProgram, startWith } from './support/browser/index.ts'

test('look', async () => {
  const program = await openProgram({ folder: '/tmp/g26b-build' })
  const { page, home } = program
  try {
    const folder = join(home, 'project')
    mkdirSync(folder)
    const wait = (ms: number) => new Promise((done) => setTimeout(done, ms))
    await page.session.send('Emulation.setDeviceMetricsOverride', { width: 1480, height: 920, deviceScaleFactor: 1, mobile: false })
    await startWith(page, { recentPaths: [folder] })
    const title = () => page.evaluate(`document.querySelector('.set-head h2')?.textContent`)
    const ask = (section: string) => page.evaluate(`void dispatchEvent(new CustomEvent('varova:open-settings', { detail: { section: '${section}' } }))`)
    await ask('agent'); await wait(900); console.log('agent:', await title())
    await ask('nope'); await wait(300); console.log('nope:', await title())
    await page.evaluate(`void (document.querySelectorAll('.set-page .set-card')[4].dataset.card = 'general')`)
    await ask('general'); await wait(300); console.log('scrolled:', await page.evaluate(`document.querySelector('.settings-scroll').scrollTop`))
    await page.press('Escape'); await wait(200)
    await page.press('Control+,'); await wait(400)
    console.log('focus:', await page.evaluate(`document.activeElement.getAttribute('aria-label')`))
    await page.type('budget'); await page.press('Enter'); await wait(400); console.log('budget:', await title())
    console.log(await page.evaluate(`[...document.querySelectorAll('.def-label')].map((e) => e.textContent + ' ' + Math.round(e.getBoundingClientRect().top)).slice(0, 4).join('; ')`))
    await page.screenshot('/tmp/g26b-agent.png')
  } finally {
    await program.end()
  }
})
