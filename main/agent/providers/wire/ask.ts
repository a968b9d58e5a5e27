import { type EffortRequest, effortRequest } from '../../../../shared/models/effort.ts'
import type { ToolDef } from '../../../../shared/tools/types.ts'
import { defaultMaxTokensFor } from '../models/outputLimits.ts'
import { openrouterReasons } from '../models/routerList.ts'
import { splitSystemPrompt } from '../systemSplit.ts'
import type { StreamArgs } from '../types.ts'
import { lawfulTurns, type Turn } from './lawful.ts'
import { placeOf, recordOf } from './place.ts'
import { postJsonWithRetry } from './post.ts'
import { isLevel, learnRefusal, refusedAt, withoutRefused } from './refusals.ts'
import { lawfulTools } from './tools.ts'
import { type Tuning, tuningOf } from './tuning.ts'

/** A call as a protocol writes it. Nothing in it has to be checked again. */
export interface Call {
  model: string
  /** The system prompt: what stays the same from turn to turn, and what changes. Either may be empty. */
  stable: string
  dynamic: string
  turns: readonly Turn[]
  tools: readonly ToolDef[]
  /** The beginning of the request is marked, so that the next one finds it in the provider's cache. */
  marked: boolean
  effort: EffortRequest
  temperature?: number | undefined
  tuning: Tuning
}

interface Writer {
  url: string
  headers: Readonly<Record<string, string>>
  /** Members without a value are not sent. */
  body(call: Call): Record<string, unknown>
}

/** Asks the provider, and once more for each thing that it refuses and can do without. */
export function askProvider(args: StreamArgs, { url, headers, body }: Writer): Promise<Response> {
  const refused = refusedAt(placeOf(args))
  const request = () => {
    const call = callOf(args)
    return {
      headers: withoutRefused({ ...headers, ...call.effort.headers }, refused.members),
      body: JSON.stringify(withoutRefused(body(call), refused.members)),
    }
  }
  return postJsonWithRetry({
    url,
    ...request(),
    signal: args.signal,
    maxRetries: args.maxRetries ?? 2,
    onNotice: args.onNotice,
    mend(reason, sent) {
      const lesson = learnRefusal(refused, reason, { headers: sent.headers, body: JSON.parse(sent.body) })
      if (!lesson) return null
      if (typeof lesson === 'object' && 'member' in lesson && isLevel(lesson.member)) tellLevelRefused(args)
      return request()
    },
  })
}

export function callOf(args: StreamArgs): Call {
  const { provider, model, maxTokens, temperature } = args.model
  const { takes } = recordOf(args)
  const refused = refusedAt(placeOf(args))
  const tools = lawfulTools(args, refused)
  const { topP, stop, ...tuning } = tuningOf(args)
  const reasons = provider === 'openrouter' ? openrouterReasons(model) : null
  const effort = effortRequest(args.model, maxTokens ?? defaultMaxTokensFor(model), reasons)
  const { stable, dynamic } = splitSystemPrompt(args.system)
  return {
    model,
    stable: stable.trim() ? stable : '',
    dynamic: dynamic.trim() ? dynamic : '',
    turns: lawfulTurns(args, refused, tools.length > 0),
    tools,
    marked: takes.marks && args.promptCaching !== false && !refused.members.has('cache_control'),
    effort,
    temperature: effort.sampling && typeof temperature === 'number' ? temperature : undefined,
    tuning: {
      ...tuning,
      ...(effort.sampling && topP !== undefined && { topP }),
      ...(takes.stop && stop && { stop }),
    },
  }
}

function tellLevelRefused({ model: { provider, model, reasoning }, onNotice }: StreamArgs) {
  if (!reasoning || reasoning === 'off' || reasoning === 'none') return
  onNotice?.({
    kind: 'level_refused',
    provider,
    model,
    text: `${model} does not take the reasoning level "${reasoning}" — it answers without one.`,
  })
}
