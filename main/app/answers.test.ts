import { expect, test } from 'vitest'
import { REQUESTS } from '../../shared/bridge/index.ts'
import { UNANSWERED } from '../../shared/bridge/unanswered.ts'
import { createHeadlessPlatform } from '../platform/headless.ts'
import { setPlatform } from '../platform/index.ts'
import { answerPage } from './answers.ts'

test('what the page takes for unanswered is: whoever binds a member takes it out of the list', async () => {
  const desktop = createHeadlessPlatform()
  setPlatform(desktop)
  answerPage()
  const channels: Record<string, string> = REQUESTS
  const answered: string[] = []
  for (const member of UNANSWERED) {
    const ask = async () =>
      desktop.handlers.get(channels[member] ?? '')?.({ url: 'varova://bundle/', topFrame: true })
    const answer = await ask().catch((error: Error) => error.message)
    if (answer !== 'NOT_BUILT') answered.push(member)
  }
  expect(answered).toEqual([])
})
