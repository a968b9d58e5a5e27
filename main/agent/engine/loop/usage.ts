import type { ModelConfig } from '../../../../shared/models/providers.ts'
import type { UsageAttempt, UsageRecord } from '../../../../shared/run/usage.ts'
import { roundCost } from '../../../../shared/run/usage.ts'
import { estimateCost } from '../../providers/models/prices.ts'
import { addUsage } from '../run/usage.ts'
import type { Loop } from './loopState.ts'

/** Where the size of a conversation has to be guessed. */
const CHARS_PER_TOKEN = 3.5

/** Books the attempt that answered. It is also what the page shows of the turn. */
export function bookAnswer(loop: Loop, model: ModelConfig, usage: UsageRecord): void {
  const unpriced = !(usage.costUsd > 0) && (usage.inputTokens > 0 || usage.outputTokens > 0)
  loop.lastTurn = usageOf(book(loop, model, usage, unpriced))
}

/** Books an attempt that failed: it may have cost as much as any other. `reported` is the last the provider said. */
export function bookFailure(loop: Loop, model: ModelConfig, reported: UsageRecord | null): void {
  const guessed = { inputTokens: Math.ceil(loop.chars / CHARS_PER_TOKEN), outputTokens: 0, costUsd: 0 }
  loop.lastTurn = usageOf(book(loop, model, reported ?? guessed, !reported))
}

function book(loop: Loop, { provider, model }: ModelConfig, usage: UsageRecord, estimated: boolean) {
  const inputTokens = Math.max(0, usage.inputTokens)
  const outputTokens = Math.max(0, usage.outputTokens)
  const cost = usage.costUsd > 0 ? usage.costUsd : estimateCost(model, inputTokens, outputTokens)
  const row: UsageAttempt = {
    provider,
    model,
    inputTokens,
    outputTokens,
    costUsd: roundCost(cost),
    cacheReadTokens: Math.max(0, usage.cacheReadTokens ?? 0),
    cacheCreationTokens: Math.max(0, usage.cacheCreationTokens ?? 0),
    ...(estimated && { estimated }),
  }
  addUsage(loop.usage, {
    inputTokens,
    outputTokens,
    costUsd: row.costUsd,
    cacheRead: row.cacheReadTokens ?? 0,
    cacheCreation: row.cacheCreationTokens ?? 0,
    attempts: [row],
  })
  return row
}

const usageOf = ({ provider: _provider, model: _model, ...usage }: UsageAttempt): UsageRecord => usage
