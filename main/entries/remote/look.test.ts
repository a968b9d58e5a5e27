/*
 * Opens a page at phone size in a browser twice, first with a pairing link and then without one,
 * and leaves a screenshot and the printed address and text of each to look at, asserting nothing.
 */
import { writeFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { test } from 'vitest'
import { openPage } from '../../../test/support/browser/index.ts'
test('look', async () => {
  const page = await openPage()
  const s: any = page.session
  await s.send('Emulation.setDeviceMetricsOverride', { width: 390, height: 844, deviceScaleFactor: 1, mobile: true })
  await s.send('Emulation.setUserAgentOverride', { userAgent: 'Phone', acceptLanguage: 'ar' })
  for (const name of ['one', 'two']) {
    await page.open(name === 'one' ? 'http://192.0.2.2:48888/#p=JZHx0WKFnip7Wf5Ix92ev83w&e=1798635703849&a=23a271f2222bd525&v=1' : 'http://192.0.2.2:48888/')
    await sleep(2500)
    const { data } = await s.send('Page.captureScreenshot', {})
    // The picture arrives as base64 text. The folder must exist, as writeFileSync makes none.
    writeFileSync('/tmp/e24d/' + name + '.png', Buffer.from(data, 'base64'))
    console.log(await s.send('Runtime.evaluate', { expression: 'location.href + document.body.innerText' }))
  }
  await page.end()
}, 60000)
