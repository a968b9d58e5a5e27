/*
 * Builds small pages in a temporary workspace and runs the agent's page tools on them, with a real
 * browser behind the platform. The quality check is compared line by line, from a page that passes
 * to one with many faults. The screenshot tool is checked by its file, its returned image and the
 * permission it asks for.
 */
import { readFileSync } from 'node:fs'
import { imageSize } from 'image-size'
import { beforeAll, expect, test } from 'vitest'
import { createHeadlessPlatform } from '../main/platform/headless.ts'
import { setPlatform } from '../main/platform/index.ts'
import { splitPictures } from '../shared/run/pictures.ts'
import { hiddenPages } from './support/browser/index.ts'
import { toolWorkspace } from './support/toolWorkspace.ts'

/** What the agent is told of the pages that it has built, by a real browser. */
const browser = hiddenPages()

// The headless platform is kept except for its two page functions, and it has to be in place
// before the first tool call.
beforeAll(() =>
  setPlatform({ ...createHeadlessPlatform(), canOpenPages: () => true, openPage: browser.open }),
)

/**
 * Brings the language, title and viewport that the check asks for, so that a page built with it
 * fails only through its `body` or `head`.
 */
const page = (body: string, head = '') => `<!doctype html><html lang="en"><head><title>Shop</title>
  <meta name="viewport" content="width=device-width">${head}</head><body>${body}</body></html>`

const PASS = 'RESULT: PASS — no overflow, contrast, tiny-text, a11y or console issues detected.'

/**
 * The tool reports `ok` even for a page full of issues, so the verdict has to be read from the
 * lines: first the page's address, then the widths, then the result.
 */
const check = async (files: Record<string, string>, path: string) => {
  const { call } = toolWorkspace(files)
  const { ok, output } = await call('ui_quality_check', { path })
  expect(ok).toBe(true)
  return output.split('\n')
}

test('a sound page passes, with its modules, and with the styles that it shares with others', async () => {
  // The paragraph is empty until both modules have loaded. The stylesheet lies outside the checked
  // folder, and its white text passes only if the dark `oklch` background is counted as well.
  const head = `<link rel="stylesheet" href="../css/site.css"><script type="module" src="app.js"></script>`
  const lines = await check(
    {
      'css/site.css': 'body { background: oklch(0.2 0.02 260) } p { color: white }',
      'shop/index.html': page('<p id="text"></p>', head),
      'shop/app.js': `import { word } from './word.js'\ndocument.querySelector('#text').textContent = word`,
      'shop/word.js': `export const word = 'Welcome to the shop'`,
    },
    'shop',
  )
  expect(lines[0]).toMatch(/^UI quality report — file:.*\/shop\/index\.html$/)
  expect(lines.slice(1, 3)).toEqual(['viewports checked: 390, 820, 1366', PASS])
})

test('everything that is wrong with a page is named, with the width at which it is', async () => {
  // Some parts are here to stay unreported: the dark text over a background picture, the image
  // with an empty `alt` and the button with an `aria-label`. The third class of the wide block is
  // left out of its name in the report.
  const body = `<div class="hero wide big" style="inline-size: 1200px; block-size: 20px"></div>
    <p style="color: #bbb">Pale words on white paper</p>
    <p style="color: #ddd">Paler still</p>
    <p style="font-size: 9px">Small print</p>
    <div style="background: url(data:,) black"><p style="color: #111">On a picture</p></div>
    <img src="data:,"><img alt="" src="data:,"><button></button><button aria-label="Close"></button>
    <script>console.error('lost', 'it'); throw new Error('broken')</script>`
  // With the body's margin at 0 the page is exactly as wide as its 1200px block. This page also
  // goes without the `page` helper, so its language, title and viewport are missing.
  const lines = await check({ 'a.html': `<!doctype html><style>body { margin: 0 }</style>${body}` }, 'a.html')
  const contrast =
    '[contrast] low-contrast text (worst first): 1.4:1 "Paler still" | 1.9:1 "Pale words on white pape"'
  const tiny = '[tiny-text] text below 12px: 9px: "Small print"'
  const wide = (width: number) =>
    `[overflow-x] page is 1200px wide in a ${width}px viewport; offenders: div.hero.wide [at ${width}px]`
  // Five issues belong to the page as a whole and eight to its widths, which makes 13. Contrast
  // and tiny text come back at all three widths, but 1200px overflows only 390 and 820, not 1366.
  // The slice drops the address, the widths and the last line.
  expect(lines.slice(2, -1)).toEqual([
    'RESULT: 13 issue(s) + 2 console error(s). FIX ALL of these:',
    '1. [viewport-meta] missing <meta name="viewport"> — mobile renders zoomed-out',
    '2. [lang-attr] <html> has no lang attribute — screen readers + hyphenation break',
    '3. [img-alt] 1 <img> without alt (first: data:,)',
    '4. [unlabelled-interactive] 1 buttons/links with no text and no aria-label',
    '5. [page-title] <title> is empty',
    ...[wide(390), contrast, tiny, wide(820), contrast, tiny, contrast, tiny].map(
      (text, i) => `${i + 6}. ${text}`,
    ),
    'console-error 1: lost it',
    'console-error 2: Uncaught Error: broken',
    expect.stringContaining(' at '),
  ])
})

test('a picture of a page is saved where the model says, and shown to it', async () => {
  const { call, asked, at } = toolWorkspace({ 'a.html': page('<h1>Hello</h1>') })
  // The width of 5000 is cut to 1920, and `shots/home` gets the ending `.png`.
  const { output } = await call('preview_screenshot', { path: 'a.html', width: 5000, dest: 'shots/home' })
  const { text, images } = splitPictures(output)
  expect(JSON.parse(text).note).toContain(`a.html at 1920x800.\nPNG saved: ${at('shots/home.png')}\nLOOK at`)
  const saved = readFileSync(at('shots/home.png'))
  expect(imageSize(saved)).toMatchObject({ width: 1920, height: 800 })
  expect(images).toEqual([`data:image/png;base64,${saved.toString('base64')}`])
  // An array has to match in length too, so exactly one permission was asked, with a placeholder
  // in place of the picture's bytes.
  expect(asked).toMatchObject([
    { kind: 'write', payload: { path: at('shots/home.png'), newText: '[screenshot]' } },
  ])

  // Chromium blocks port 9 itself, and a refused connection would serve as well, so only the start
  // of the error's name is compared.
  const { output: gone } = await call('preview_screenshot', { path: 'http://127.0.0.1:9/' })
  expect(gone).toMatch(/^Screenshot failed: net::ERR_/)
})
