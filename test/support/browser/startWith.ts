import type { TestPage } from './page.ts'

/** Loads the page anew, as if the program had been left with these settings by a user who knows it. */
export async function startWith({ evaluate, session, until }: TestPage, settings: object): Promise<void> {
  await evaluate('void (window.old = true)')
  await evaluate(`varova.saveSettings(${JSON.stringify({ onboardingDone: true, ...settings })})`)
  await session.send('Page.reload', {})
  await until(`!window.old && document.querySelector('.topbar') !== null`)
}
