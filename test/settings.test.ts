/*
 * Walks through the first use of the program as a user would: open the settings, enter a key and
 * an address, pick a model, ask and read the answer. A local model server stands at that address
 * and records the requests, so the test can see which model and key arrived. At the end the whole
 * home folder is searched for the key.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openProgram, startWith } from './support/browser/index.ts'
import { startModelServer, turn } from './support/modelServer/index.ts'

const KEY = 'sk-lighthouse-4711-keeper'

test('a new user enters an address and a key, picks a model and gets an answer', async () => {
  // The function gives the same answer to every request, and the two models are what the program
  // finds at the address.
  const model = await startModelServer(() => turn.text('The lamp is lit.'), { models: ['small', 'large'] })
  const program = await openProgram()
  const { page, home } = program
  try {
    const folder = join(home, 'project')
    mkdirSync(folder)
    await startWith(page, { recentPaths: [folder] })

    await page.click('.topbar [aria-label="Settings"]')
    await page.click('.section-list [title^="API keys"]')
    await page.click('.provider:last-child .provider-head')
    await fill('.provider-fields input[type="password"]', KEY)
    await fill('.provider-fields > :last-child input', model.url)
    await page.click('.provider-actions .btn-primary')
    // The `(2)` is the number of models, so the address has answered before one is picked.
    await page.until(`document.querySelector('.provider-actions .chip-ok')?.textContent.includes('(2)')`)
    // Picks the last of the list, `large`, which the request further down has to name.
    await page.click('.models li:last-child button')
    await page.press('Escape')
    // Waits until the settings are gone, as they could still take the click meant for the
    // composer.
    await page.until(`!document.querySelector('.settings')`)

    await fill('.composer-input', 'Is anyone there?')
    await page.press('Enter')
    await page.until(`document.querySelector('.chat')?.textContent.includes('The lamp is lit.')`)
    expect(model.requests[0]?.body.model).toBe('large')
    expect(model.requests[0]?.headers.authorization).toBe(`Bearer ${KEY}`)
    // Searched while the program still runs, so files that it would remove on ending count too.
    expect(filesWith(KEY, home)).toEqual([])
  } finally {
    await program.end()
    await model.close()
  }

  // The click gives the field the focus, and the text then goes wherever the focus is.
  async function fill(field: string, text: string): Promise<void> {
    await page.click(field)
    await page.type(text)
  }
})

/** The files below the folder that hold the text. */
function filesWith(text: string, folder: string): string[] {
  // Goes through subfolders too, so each name needs its own `parentPath` in front.
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((file) => contentOf(file).includes(text))
}

/**
 * Gives bytes and not text, so databases and other binary files can be searched as well.
 */
function contentOf(file: string): Buffer {
  try {
    return readFileSync(file)
  } catch {
    // The browser has just removed it.
    return Buffer.alloc(0)
  }
}
