/*
 * Books one answer on a fresh loop for each row of a table, then checks which cost the last turn
 * holds and whether its price is marked as assumed.
 */
import { expect, test } from 'vitest'
import type { UsageRecord } from '../../../../shared/run/usage.ts'
import type { Attempt } from './attempt.ts'
import { openLoop } from './loopState.ts'
import type { LoopOptions } from './types.ts'
import { bookAnswer } from './usage.ts'

/**
 * A row overrides only the cost, so a cost of 0 is estimated from these 1000 tokens each way and
 * comes to 0.018.
 */
const used: UsageRecord = { inputTokens: 1000, outputTokens: 1000, costUsd: 0 }

test.each<[string, { model: string; isLocal?: boolean }, Partial<UsageRecord>, Partial<UsageRecord>]>([
  ['a model of the price list', { model: 'claude-sonnet-4-6' }, { costUsd: 0.018 }, { costUsd: 0.018 }],
  ['a model that no list knows', { model: 'acme-7' }, { costUsd: 0 }, { costUsd: 0.018, priceAssumed: true }],
  [
    'one whose provider names the cost',
    { model: 'acme-7' },
    { costUsd: 0.5, billed: true },
    { costUsd: 0.5 },
  ],
  ["one on the user's own machine", { model: 'acme-7', isLocal: true }, { costUsd: 0.018 }, { costUsd: 0 }],
])('what an answer costs of %s', (_, { model, isLocal = false }, reported, booked) => {
  const loop = openLoop({ messages: [] as const } as unknown as LoopOptions)
  const attempt = { model: { provider: 'custom', model }, isLocal } as Attempt
  bookAnswer(loop, attempt, { ...used, ...reported })
  const { costUsd, priceAssumed } = loop.lastTurn
  // The mark is copied only when set, so a row that doesn't name it also checks that it is absent.
  expect({ costUsd, ...(priceAssumed && { priceAssumed }) }).toEqual(booked)
})
