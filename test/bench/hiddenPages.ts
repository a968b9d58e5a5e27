import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser } from '../../main/platform/chromium/find.js'
import { startBrowser } from '../../main/platform/chromium/process.ts'
import { hiddenBrowser } from '../../main/platform/hidden/browser.ts'
import { removeProfile } from '../support/browser/removeProfile.ts'

const PAGE = { width: 1280, height: 900 }

/** From nothing to the first picture of a page that nobody sees. */
export default async function hiddenPages() {
  const profile = mkdtempSync(join(tmpdir(), 'bench-'))
  try {
    const bare = await timed(async () => {
      const browser = startBrowser(findBrowser() ?? '', `${profile}/bare`, ['--headless=new', 'about:blank'])
      const { browser: root, session } = browser.connection
      const { targetInfos } = await root.send('Target.getTargets', {})
      const targetId = targetInfos.find(({ type }) => type === 'page')?.targetId ?? ''
      const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true })
      await session(sessionId).send('Page.captureScreenshot', {})
      return () => browser.end()
    })
    const browser = hiddenBrowser(findBrowser, () => `${profile}/hidden`)
    const open = async () => {
      const page = await browser.open(PAGE)
      await page.write('<p>hello')
      await page.capture('png')
    }
    const first = await timed(open)
    const second = await timed(open)
    await browser.end()
    return [
      {
        what: 'first hidden page',
        figure: `${first} ms`,
        against: `at most ${Math.round(bare * 1.3)} ms, 1.3 times a bare start`,
      },
      {
        what: 'each further one',
        figure: `${second} ms`,
        against: `at most ${Math.round(first / 5)} ms, a fifth of the first`,
      },
    ]
  } finally {
    await removeProfile(profile)
  }
}

async function timed(work: () => Promise<void | (() => Promise<void>)>): Promise<number> {
  const start = performance.now()
  const end = await work()
  const taken = Math.round(performance.now() - start)
  await end?.()
  return taken
}
