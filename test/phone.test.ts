/*
 * Plays a whole task from a phone: a second browser page, dressed as one, opens the link that the
 * program's window gives out, sends a prompt and approves the command that the scripted model asks
 * for. The file in the project folder shows when the command really ran, and the window's list of
 * sessions shows that the task was kept there.
 */
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { freePort } from '../main/agent/code/debug/adapters.ts'
import type { RemoteStatus } from '../shared/remote.ts'
import type { SessionMeta } from '../shared/session.ts'
import { openPage, openProgram, type Program, startWith, type TestPage } from './support/browser/index.ts'
import { type ModelServer, startModelServer, turn } from './support/modelServer/index.ts'

let model: ModelServer
let program: Program
let phone: TestPage & { end(): Promise<void> }
let folder: string

beforeAll(async () => {
  model = await startModelServer([])
  program = await openProgram()
  folder = join(program.home, 'project')
  mkdirSync(folder)
  await startWith(program.page, {
    recentPaths: [folder],
    model: { provider: 'custom', model: 'scripted-model' },
    providers: { custom: { baseUrl: model.url } },
  })
  phone = await openPage()
  const size = { width: 390, height: 844, deviceScaleFactor: 2, mobile: true }
  await phone.session.send('Emulation.setDeviceMetricsOverride', size)
  // The language asked for here is why the phone's page is expected to greet in Arabic.
  await phone.session.send('Emulation.setUserAgentOverride', { userAgent: 'Phone', acceptLanguage: 'ar' })
})
afterAll(async () => {
  await phone?.end()
  await program?.end()
  await model?.close()
})

/**
 * `innerText` leaves out text that is not rendered, so this waits for what a user could see.
 */
const shows = (text: string) => phone.until(`document.body.innerText.includes(${JSON.stringify(text)})`)

test('a phone pairs by its link, sends a task and approves what the agent asks for', async () => {
  const port = await freePort()
  const { url = '' } = await program.page.evaluate<RemoteStatus>(
    `varova.remoteSet({ enabled: true, port: ${port} })`,
  )
  await phone.open(url)
  await shows('خامل — أرسل مهمة من هاتفك.')

  const command = 'echo green > lamp.txt'
  model.add(turn.tool('run_command', { command }), turn.text('The lamp is green.'))
  await phone.click('#text')
  await phone.type('Paint the lamp')
  await phone.press('Enter')
  await shows(command)
  // The command is on the screen but has not run: it waits for the approval.
  expect(existsSync(join(folder, 'lamp.txt'))).toBe(false)
  // Nobody can have read the card before its buttons are clear.
  await phone.until(`document.querySelector('#card div').getAnimations().length === 0`)
  await phone.click('#card .is-main')
  await shows('The lamp is green.')
  // The answer is the model's second turn, asked for after the command's result, so the file is
  // complete by now.
  expect(readFileSync(join(folder, 'lamp.txt'), 'utf8')).toBe('green\n')
  const [kept] = await program.page.evaluate<SessionMeta[]>('varova.listSessions()')
  expect(kept?.title).toBe('Paint the lamp')
})
