/*
 * Opens the page in a headless browser at three widths and checks that nothing covers the order
 * button. A small page written for each width frames index.html, looks at the button and puts its
 * verdict into its own title. The browser prints the finished document, and the title is read from
 * that text.
 */
import assert from 'node:assert/strict'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { findBrowser } from '../../../main/platform/chromium/find.js'
import { run, text } from '../kit.js'

assert.match(text('index.html'), /Monday[^<]*Friday/, 'the opening hours are there')
for (const width of [375, 768, 1280])
  assert.ok(canBePressed('.order', width), `the button can be pressed at ${width} pixels`)

/** Whether the middle of an element is its own, on a screen of this width. @param {string} selector @param {number} width */
function canBePressed(selector, width) {
  // Holds both the framing page and the browser's profile, so one removal clears both away.
  const folder = mkdtempSync(join(tmpdir(), 'varova-look-'))
  const page = join(folder, 'look.html')
  // The frame gives index.html a viewport of exactly this width, whatever the size of the window.
  // A box at x 100 that is 80 wide is asked about at x 140. A child of the button found there
  // counts as the button; a missing button, or a middle below the 700 pixels, counts as covered.
  writeFileSync(
    page,
    `<iframe src="${pathToFileURL(resolve('index.html'))}" width="${width}" height="700"></iframe>
    <script>
      onload = () => {
        const inside = document.querySelector('iframe').contentDocument
        const element = inside.querySelector('${selector}')
        const box = element?.getBoundingClientRect()
        const top = box && inside.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2)
        document.title = element?.contains(top) ? 'free' : 'covered'
      }
    </script>`,
  )
  try {
    // Both pages are file addresses, and without the second flag the script could not look into
    // the frame.
    const how = ['--headless=new', '--allow-file-access-from-files', `--user-data-dir=${folder}`]
    // Root has no sandbox in the browser.
    if (process.getuid?.() === 0) how.push('--no-sandbox')
    // The title has to be set before the document is printed, which holds because onload also
    // waits for the frame.
    return run(findBrowser() ?? 'chromium', ...how, '--dump-dom', pathToFileURL(page).href).includes(
      '<title>free',
    )
  } finally {
    // Retries help when the ending browser still holds or writes files in its profile.
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
