import { GrowingText } from '../../../../shared/base/text.ts'
import { isOnThisMachine } from '../../../../shared/models/access.ts'
import { providerBaseUrl } from '../../../../shared/models/presets.ts'
import type { ModelConfig } from '../../../../shared/models/providers.ts'
import type { UsageRecord } from '../../../../shared/run/usage.ts'
import { refCreds } from '../../providers/routing.ts'
import { streamTurn } from '../../providers/turn.ts'
import type { ProviderNotice, StreamResult } from '../../providers/types.ts'
import type { PendingCalls } from '../calls/assemble.ts'
import { dedupeToolResults } from '../context/dedupe.ts'
import { withPins } from '../context/pins.ts'
import { credentialsFor } from '../credentials.ts'
import { isAborted, type Run } from '../run/run.ts'
import type { Loop } from './loopState.ts'
import { startWatchdog } from './watchdog.ts'

/** One request to one model, and what came of it. */
export interface Attempt {
  readonly model: ModelConfig
  /** It runs on the user's own machine, where an answer costs nothing. */
  readonly isLocal: boolean
  text: string
  readonly calls: PendingCalls
  /** The user watches the model reason; it has said nothing since. */
  reasoning: boolean
  /** The user has seen something of the answer, so another must not begin it anew. */
  visible: boolean
  /** The last that the provider reported. */
  usage: UsageRecord | null
  /** Null when the attempt failed. */
  result: StreamResult | null
  error: unknown
}

/** Streams one answer to the page. Throws only when the run was stopped. */
export async function streamAttempt(run: Run, loop: Loop, model: ModelConfig): Promise<Attempt> {
  const { options } = loop
  const creds = credentialsFor(run, model, model === run.params.model ? {} : refCreds(run.settings, model))
  const attempt: Attempt = {
    model,
    isLocal: isOnThisMachine(providerBaseUrl(model.provider, creds.baseUrl)),
    text: '',
    calls: new Map(),
    reasoning: false,
    visible: false,
    usage: null,
    result: null,
    error: null,
  }
  const said = new GrowingText()
  // Nobody waits before a silent pass: it may begin an answer anew, and gets no more time for its thoughts.
  const isSeen = !options.silent
  const watchdog = startWatchdog(run, () => attempt.reasoning)
  let thinkingSince = 0
  try {
    const result = await streamTurn({
      model,
      ...creds,
      system: withPins(options.system, run.params.sessionId),
      messages: dedupeToolResults(loop.messages),
      tools: options.tools,
      signal: watchdog.signal,
      promptCaching: run.tuning.promptCaching,
      maxRetries: run.tuning.maxRetries,
      onText(text) {
        watchdog.touch()
        said.add(text)
        attempt.reasoning = false
        thinkingSince = 0
        attempt.visible = isSeen
        if (run.thinking.ended <= run.thinking.started) run.thinking.ended = Date.now()
        run.sink.emit({ type: 'text_delta', text })
      },
      onThinking(text) {
        watchdog.touch()
        attempt.reasoning = isSeen
        attempt.visible = isSeen
        run.thinking.started ||= Date.now()
        thinkingSince ||= Date.now()
        noteLongThinking(run, loop, thinkingSince)
        run.sink.emit({ type: 'think_delta', text })
      },
      onToolUse(id, name, args) {
        watchdog.touch()
        attempt.calls.set(id, { name, args })
      },
      onUsage(usage) {
        watchdog.touch()
        attempt.usage = usage
      },
      onHeartbeat: watchdog.touch,
      onNotice: (notice) =>
        run.user.notice(notice.kind, { en: notice.text, ar: ARABIC[notice.kind](notice) }),
    })
    if (result.stopReason === 'content_filter')
      attempt.error = new Error(
        'Provider content filter blocked this response (finish_reason content_filter).',
      )
    else attempt.result = result
  } catch (error) {
    if (isAborted(run)) throw error
    attempt.error = watchdog.stall ?? error
  } finally {
    watchdog.stop()
    attempt.text = String(said)
    run.sink.flush()
  }
  return attempt
}

/** Providers say in English how a call goes. */
const ARABIC: { [K in ProviderNotice['kind']]: (notice: ProviderNotice) => string } = {
  retry: () => 'تعذّر الاتصال، وتُعاد المحاولة.',
  rate_limited: () => 'بلغت الطلبات حدّها عند المزوّد: انتظار قصير، ثم تستمر المهمة نفسها.',
  server_error: ({ status }) => `خطأ لدى المزوّد (${status})، وتُعاد المحاولة مرة واحدة.`,
  stream_incomplete: () => 'انقطع الاتصال قبل اكتمال الجواب، وتُستأنف المهمة نفسها.',
  stream_recovered: () => 'عاد الاتصال، والمهمة مستمرة.',
  level_refused: ({ model }) => `لا يقبل ${model} مستوى التفكير المختار، فيجيب من دونه.`,
}

const LONG_THINKING_MS = 20_000

/**
 * Once a pass. After that the reasoning itself is the sign of life. Counted from these thoughts on, not from the first
 * of the run: between them tools have worked, and the user may have taken his time over a card.
 */
function noteLongThinking(run: Run, loop: Loop, since: number) {
  const ms = Date.now() - since
  if (loop.thinkingNoted || ms < LONG_THINKING_MS) return
  loop.thinkingNoted = true
  const seconds = Math.floor(ms / 1000)
  run.sink.notice('thinking', {
    en: `\n[thinking ${seconds}s — still reasoning…]`,
    ar: `ما زال النموذج يفكّر (${seconds} ث)…`,
  })
}
