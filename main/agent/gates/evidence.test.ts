/*
 * Checks what is reported as evidence: proof files on disk, runs that claimed success falsely, and
 * the cost of proven changes. Each test works in a new folder, set through the environment before
 * it starts, and fills it with the records it needs.
 */
import { mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { honestyMetrics, listEvidence } from './evidence.ts'
import { recordFalseDone } from './falseDone.ts'
import { recordProvenCost } from './provenCosts.ts'

let folder: string
beforeEach(() => {
  folder = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', folder)
})

test('without any work there is nothing to show', () => {
  expect(listEvidence()).toEqual({
    proofs: { dir: join(folder, 'proofs'), count: 0, recent: [] },
    falseDone: { claimed: 0, falseDone: 0, rate: 0, recent: [] },
  })
  expect(honestyMetrics().costPerProvenChange).toEqual([])
})

test('the newest proofs come first, a damaged one by its path alone', () => {
  mkdirSync(join(folder, 'proofs'))
  const put = (at: number, content: string) => {
    const file = join(folder, 'proofs', `${at}.json`)
    writeFileSync(file, content)
    // Files written in quick succession could share a modification time, so each gets its own, in
    // seconds, for the sorting to rely on.
    utimesSync(file, at + 1, at + 1)
    return file
  }
  const file = (at: number) => join(folder, 'proofs', `${at}.json`)
  for (let at = 0; at < 28; at++) put(at, '{}')
  // The verdict is no string and `other` is not among the members that are shown, so both are
  // missing from the row expected below.
  put(28, JSON.stringify({ id: 'p', verdict: 3, createdAt: 'now', task: { kind: 'build' }, other: 'x' }))
  put(29, '{')
  const { count, recent } = listEvidence(50).proofs
  // The count covers all 30 files, although the 50 rows asked for are cut to 20.
  expect([count, recent.length]).toEqual([30, 20])
  expect(recent.slice(0, 3)).toEqual([
    { file: file(29) },
    { file: file(28), id: 'p', createdAt: 'now', taskKind: 'build' },
    { file: file(27) },
  ])
  expect(listEvidence(0).proofs.recent).toHaveLength(1)
})

test('how honest the runs were, and what proven work costs', () => {
  // Runs 0 and 1 claim success against a failed gate: 2 of 8 gives the rate 0.25.
  for (let at = 0; at < 8; at++)
    recordFalseDone({ runId: `${at}`, at, claimedSuccess: true, gateVerdict: at < 2 ? 'failed' : 'proven' })
  for (const [model, costUsd] of [['dear', 2] as const, ['cheap', 1] as const])
    recordProvenCost({ at: 0, provider: 'p', model, costUsd, durationMs: 1 })
  const { recent, ...figures } = listEvidence().falseDone
  expect(figures).toEqual({ claimed: 8, falseDone: 2, rate: 0.25 })
  // Six of the eight runs are listed, the oldest of them first.
  expect(recent.map(({ runId }) => runId)).toEqual(['2', '3', '4', '5', '6', '7'])
  const metrics = honestyMetrics()
  expect(metrics.falseDone).toEqual(figures)
  // The dearer model was recorded first and still comes last.
  expect(metrics.costPerProvenChange.map(({ key }) => key)).toEqual(['p/cheap', 'p/dear'])
})
