import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '../../../../shared/settings/settings.ts'
import { startModelServer, turn } from '../../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { saveSettings } from '../../../services/settings/store.ts'
import { stopSubagents } from './atWork.ts'
import { runSubagentBatch } from './batch.ts'
import * as ledger from './ledger.ts'
import { retrySubagent } from './retry.ts'

const GIVEN = {
  label: 'Implementer',
  role: 'implement',
  description: 'Write',
  prompt: 'Write it.',
  total: 24,
}
const KEY = `sk-ant-api03-${'a1B2'.repeat(24)}`

let folder = ''
beforeEach(async () => {
  folder = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', folder)
  await ledger.clearSubagents()
})

const onDisk = async () => {
  await ledger.ledgerWritten()
  return readFileSync(join(folder, 'subagents.json'), 'utf8')
}

async function modelOfSettings(...script: Parameters<typeof startModelServer>[0] & unknown[]) {
  const server = await startModelServer(script as [])
  onTestFinished(() => server.close())
  saveSettings({
    ...DEFAULT_SETTINGS,
    model: { provider: 'custom', model: 'scripted-model' },
    providers: { custom: { baseUrl: server.url } },
  })
  return server
}

test('the ledger holds what a subagent did, and no secret', async () => {
  const { id } = ledger.startSubagent({ ...GIVEN, prompt: `Use ${KEY}.` })
  const call = { name: 'run_command', toolCallId: 'a', at: 1 }
  ledger.recordSubagentToolCall(id, { ...call, status: 'running', input: `{"command":"curl ${KEY}"}` })
  ledger.recordSubagentToolCall(id, { ...call, status: 'done', output: KEY })
  ledger.progressSubagent(id, 6, 24, `tool:run_command ${KEY}`)
  ledger.finishSubagent(id, `${'x'.repeat(1000)}Done.`)
  // It has ended: nothing changes that.
  ledger.failSubagent(id, 'too late')

  const text = await onDisk()
  expect(text).not.toContain(KEY)
  expect(JSON.parse(text)).toMatchObject([{ id, status: 'done', pct: 25, toolCalls: [{ status: 'done' }] }])
  expect(ledger.getSubagent(id)?.summary).toHaveLength(600)
})

test('whoever was at work when the program died is shown as aborted', async () => {
  writeFileSync(
    join(folder, 'subagents.json'),
    JSON.stringify([
      { ...GIVEN, id: 'killed', status: 'running', startedAt: 2 },
      { id: 'odd', status: 'unheard of', pct: 150, startedAt: 1 },
      'no row',
    ]),
  )
  vi.resetModules()
  const { listSubagents } = await import('./ledger.ts')
  expect(listSubagents()).toMatchObject([
    { id: 'killed', status: 'aborted' },
    { id: 'odd', label: 'subagent', status: 'done', pct: 100 },
  ])
})

test('the ledger keeps the newest 80 rows, and shows those of one folder', () => {
  const first = ledger.startSubagent({ ...GIVEN, workspace: '/a', sessionId: 's' })
  for (let count = 0; count < 79; count++) ledger.startSubagent({ ...GIVEN, workspace: '/b', sessionId: 's' })
  expect(ledger.listSubagents('/a')).toEqual([first])
  ledger.startSubagent({ ...GIVEN, workspace: '/b', sessionId: 's' })
  expect(ledger.listSubagents('/a')).toEqual([])
  expect(ledger.listSubagents()).toHaveLength(80)
})

test('a subagent that is started again may look, but nobody is there to allow more', async () => {
  const workspace = tempFolder()
  const { requests } = await modelOfSettings(
    turn.tool('write_file', { path: 'a.txt', content: 'x' }),
    turn.text('I could not write.'),
  )
  const old = ledger.startSubagent({ ...GIVEN, workspace })
  ledger.failSubagent(old.id, 'the connection timed out')
  expect(ledger.getSubagent(old.id)).toMatchObject({ timedOut: true, retryHint: ledger.RETRY_HINT })

  expect(retrySubagent('unknown')).toEqual({ ok: false, error: 'NOT_FOUND' })
  const { id = '' } = retrySubagent(old.id)
  expect(ledger.getSubagent(id)).toMatchObject({ status: 'running', attempt: 1, background: true })
  await vi.waitFor(() => expect(ledger.getSubagent(id)?.status).toBe('done'))
  expect(ledger.getSubagent(id)).toMatchObject({
    summary: 'I could not write.',
    toolCalls: [{ name: 'write_file', status: 'error' }],
  })
  expect(JSON.stringify(requests[1]?.body)).toContain('nobody is there to allow that')
})

test('a program that ends stops what was started again', async () => {
  await modelOfSettings(turn.silence())
  const { id = '' } = retrySubagent(ledger.startSubagent(GIVEN).id)
  await stopSubagents()
  expect(ledger.getSubagent(id)?.status).toBe('aborted')
})

test('each result of a batch stands where its task did', async () => {
  await modelOfSettings(turn.text('Done.'), turn.silence())
  const { signal } = new AbortController()
  const { total: _, ...task } = GIVEN
  const first = runSubagentBatch([{ ...task, id: 'a' }], { signal })
  expect(await first).toMatchObject([{ id: 'a', ok: true, result: 'Done.' }])
  const late = await runSubagentBatch([{ ...task, id: 'b', timeoutMs: 30 }], { signal })
  expect(late).toMatchObject([{ id: 'b', ok: false, timedOut: true }])
})
