/*
 * Tries the program on a desktop of its own, with real windows, notices, clipboard, tray and
 * global keys, driven by `xdotool`, `xclip` and `dunstctl`. A scripted turn of the model may be a
 * function, which runs when the model is asked; the tests use this to move the focus or close the
 * window in the middle of a run. Program, desktop and conversation are shared, so each test has to
 * leave the window visible for the next.
 */
import { spawn } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { imageSize } from 'image-size'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  openPage,
  openProgram,
  openSurroundings,
  type Program,
  type SurroundingsOfTest,
  startWith,
  type TestPage,
} from '../support/browser/index.ts'
import { type ModelServer, startModelServer, turn } from '../support/modelServer/index.ts'

let desktop: SurroundingsOfTest
let model: ModelServer
let program: Program
/** Another program's window, with a field to write in. */
let other: TestPage & { end(): Promise<void> }

beforeAll(async () => {
  desktop = await openSurroundings()
  // Tools started without an environment of their own, such as `xclip` below, inherit this one and
  // so reach the same desktop.
  Object.assign(process.env, desktop.env)
  model = await startModelServer([])
  program = await openProgram({ display: desktop, env: desktop.env })
  await startWith(program.page, {
    closeToTray: true,
    recentPaths: [program.home],
    model: { provider: 'custom', model: 'scripted-model' },
    providers: { custom: { baseUrl: model.url } },
  })
  // The window covers 0 to 500 across and 500 to 900 down, so the click at 100, 700 in
  // `focusOther` lands in its field.
  other = await openPage('data:text/html,<title>other</title><textarea style="position:fixed;inset:0">', [
    '--window-size=500,400',
    '--window-position=0,500',
  ])
})
afterAll(async () => {
  await other?.end()
  await program?.end()
  await model?.close()
  await desktop?.end()
})

/**
 * Gives the ids of our visible windows, and an empty text while the window is hidden.
 */
const ours = () => desktop.run('xdotool', 'search', '--onlyvisible', '--class', 'VAVEDI')
const active = () => desktop.run('xdotool', 'getactivewindow')
/**
 * Digits alone, with no line break between them: exactly one window.
 */
const shown = expect.stringMatching(/^\d+$/)
const eventually = (read: () => unknown) => expect.poll(read, { timeout: 10_000, interval: 100 })

/**
 * Waits until both pages agree on who has the focus, so that whatever is typed next goes to the
 * other window.
 */
async function focusOther(): Promise<void> {
  // A key on its way through the browser would give the page its focus back.
  await sent
  // Into its field, where our own window does not cover it.
  desktop.run('xdotool', 'mousemove', '100', '700', 'click', '1')
  await other.until('document.hasFocus()')
  await program.page.until('!document.hasFocus()')
}

/** The model may be asked before the last key is up. */
let sent = Promise.resolve()

/**
 * `sent` is set before the first key is pressed, so a model turn that awaits it waits for this
 * prompt and not for an earlier one.
 */
function send(text: string): Promise<void> {
  sent = (async () => {
    await program.page.click('.composer-input')
    await program.page.type(text)
    await program.page.press('Enter')
  })()
  return sent
}

test('the agent sees the picture in the clipboard, no larger than it needs', async () => {
  const file = join(program.home, 'wide.png')
  writeFileSync(file, PNG.sync.write(new PNG({ width: 3000, height: 600 })))
  // Not waited for, since `xclip` has to go on serving the picture for as long as others may ask
  // for it.
  spawn('xclip', ['-selection', 'clipboard', '-t', 'image/png', '-i', file], { stdio: 'ignore' })
  model.add(turn.tool('clipboard_read'), turn.text('A wide picture.'))
  await send('What have I copied?')
  await program.page.until(`document.querySelector('.transcript').textContent.includes('A wide picture.')`)
  // The last request is the one that carries the tool's result back to the model, and the picture
  // is in it.
  const picture = /data:image\/png;base64,([\w+/=]+)/.exec(JSON.stringify(model.requests.at(-1)?.body))?.[1]
  // The longer side comes down from 3000 to 1600, and the height keeps the proportion: 600 × 1600
  // / 3000 = 320.
  expect(imageSize(Buffer.from(picture ?? '', 'base64'))).toMatchObject({ width: 1600, height: 320 })
})

// Before any other run ends unseen: the same notice would not come again so soon.
test('a run that ends while the user is elsewhere calls them, and a click brings the window', async () => {
  // Older notices would spoil both the count of 1 and the search in the history.
  desktop.run('dunstctl', 'history-clear')
  desktop.run('dunstctl', 'close-all')
  model.add(async () => {
    await focusOther()
    return turn.text('Ready at last.')
  })
  await send('Take your time')
  await eventually(() => desktop.run('dunstctl', 'count', 'displayed')).toBe('1')
  desktop.run('dunstctl', 'action', '0')
  await eventually(active).toBe(ours())
  desktop.run('dunstctl', 'close-all')
  expect(desktop.run('dunstctl', 'history')).toMatch(/Agent run finished[\s\S]*Varova/)

  // The counterpart: with the window in focus, the end of a run must raise no notice. The focus is
  // awaited first, or the run could count as unseen.
  model.add(turn.text('Seen by everybody.'))
  await program.page.until('document.hasFocus()')
  await send('And now')
  await program.page.until(`document.querySelector('.transcript').textContent.includes('Seen by everybody.')`)
  expect(desktop.run('dunstctl', 'count', 'displayed')).toBe('0')
})

test('"always" for typing lets it type anything, and click nothing', async () => {
  const { page } = program
  const control = (args: Record<string, unknown>) => turn.tool('desktop_control', args)
  // The first typing asks and is answered with "always". The second must then go through unasked,
  // though its text looks like shell syntax, and the click must ask again. The focus moves only
  // before the second, so the field holds just that text.
  model.add(
    control({ action: 'type', text: 'x' }),
    async () => {
      await focusOther()
      return control({ action: 'type', text: 'a; b && c' })
    },
    control({ action: 'click', x: 5, y: 5 }),
    turn.text('Written.'),
  )
  await send('Write it there')
  await page.until(`document.querySelector('.approval-detail')?.textContent.includes('desktop_type')`)
  await page.click('.approval-button[data-action="always"]')
  await page.until(`document.querySelector('.approval-detail')?.textContent.includes('desktop_click')`)
  expect(await other.evaluate(`document.querySelector('textarea').value`)).toBe('a; b && c')
  await page.click('.approval-button[data-action="deny"]')
  await page.until(`document.querySelector('.transcript').textContent.includes('Written.')`)
})

test('the keys call the window from anywhere and send it away, also with Caps Lock', async () => {
  desktop.run('xdotool', 'key', 'ctrl+alt+k')
  await eventually(ours).toBe('')
  // Caps Lock stays on until it is pressed again, so the second press below restores the keyboard
  // for the tests that follow.
  desktop.run('xdotool', 'key', 'Caps_Lock')
  desktop.run('xdotool', 'key', 'ctrl+alt+k')
  await eventually(ours).toEqual(shown)
  desktop.run('xdotool', 'key', 'Caps_Lock')
})

test('an agent that asks while the window is in the tray calls the user, and a click brings it', async () => {
  const { page } = program
  // The panel holds the tray icon. The window can stay hidden only while there is one, so the test
  // waits until the tray is up before it closes anything.
  await desktop.startPanel()
  await eventually(program.said).toContain('[tray] initialised')
  model.add(async () => {
    // The prompt is typed into the page, so the window may close only after the last key.
    await sent
    desktop.run('dunstctl', 'close-all')
    page.session.tell('Page.close')
    await eventually(ours).toBe('')
    return turn.tool('run_command', { command: 'echo 1 > deployed' })
  }, turn.text('Deployed.'))
  await send('Deploy it')
  await eventually(() => desktop.run('dunstctl', 'count', 'displayed')).toBe('1')
  desktop.run('dunstctl', 'action', '0')
  await eventually(ours).toEqual(shown)
  await page.click('.approval-button[data-action="allow"]')
  await page.until(`document.querySelector('.transcript').textContent.includes('Deployed.')`)
})

test('closed, the window waits behind its icon; without one it comes back, and then closes for good', async () => {
  const { page, home, userData } = program
  const close = () => page.session.tell('Page.close')
  close()
  await eventually(ours).toBe('')
  const clickIcon = () => desktop.run('xdotool', 'mousemove', '20', '20', 'click', '1')
  // The icon is clicked only while no window is visible, and a full second passes between tries,
  // so that a window on its way is not met by another click.
  await expect.poll(() => ours() || clickIcon(), { timeout: 10_000, interval: 1000 }).toEqual(shown)

  close()
  await eventually(ours).toBe('')
  // With the panel the icon goes too, and the window has to come back without a click.
  await desktop.endPanel()
  await eventually(ours).toEqual(shown)

  desktop.run('xdotool', 'windowmove', ours(), '310', '70')
  // Listens before the window is closed, so that the exit cannot be missed.
  const ended = new Promise((resolve) => program.process.on('exit', resolve))
  close()
  await ended
  const state = JSON.parse(readFileSync(join(userData, 'window-state.json'), 'utf8'))
  expect(state).toMatchObject({ x: 310, y: 70 })
  // The same home brings the saved position back. The new program takes the old one's place in the
  // variable, so that the clean-up ends it.
  program = await openProgram({ display: desktop, env: desktop.env, home })
  await eventually(
    async () => (await program.page.session.send('Browser.getWindowForTarget', {})).bounds,
  ).toMatchObject({
    left: 310,
    top: 70,
  })
})
