/*
 * Checks which learned texts reach the system prompt, and when a conversation keeps those it has.
 * The tests fill the stores through `aRunTeaches`, `savePrompt` or a written file, then read the
 * prompt that `ask` builds. `ask` makes a new run each time, so what lasts between two calls is in
 * those stores or kept under the shared `sessionId`. The size given to it decides the rule: 100
 * stays below the limit of 20,000 characters, 30,000 passes it.
 */
import { randomUUID } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { mergeLearnedSection } from '../../../services/learnedSection.ts'
import { savePrompt } from '../../../services/prompts.ts'
import { updateMemory } from '../../../services/workspaceMemory.ts'
import { forget } from '../../memory/forget.ts'
import { learnPlaybook } from '../../memory/playbook/learn.ts'
import { mergeExtractionInto, recordAgentNote } from '../../memory/userModel/learn.ts'
import { findLearnedTexts, renewLearnedTexts } from './learnedTexts.ts'
import { systemPrompt } from './systemPrompt.ts'

let workspace = ''
let sessionId = ''
beforeEach(() => {
  // Kept texts live as long as the module, so a new id stops one test from starting with those of
  // another.
  sessionId = randomUUID()
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  workspace = tempFolder()
})

/** The system prompt of the next request in one conversation, which is as long as this by now. */
async function ask(content = 'hello', size = 100, settings = {}): Promise<string> {
  const { run } = testRun({ workspace })
  const earlier = { id: 'e', role: 'assistant', content: 'x'.repeat(size), timestamp: 0 } as const
  run.params = {
    ...run.params,
    sessionId,
    messages: [earlier, { id: 'm', role: 'user', content, timestamp: 0 }],
  }
  Object.assign(run.settings, settings)
  return systemPrompt(run, await findLearnedTexts(run)())
}

/**
 * Feeds the playbook, the user model and the learned section of the memory file. None of these
 * counts as said on purpose.
 */
const aRunTeaches = async (text: string) => {
  await learnPlaybook(workspace, { worked: [text], preferences: [`Likes ${text}`] })
  mergeExtractionInto({ patterns_additions: [{ kind: 'workflow', text }] })
  await updateMemory(workspace, (memory) => mergeLearnedSection(memory, [text]))
}

test('a saved prompt is an order only in the run whose message names it', async () => {
  savePrompt('Weekly report', 'List what was merged.')
  expect(await ask('use the prompt Weekly report')).toContain('- Weekly report: List what was merged.')
  expect(await ask()).not.toContain('Weekly report')
})

test('nothing is said of the past while there is none', async () => {
  const { run } = testRun({ workspace })
  expect(await ask()).toBe(systemPrompt(run))
})

test('what people wrote stays beside what was learned, until it is forgotten', async () => {
  writeFileSync(join(workspace, 'MEMORY.md'), 'Never push on Friday\n')
  await aRunTeaches('pnpm test runs them all')
  const told = await ask()
  expect(told).toContain('Never push on Friday')
  expect(told).toContain('- [workflow×1] pnpm test runs them all')
  expect(told).toContain('WHAT WORKED here:\n- pnpm test runs them all')
  // Without `dnaEnabled` the user model and the playbook's preferences go, while what worked
  // remains.
  const unknown = await ask('hello', 100, { dnaEnabled: false })
  expect(unknown).toContain('WHAT WORKED here:')
  expect(unknown).not.toMatch(/\[workflow×1\]|Likes pnpm/)

  await forget(workspace, 'pnpm')
  expect(await ask()).not.toMatch(/pnpm test/)
})

test('a long conversation keeps its texts until something is said on purpose', async () => {
  savePrompt('Weekly report', 'List what was merged.')
  await aRunTeaches('first')
  // Nothing is kept under this id yet, so even a long conversation looks its texts up here, and
  // keeps them from now on.
  const before = await ask('hello', 30_000)
  await aRunTeaches('second')
  expect(await ask('hello', 30_000)).toBe(before)
  // The named prompt joins behind the kept texts, so the old prompt stays a prefix that a provider
  // can have cached. The longer list is then kept in turn.
  const named = await ask('use the prompt Weekly report', 30_000)
  expect(named.startsWith(before)).toBe(true)
  expect(await ask('hello', 30_000)).toBe(named)

  // A note changes the basis, so all is read anew, and `second` comes in with it.
  recordAgentNote('preference', 'Likes short answers')
  const noted = await ask('hello', 30_000)
  expect(noted).toContain('second')
  expect(noted).toContain('Likes short answers')
  await aRunTeaches('third')
  renewLearnedTexts(sessionId)
  expect(await ask('hello', 30_000)).toContain('third')
})
