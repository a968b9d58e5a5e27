import { APP_VERSION } from '../../../shared/base/version.ts'
import type { TestPage } from './page.ts'

/** Loads the page anew, as if the program had been left with these settings by a user who knows it. */
export async function startWith({ evaluate, session, until }: TestPage, settings: object): Promise<void> {
  await evaluate('void (window.old = true)')
  const known = { onboardingDone: true, lastSeenVersion: APP_VERSION }
  await evaluate(`varova.saveSettings(${JSON.stringify({ ...known, ...settings })})`)
  session.tell('Page.reload')
  await until(`!window.old && document.querySelector('.topbar') !== null`)
}
