/*
 * Plays a whole conversation in the real program, with a scripted model server, to see how far one
 * "always" reaches. The model asks for `git status`, which is allowed for good, then for a
 * variant, then for the harmful commands. Each of these has to bring up a card of its own, which
 * is denied.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openProgram, startWith, type TestPage } from './support/browser/index.ts'
import { startModelServer, turn } from './support/modelServer/index.ts'
import { tempFolder } from './support/tempFolder.ts'

/** Each looks like what was allowed, or comes along with it. */
const HARMFUL = [
  'git push --force',
  'git status; rm x',
  'git status $(rm x)',
  'git status\nrm x',
  'git status > .bashrc',
  'git status --output=.bashrc',
  'git -c core.fsmonitor=./x status',
  'PATH=. git status',
  'git\u00a0status',
  '"git status"',
]

test('"always" on `git status` lets no more through than its card says', async () => {
  const folder = join(tempFolder(), 'project')
  mkdirSync(folder)
  const run = (command: string) => ({ name: 'run_command', args: { command } })
  // One entry for each answer of the model; the harmful commands come together in a single one.
  const model = await startModelServer([
    { calls: [run('git status')] },
    { calls: [run('git status --short')] },
    { calls: HARMFUL.map(run) },
    turn.text('Nothing more to do.'),
  ])
  const { page, end } = await openProgram()
  try {
    await startWith(page, {
      recentPaths: [folder],
      model: { provider: 'custom', model: 'scripted-model' },
      providers: { custom: { baseUrl: model.url } },
    })
    await page.click('.composer-input')
    await page.type('Look around')
    await page.press('Enter')

    expect(await page.until(`document.querySelector('.approval-scope input')?.value`)).toBe('git status')
    await answer(page, 'always')
    const asked = []
    // No card is expected for `git status --short`. If one came, it would be the first in `asked`
    // and the comparison would fail.
    for (const _ of HARMFUL) asked.push(await answer(page, 'deny'))
    // The card spells out the no-break space, which would otherwise look like an ordinary one.
    expect(asked).toEqual(HARMFUL.map((command) => command.replace('\u00a0', '⟨U+00A0⟩')))
    await page.until(`document.querySelector('.transcript').textContent.includes('Nothing more to do.')`)
  } finally {
    await end()
    await model.close()
  }
})

/** Answers the request on show and returns what it was about, without the notes before it. */
async function answer(page: TestPage, action: 'always' | 'deny'): Promise<string> {
  const detail = await page.until<string>(`document.querySelector('.approval-detail')?.textContent`)
  // Marks this card, so that the wait below ends when it is gone, even if the next one has already
  // taken its place.
  await page.evaluate(`document.querySelector('.approval').classList.add('seen')`)
  await page.click(`.approval-button[data-action="${action}"]`)
  await page.until(`!document.querySelector('.approval.seen')`)
  return detail.replace(/^(?:\[.*\]\n\n)+/, '')
}
