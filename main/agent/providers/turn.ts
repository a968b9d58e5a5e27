import { withoutMarks } from '../../../shared/models/access.ts'
import { modelKey } from '../../../shared/models/ids.ts'
import { presetOf } from '../../../shared/models/presets.ts'
import { isProviderId, type ModelConfig, type Protocol } from '../../../shared/models/providers.ts'
import { streamChat } from './chat/stream.ts'
import { providerErrorKindOf, StreamDroppedError } from './errors.ts'
import { streamMessages } from './messages/stream.ts'
import { streamResponses } from './responses/stream.ts'
import type { ProviderMessage, ProviderNotice, StreamArgs, StreamResult } from './types.ts'
import { STREAM_CONTINUE_HINT } from './wire/lawful.ts'
import { recordOf } from './wire/place.ts'
import { wireName } from './wire/tools.ts'

const MAX_STREAM_CONTINUATIONS = 1

/**
 * One turn of a model: every model call goes through here. An answer that breaks off is continued once from its last
 * word, so that the pieces handed to `onText` read as one text. A failure is always thrown.
 */
export async function streamTurn(args: StreamArgs): Promise<StreamResult> {
  const names = new Map(args.tools.map(({ name }) => [wireName(name), name]))
  const { kept, ...result } = await streamWithContinuation({
    ...args,
    apiKey: withoutMarks(args.apiKey),
    // Settings may name a provider that does not exist. It is spoken to like a server of the user's own.
    model: {
      ...args.model,
      provider: isProviderId(args.model.provider) ? args.model.provider : 'custom',
      model: sentModelId(args.model),
    },
    onToolUse: (id, name, input) => args.onToolUse(id, names.get(name) ?? name, input),
  })
  return kept?.parts.some((part) => part.own) ? { ...result, kept } : result
}

const PROTOCOLS: Readonly<Record<Protocol, (args: StreamArgs) => Promise<StreamResult>>> = {
  anthropic: streamMessages,
  openai: streamChat,
  responses: streamResponses,
}

async function streamWithContinuation(args: StreamArgs): Promise<StreamResult> {
  const { provider, model } = args.model
  const notify = (kind: ProviderNotice['kind'], text: string) =>
    args.onNotice?.({ kind, provider, model, text: `${provider} connection ${text}` })
  try {
    return await PROTOCOLS[recordOf(args).protocol](args)
  } catch (failure) {
    if (!(failure instanceof StreamDroppedError)) throw failure
    if (!canContinue(failure, args.signal)) {
      notify('stream_incomplete', 'did not complete — resuming the same task.')
      throw failure
    }
    notify(
      'stream_recovered',
      'dropped mid-answer — resuming from the last streamed token without restarting the task.',
    )
    return await continueAnswer(args, failure)
  }
}

/** A tool call that may have been reported already is never asked for again. */
function canContinue(dropped: StreamDroppedError, signal: AbortSignal): boolean {
  return (
    !dropped.partialToolCall &&
    !signal.aborted &&
    dropped.depth < MAX_STREAM_CONTINUATIONS &&
    (dropped.partialText !== '' || dropped.partialThinking !== '')
  )
}

async function continueAnswer(args: StreamArgs, dropped: StreamDroppedError): Promise<StreamResult> {
  const { partialText: text, partialKept: kept } = dropped
  const soFar: ProviderMessage[] = [
    { role: 'assistant', text, ...(kept && { kept }) },
    { role: 'user', text: STREAM_CONTINUE_HINT },
  ]
  try {
    const result = await streamWithContinuation({
      ...args,
      messages: [...args.messages, ...soFar],
      __streamContinuations: dropped.depth + 1,
    })
    if (!kept || !result.kept) return result
    return { ...result, kept: { ...kept, parts: [...kept.parts, { broken: true }, ...result.kept.parts] } }
  } catch (failure) {
    // A provider that refuses the continued form has not refused the task: what failed was the connection.
    throw providerErrorKindOf(failure) === 'bad_request' ? dropped : failure
  }
}

/**
 * The id as the provider itself writes it: people and settings say "claude-sonnet-5.5", its maker "claude-sonnet-5-5".
 * The router has the ids of many makers, and what a user's own server calls its models is known to nobody.
 */
export function sentModelId({ provider, model }: ModelConfig): string {
  const catalogue = provider === 'openrouter' ? [] : (presetOf(provider)?.catalogue ?? [])
  if (catalogue.some((id) => id.toLowerCase() === model.toLowerCase())) return model
  const meant = catalogue.filter((id) => modelKey(id) === modelKey(model))
  return meant.length === 1 && meant[0] ? meant[0] : model
}
