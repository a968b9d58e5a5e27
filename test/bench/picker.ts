/*
 * Times the display frames while a filter is typed and deleted again over a long list of models.
 * The list is put into the settings and the page reloaded, so the picker opens with all of it. In
 * each round a small script in the page notes the longest gap between frames, and the calmest
 * round is the figure.
 */
import { openProgram } from '../support/browser/index.ts'

const MODELS = 400
const ROUNDS = 5

/** Typing in the filter of the model picker, when the router has listed all that it serves. */
export default async function picker() {
  const program = await openProgram()
  const { page } = program
  try {
    const lastModels = Array.from({ length: MODELS }, (_, at) => `vendor${at % 20}/model-${at}`)
    const settings = {
      onboardingDone: true,
      recentPaths: [program.home],
      providers: { openrouter: { lastModels } },
    }
    await page.evaluate(`varova.saveSettings(${JSON.stringify(settings)})`)
    // A mark on the old document. The reload drops it, so the wait below can't be met by the page
    // from before.
    await page.evaluate('void (window.old = true)')
    page.session.tell('Page.reload')
    await page.until("!window.old && document.querySelector('.composer-input') !== null")
    await page.press('Control+m')
    await page.until(`document.querySelectorAll('.model-row').length > ${MODELS}`)

    const rounds: number[] = []
    for (let round = 0; round < ROUNDS; round += 1) {
      // Starts afresh each round with a longest gap of 0; its first frame just sets the starting
      // time.
      await page.evaluate(NOTE_FRAMES)
      for (const letter of 'model-3') await page.type(letter)
      // As many deletions as letters, so the next round begins with an empty filter.
      for (const _letter of 'model-3') await page.press('Backspace')
      rounds.push(await page.evaluate<number>('stopNoting()'))
    }
    return [
      {
        what: `filtering ${MODELS} models: longest frame`,
        figure: `${Math.min(...rounds).toFixed(0)} ms`,
        against: `at most 50 ms; the calmest of ${ROUNDS} rounds, ${Math.max(...rounds).toFixed(0)} ms in the worst`,
      },
    ]
  } finally {
    await program.end()
  }
}

/** `stopNoting()` gives the longest time from one display frame to the next. */
const NOTE_FRAMES = `void (() => {
  let last = 0
  let longest = 0
  let isNoting = true
  window.stopNoting = () => {
    isNoting = false
    return longest
  }
  requestAnimationFrame(function frame(time) {
    if (last) longest = Math.max(longest, time - last)
    last = time
    if (isNoting) requestAnimationFrame(frame)
  })
})()`
