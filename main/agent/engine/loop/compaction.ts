import { isOnThisMachine } from '../../../../shared/models/access.ts'
import { compactionThresholdTokens, isCompactionEligible } from '../../../../shared/models/contextWindow.ts'
import { providerBaseUrl } from '../../../../shared/models/presets.ts'
import { COMPACT_SYSTEM, STREAM_DROP_CONTINUE_MSG } from '../../prompts/engineTexts.ts'
import { contextWindowInfo } from '../../providers/models/windows.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { extractKeywords } from '../completion/learners/keywords.ts'
import { buildCompactionMemory } from '../context/compactionMemory.ts'
import { inPlainWords, tailStart } from '../context/fold.ts'
import { CHARS_PER_TOKEN } from '../context/messageSize.ts'
import { isBrokenOff, sumUp } from '../context/summary.ts'
import { briefErr, failureCode } from '../errors.ts'
import { renewLearnedTexts } from '../run/learnedTexts.ts'
import { isAborted, type Run } from '../run/run.ts'
import type { Attempt } from './attempt.ts'
import { startHeartbeat } from './heartbeat.ts'
import { type Loop, replaceConversation, say } from './loopState.ts'
import { modelTurn } from './modelTurn.ts'
import { firstMessage } from './pinnedContext.ts'
import { bookCall } from './usage.ts'

const MIN_WINDOW = 8_000
const MAX_SUMMARY_CHARS = 40_000

/**
 * One answer of a model, to a conversation that it can read: before that outgrows its window, the older part is folded
 * into a summary. A window may be smaller than we know. Then the provider says so, and the turn is tried once more.
 */
export async function fittingTurn(run: Run, loop: Loop): Promise<Attempt> {
  const window = Math.max(MIN_WINDOW, contextWindowInfo(run.params.model.model).ctx)
  if (isCompactionEligible(tokensOf(loop), window)) await compact(run, loop, window)
  const attempt = await modelTurn(run, loop)
  if (!isTooLong(attempt) || !(await compact(run, loop, Math.min(window, tokensOf(loop))))) return attempt
  if (attempt.text) {
    say(loop, { role: 'assistant', text: attempt.text })
    say(loop, { role: 'user', text: STREAM_DROP_CONTINUE_MSG })
  }
  return modelTurn(run, loop)
}

const tokensOf = ({ inputTokens, chars }: Loop): number => inputTokens || chars / CHARS_PER_TOKEN

const isTooLong = ({ result, error }: Attempt): boolean =>
  (result ? result.stopReason : failureCode(error)) === 'context_full'

/** Puts a summary in the place of all but the latest messages. False when the conversation stays as it is. */
async function compact(run: Run, loop: Loop, window: number): Promise<boolean> {
  const start = tailStart(loop.messages, tailChars(run, window), (window * CHARS_PER_TOKEN) / 2)
  if (!run.tuning.autoCompact || start < 2) return false
  const summary = await summaryOf(run, loop, start)
  if (!summary) return false

  const before = fill(loop, window)
  const whole = (loop.summary + summary).trim()
  const memory = await memoryOf(run, loop, whole)
  loop.summary = whole.slice(-MAX_SUMMARY_CHARS)
  const first = [firstMessage(run, loop), memory].filter(Boolean).join('\n\n')
  replaceConversation(loop, [{ role: 'user', text: first }, ...loop.messages.slice(start)])
  const after = fill(loop, window)
  run.user.emit({ type: 'compaction', before, after })
  run.sink.notice('compact', {
    en: `\n\n[auto-compacted older context — ${before}% → ${after}% of the context window; recent work kept verbatim]\n\n`,
    ar: `لُخّص ما مضى من المحادثة: كان يشغل ${before}% من نافذة السياق، وصار ${after}%. العمل الأخير باقٍ كما هو.`,
  })
  return true
}

/** What the folder remembers of the work so far. A silent pass has a task of its own, and adds nothing. */
async function memoryOf(
  { params, workspace, settings }: Run,
  { options }: Loop,
  summary: string,
): Promise<string> {
  if (options.silent) return ''
  const { sessionId, messages: rawMessages } = params
  renewLearnedTexts(sessionId)
  // As the run has begun: what is folded now may itself begin with an earlier fold.
  const head = options.messages
  const includeUser = settings.dnaEnabled !== false
  const told = { head, rawMessages, summary, workspace, sessionId, includeUser }
  return (await buildCompactionMemory(told)).block
}

/** In percent. */
const fill = (loop: Loop, window: number): number =>
  Math.min(100, Math.round((tokensOf(loop) / window) * 100))

function tailChars({ tuning }: Run, window: number): number {
  const usual = Math.min(compactionThresholdTokens(window) * CHARS_PER_TOKEN, 40_000)
  return Math.max(4_000, Math.floor((tuning.compactThreshold || usual) * 0.35))
}

/** The messages before `start` in a few words; empty when the model has found none. */
async function summaryOf(run: Run, loop: Loop, start: number): Promise<string> {
  const { params, creds, tuning, signal, user } = run
  const stopBeating = startHeartbeat(run, 'compacting')
  try {
    const answer = await sumUp(
      { model: params.model, ...creds, system: systemFor(loop), signal, maxRetries: tuning.maxRetries },
      (isShort) => [
        ...summarySoFar(loop),
        ...sinceLastFold(loop, start).map((message) => inPlainWords(message, isShort)),
      ],
    )
    const isLocal = isOnThisMachine(providerBaseUrl(params.model.provider, creds.baseUrl))
    bookCall(loop, { model: params.model, isLocal }, answer.usage)
    if (!isBrokenOff(answer)) return answer.text.trim() && answer.text
    user.notice('compact', {
      en: '\n[auto-compaction model call failed — keeping the full conversation; the run continues.]\n',
      ar: 'تعذّر تلخيص المحادثة، فبقيت كاملة، والعمل مستمر.',
    })
  } catch (failure) {
    const reason = briefErr(failure)
    if (!isAborted(run))
      user.notice('compact', { en: `[compaction failed: ${reason}]`, ar: `تعذّر تلخيص المحادثة: ${reason}` })
  } finally {
    stopBeating()
  }
  return ''
}

function systemFor(loop: Loop): string {
  const asked = sinceLastFold(loop).flatMap((message) => (message.role === 'user' ? [message.text] : []))
  const topics = extractKeywords(asked.slice(-3).join(' '))
  return COMPACT_SYSTEM + (topics && `\n\nFocus especially on the user's recent topics: ${topics}.`)
}

/** Without the first message of a conversation that was folded before: its summary goes ahead by itself. */
const sinceLastFold = ({ summary, messages }: Loop, end = messages.length): ProviderMessage[] =>
  messages.slice(summary ? 1 : 0, end)

function summarySoFar({ summary }: Loop): ProviderMessage[] {
  if (!summary) return []
  const text = `[Previous running summary of the older context:]\n${summary}\n\n[Newer messages to fold into the summary:]`
  return [{ role: 'user', text }]
}
