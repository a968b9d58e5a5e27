import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser } from '../../../main/platform/chromium/find.js'
import { startBrowser } from '../../../main/platform/chromium/process.ts'
import { type TestPage, testPage } from './page.ts'

import { removeProfile } from './removeProfile.ts'

export { type Display, openDisplay } from './display.ts'
export { hiddenPages } from './hidden.ts'
export type { TestPage } from './page.ts'
export { openProgram, type Program } from './program.ts'
export { startWith } from './startWith.ts'
export { openSurroundings, type SurroundingsOfTest } from './surroundings.ts'

/** A page in a bare browser, for what needs a real one but not the program. Without a window, unless it is asked for. */
export async function openPage(
  url = 'about:blank',
  how = ['--headless=new'],
): Promise<TestPage & { end(): Promise<void> }> {
  const profile = mkdtempSync(join(tmpdir(), 'page-'))
  const browser = startBrowser(findBrowser() ?? '', profile, [...how, 'about:blank'])
  const { browser: root, session } = browser.connection
  const { targetInfos } = await root.send('Target.getTargets', {})
  const targetId = targetInfos.find(({ type }) => type === 'page')?.targetId ?? ''
  const { sessionId } = await root.send('Target.attachToTarget', { targetId, flatten: true })
  const page = testPage(session(sessionId))
  // A page that asks whether it may be left would wait forever.
  page.session.on('Page.javascriptDialogOpening', () =>
    page.session.tell('Page.handleJavaScriptDialog', { accept: true }),
  )
  await page.open(url)
  return {
    ...page,
    async end() {
      await browser.end()
      await removeProfile(profile)
    },
  }
}
