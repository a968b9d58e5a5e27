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
    const size = (width: number, height: number) =>
      page.session.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false })
    const wait = (ms: number) => new Promise((done) => setTimeout(done, ms))
    const out: unknown[] = []
    await size(1480, 920)
    for (const [language, theme] of [['en', 'obsidian'], ['ar', 'light']]) {
      await startWith(page, { recentPaths: [folder], language, theme })
      await page.click('.topbar [aria-label="Settings"], .topbar [aria-label="الإعدادات"]')
      await page.until(`!!document.querySelector('.posture')`)
      await wait(400)
      await page.screenshot(`/tmp/g26b-${language}-general.png`)
      const ids = await page.evaluate<number>(`document.querySelectorAll('.section-list > button').length`)
      for (let i = 0; i < ids; i++) {
        await page.evaluate(`document.querySelectorAll('.section-list > button')[${i}].click()`)
        await wait(150)
        out.push(await page.evaluate(`(() => { if (${i} === 99) document.querySelector('.set-lede').textContent = 'VAVEDI is new — YOU see what we cannot. Report problems, tell us what to improve, and suggest the features you need. We read every single submission and improve the app because of it.'; const top = document.querySelector('.modal').getBoundingClientRect().top; const head = document.querySelector('.set-head'); const next = head?.nextElementSibling; const list = document.querySelector('.section-list'); return [document.querySelector('.set-head h2')?.textContent, next && Math.round(next.getBoundingClientRect().top - top), list.scrollHeight - list.clientHeight, list.clientHeight].join(' ') })()`))
      }
      await page.screenshot(`/tmp/g26b-${language}-head.png`)
      await page.click('.settings-title input')
      await page.type(language === 'en' ? 'font' : 'خط')
      await wait(200)
      await page.screenshot(`/tmp/g26b-${language}-search.png`)
      await page.press('Escape')
      await page.evaluate(`document.querySelectorAll('.posture [role=radio]')[0].click()`)
      await page.evaluate(`document.querySelectorAll('.posture [role=radio]')[2].focus()`)
      await wait(300)
      await page.screenshot(`/tmp/g26b-${language}-posture.png`)
      await size(700, 920)
      await wait(300)
      await page.screenshot(`/tmp/g26b-${language}-narrow.png`)
      await size(1480, 920)
    }
    console.log(out.join('\n'))
  } finally {
    await program.end()
  }
})
