import type { UsageAttempt, UsageRecord } from '../../../../shared/run/usage.ts'
import { roundCost } from '../../../../shared/run/usage.ts'
import { estimateCost, hasKnownPrice } from '../../providers/models/prices.ts'
import { CHARS_PER_TOKEN } from '../context/messageSize.ts'
import { addUsage } from '../run/usage.ts'
import type { Attempt } from './attempt.ts'
import type { Loop } from './loopState.ts'

/** Who was asked. */
type Call = Pick<Attempt, 'model' | 'isLocal'>

/** Books the attempt that answered. It is also what the page shows of the turn. */
export function bookAnswer(loop: Loop, attempt: Attempt, usage: UsageRecord): void {
  if (!usage.estimated && usage.inputTokens > 0) loop.inputTokens = usage.inputTokens
  loop.lastTurn = usageOf(bookCall(loop, attempt, usage))
}

/** Books a call that is no turn of the conversation, such as the one that sums it up. */
export function bookCall(loop: Loop, call: Call, usage: UsageRecord): UsageAttempt {
  const isCounted = usage.inputTokens > 0 || usage.outputTokens > 0
  const unpriced = !call.isLocal && !(usage.costUsd > 0) && isCounted
  return book(loop, call, usage, unpriced || usage.estimated === true)
}

/** Books an attempt that failed: it may have cost as much as any other. */
export function bookFailure(loop: Loop, attempt: Attempt): void {
  const guessed = { inputTokens: Math.ceil(loop.chars / CHARS_PER_TOKEN), outputTokens: 0, costUsd: 0 }
  loop.lastTurn = usageOf(book(loop, attempt, attempt.usage ?? guessed, !attempt.usage))
}

function book(loop: Loop, call: Call, usage: UsageRecord, estimated: boolean) {
  const { provider, model } = call.model
  const inputTokens = Math.max(0, usage.inputTokens)
  const outputTokens = Math.max(0, usage.outputTokens)
  const cost = costOf(call, usage)
  const row: UsageAttempt = {
    provider,
    model,
    inputTokens,
    outputTokens,
    costUsd: roundCost(cost),
    cacheReadTokens: Math.max(0, usage.cacheReadTokens ?? 0),
    cacheCreationTokens: Math.max(0, usage.cacheCreationTokens ?? 0),
    ...(estimated && { estimated }),
    ...(cost > 0 && !usage.billed && !hasKnownPrice(model) && { priceAssumed: true }),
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

function costOf({ model: { model }, isLocal }: Call, usage: UsageRecord): number {
  if (isLocal && !usage.billed) return 0
  if (usage.costUsd > 0) return usage.costUsd
  return estimateCost(model, Math.max(0, usage.inputTokens), Math.max(0, usage.outputTokens))
}

const usageOf = ({ provider: _provider, model: _model, ...usage }: UsageAttempt): UsageRecord => usage
