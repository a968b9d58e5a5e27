/*
 * Decides whether a provider turns a request down, and with what status and body. The provider's
 * own rules are tried in order, then the one that holds for all, and the first that finds
 * something gives the answer. A rule is built from a finder and the words for what it found; small
 * factories cover the cases that several providers share, and the error shapes differ by provider.
 * The sealed pieces pass through to every finder, for those that compare what comes back with what
 * was sent.
 */
import type { ProviderId } from '../../../shared/models/providers.ts'
import { unlawful } from './lawful.ts'
import { type Place, strangeMember } from './members.ts'
import { type ModelRequest, partsOf } from './request.ts'
import { brokenThought, changedDetails, wrongItem, wrongSignature } from './returned.ts'
import { type ClaudeThinking, claudeVersion, isAlwaysThinking, thinks } from './thinking.ts'
import type { Sealed } from './turn.ts'

/**
 * The body stays unknown because each provider has its own shape of error, and Google's is even an
 * array.
 */
export interface Refusal {
  status: number
  body: unknown
}

type Rule = (asked: ModelRequest, sealed: readonly Sealed[]) => Refusal | null

/** The provider's answer to a request that it does not take; null for one that it does. */
export function refusalOf(asked: ModelRequest, sealed: readonly Sealed[]): Refusal | null {
  // Order decides which fault is reported: an openai request with neither a key nor a known set of
  // members gets 401, not 400. LAWFUL stands last so that a provider's own words win, and it is
  // the only rule for `custom`.
  for (const rule of [...REFUSALS[asked.provider], LAWFUL]) {
    const refusal = rule(asked, sealed)
    if (refusal) return refusal
  }
  return null
}

/** When, with what status, and in what words. `when` finds what the words are about. */
const refuse =
  <T>(
    when: (asked: ModelRequest, sealed: readonly Sealed[]) => T | null | undefined | false,
    status: number,
    body: (found: T, asked: ModelRequest) => unknown,
  ): Rule =>
  (asked, sealed) => {
    const found = when(asked, sealed)
    // Just these three values mean that nothing was found; 0 or an empty text would count as a
    // finding. A finder can therefore be a chain of && that stops at a missing member, such as
    // `body.tools`.
    return found === null || found === undefined || found === false
      ? null
      : { status, body: body(found, asked) }
  }

/**
 * `more` lands beside the message inside `error`, which is where `param` and `code` belong.
 */
const says = (message: string, more = {}) => ({ error: { message, type: 'invalid_request_error', ...more } })
const saysClaude = (message: string) => ({ type: 'error', error: { type: 'invalid_request_error', message } })
const saysGoogle = (message: string) => [{ error: { code: 400, message, status: 'INVALID_ARGUMENT' } }]
const saysMistral = (message: string) => ({ object: 'error', message, type: 'invalid_request_message_order' })

/**
 * For ['messages', 0, 'foo'] this gives 'messages.0.foo', while lastOf gives 'foo'.
 */
const dotted = (place: Place) => place.join('.')
const lastOf = (place: Place) => String(place.at(-1))

/**
 * Answers in the shape of `says` whichever provider is asked, so a Claude request refused here
 * does not get the shape of saysClaude.
 */
const LAWFUL = refuse(unlawful, 400, (message) => says(message))

/**
 * Either header is enough. A bearer needs at least one character behind the space, and its value
 * is not compared with anything.
 */
const KEY = refuse(
  ({ headers }) => !headers['x-api-key'] && !/^Bearer ./.test(headers.authorization ?? ''),
  401,
  () => says('No API key was given.'),
)

/**
 * The words name only the last step of the path, and `param` holds all of it.
 */
const MEMBERS = refuse(strangeMember, 400, (place) =>
  says(`Unsupported parameter: '${lastOf(place)}' is not supported with this model.`, {
    param: dotted(place),
  }),
)

/**
 * For a model id that the provider no longer serves, whatever else the request holds.
 */
const gone = (models: RegExp) =>
  refuse(
    ({ body }) => models.test(body.model),
    404,
    (_, { body }) => says(`The model '${body.model}' does not exist`, { code: 'model_not_found' }),
  )

/** The levels of thinking by model; the first row that fits counts, and one without levels takes none. */
const levels = (...rows: readonly (readonly [models: RegExp, levels: string])[]) =>
  refuse(
    ({ body }) => {
      // The level sits elsewhere in each kind of request: at the top, in `reasoning`, or in
      // `output_config`. The first one present counts.
      const level = body.reasoning_effort ?? effortIn(body.reasoning) ?? effortIn(body.output_config)
      // A narrow pattern must stand above a wide one. In the openai rows, gpt-6-astra fits the
      // second pattern as well, and would be allowed 'none' if that row came first.
      const offered = rows.find(([models]) => models.test(body.model))?.[1].split(' ')
      // A request that names no level passes, and so does a model that fits no row. With 'low high
      // max' on offer, 'medium' is refused and the words list those three.
      return level !== undefined && offered && !offered.includes(String(level)) && { level, offered }
    },
    400,
    ({ level, offered }, { body }) =>
      says(
        `Unsupported value: '${level}' is not supported with the '${body.model}' model. ` +
          `Supported values are: ${offered.map((one) => `'${one}'`).join(', ')}.`,
        { param: 'reasoning_effort' },
      ),
  )

const effortIn = (member: unknown) => (member as { effort?: unknown } | undefined)?.effort

/** A model that reads text only. */
const blind = (models: RegExp, status: number, words: (message: number) => string) =>
  refuse(
    ({ body }) => {
      // The first message with an image, counted over the whole list. Content given as a plain
      // string has no parts and cannot match.
      const at = body.messages.findIndex(({ content }) =>
        partsOf(content).some(({ type }) => type === 'image_url'),
      )
      return models.test(body.model) && at >= 0 && { at }
    },
    status,
    ({ at }) => says(words(at)),
  )

/** A model that thinks wants its thoughts at every message with calls. */
const thoughtless = (words: (message: number) => string) =>
  refuse(
    (asked) => {
      // An empty `reasoning_content` counts as missing, and an empty list of calls as no calls.
      // The index counts all messages, not only those of the assistant, since the words may quote
      // it.
      const at = asked.body.messages.findIndex((row) => row.tool_calls?.length && !row.reasoning_content)
      // The missing thoughts matter only while this request itself has thinking on.
      return thinks(asked) && at >= 0 && { at }
    },
    400,
    ({ at }) => says(words(at)),
  )

/** The rules of each provider, in the order in which it looks. */
const REFUSALS: Readonly<Record<ProviderId, readonly Rule[]>> = {
  anthropic: [
    KEY,
    // Its ids have no dots.
    refuse(
      ({ body }) => body.model.includes('.'),
      404,
      (_, { body }) => ({
        type: 'error',
        error: { type: 'not_found_error', message: `model: ${body.model}` },
      }),
    ),
    refuse(strangeMember, 400, (place) => saysClaude(`${dotted(place)}: Extra inputs are not permitted`)),
    refuse(
      ({ body }) => claudeVersion(body.model) >= 4.7 && ['temperature', 'top_p'].find((name) => name in body),
      400,
      (name) => saysClaude(`\`${name}\` is deprecated for this model.`),
    ),
    refuse(wrongThinking, 400, saysClaude),
    levels([/-4-6/, 'low medium high max'], [/-4-[0-5]|-3-/, ''], [/./, 'low medium high xhigh max']),
    refuse(
      ({ body }) => body.messages.at(-1)?.role === 'assistant',
      400,
      () =>
        saysClaude(
          'This model does not support assistant message prefill. The conversation must end with a user message.',
        ),
    ),
    refuse(brokenThought, 400, saysClaude),
  ],
  openai: [
    KEY,
    gone(/^gpt-5\.5-mini$/),
    refuse(
      ({ protocol, body }) => protocol === 'chat' && body.tools && body.reasoning_effort !== 'none',
      400,
      (_, { body }) =>
        says(
          `Function tools with reasoning_effort are not supported for ${body.model} in /v1/chat/completions. ` +
            "To use function tools, use /v1/responses or set reasoning_effort to 'none'.",
          { param: 'reasoning_effort' },
        ),
    ),
    MEMBERS,
    levels(
      [/^gpt-(6-astra|6\.1-sol)/, 'low medium high xhigh max'],
      [/^gpt-(6|5\.6)/, 'none low medium high xhigh max'],
      [/^gpt-5\.[2-5]/, 'none low medium high xhigh'],
    ),
    refuse(wrongItem, 400, (message) => says(message)),
  ],
  openrouter: [
    KEY,
    blind(/^(deepseek|z-ai|minimax)\//, 404, () => 'No endpoints found that support image input'),
    MEMBERS,
    refuse(changedDetails, 400, () => says('Invalid `signature` in `thinking` block')),
  ],
  ollama: [
    refuse(
      ({ body }) => /^llama3/.test(body.model) && body.tools,
      400,
      (_, { body }) => says(`registry.ollama.ai/library/${body.model} does not support tools`),
    ),
    refuse(
      ({ body }) => /^llama3/.test(body.model) && (body.reasoning_effort ?? 'none') !== 'none',
      400,
      (_, { body }) => says(`"${body.model}" does not support thinking`),
    ),
    MEMBERS,
  ],
  gemini: [
    KEY,
    refuse(strangeMember, 400, (place) =>
      saysGoogle(`Invalid JSON payload received. Unknown name "${lastOf(place)}": Cannot find field.`),
    ),
    levels([/-3\.[56]/, 'minimal low medium high'], [/./, 'low medium high']),
    refuse(wrongSignature, 400, saysGoogle),
  ],
  zai: [
    KEY,
    blind(/^glm-[\d.]+(?!.*v)/, 400, () => "messages.content.type is invalid, allowed values: ['text']"),
    MEMBERS,
    levels([/^glm-5\.3/, 'low high max']),
  ],
  deepseek: [
    KEY,
    gone(/^deepseek-(chat|reasoner)$/),
    blind(/./, 400, (at) => `messages[${at}]: unknown variant \`image_url\`, expected \`text\``),
    MEMBERS,
    levels([/./, 'low high max']),
    thoughtless(() => 'The `reasoning_content` in the thinking mode must be passed back to the API.'),
  ],
  xai: [
    KEY,
    MEMBERS,
    levels(
      [/^grok-4\.[67]/, 'low medium high xhigh'],
      [/^grok-4\.3/, 'none low medium high'],
      [/^grok-(build|4\.20)/, ''],
    ),
  ],
  moonshot: [
    KEY,
    MEMBERS,
    levels([/^kimi-k2/, ''], [/./, 'low high max']),
    refuse(
      ({ body }) => body.tools?.find((tool) => hasTypeBesideAnyOf(tool.function?.parameters)),
      400,
      (tool) =>
        says(
          `tools.function.parameters of ${tool.function?.name} is not a valid moonshot flavored json schema, details: ` +
            'when using anyOf, type should be defined in anyOf items instead of the parent schema',
        ),
    ),
    thoughtless(
      (at) =>
        `thinking is enabled but reasoning_content is missing in assistant tool call message at index ${at}`,
    ),
  ],
  qwen: [KEY, MEMBERS],
  mistral: [
    KEY,
    refuse(strangeMember, 422, (place) => ({
      object: 'error',
      message: {
        detail: [{ type: 'extra_forbidden', loc: ['body', ...place], msg: 'Extra inputs are not permitted' }],
      },
    })),
    levels([/^(codestral|devstral)/, ''], [/./, 'none high']),
    refuse(
      ({ body }) =>
        body.messages
          .flatMap(({ tool_calls = [] }) => tool_calls)
          .find(({ id }) => !/^[a-z\d]{9}$/i.test(id ?? '')),
      400,
      ({ id }) => saysMistral(`Tool call id was ${id} but must be a-z, A-Z, 0-9, with a length of 9.`),
    ),
    refuse(
      ({ body }) =>
        body.messages.some(({ role }, at) => role === 'user' && body.messages[at - 1]?.role === 'tool'),
      400,
      () => saysMistral("Unexpected role 'user' after role 'tool'"),
    ),
    refuse(
      ({ body }) => body.messages.at(-1)?.role === 'assistant',
      400,
      () => saysMistral('Expected last role User or Tool but got assistant'),
    ),
    refuse(
      ({ body }) =>
        body.messages.some(
          ({ content }) => partsOf(content).findLastIndex(({ type }) => type === 'thinking') > 0,
        ),
      400,
      () => saysMistral('A thinking chunk must be the first of its message'),
    ),
  ],
  custom: [],
}

/**
 * Searches the schema to any depth, through arrays too, as Object.values lists their elements. In
 * { type: 'object', properties: { a: { type: 'string', anyOf: [] } } } the root passes and the
 * search stops at `a`.
 */
function hasTypeBesideAnyOf(schema: unknown): boolean {
  // Ends the descent at plain values, and lets a tool without parameters pass.
  if (!schema || typeof schema !== 'object') return false
  return ('type' in schema && 'anyOf' in schema) || Object.values(schema).some(hasTypeBesideAnyOf)
}

/**
 * Gives the words of the refusal, or null when the `thinking` member suits the model and the
 * headers. The kind of thinking is settled first, so the binding is looked at only for a kind that
 * the model takes.
 */
function wrongThinking({ headers, body }: ModelRequest): string | null {
  const thinking = body.thinking as ClaudeThinking | undefined
  if (!thinking) return null
  // From 4.7 on, a model takes 'adaptive' but not 'enabled'; at 4.6 'enabled' still passes this
  // check.
  if (thinking.type === 'enabled' && claudeVersion(body.model) >= 4.7)
    return '"thinking.type.enabled" is not supported for this model. Use "thinking.type.adaptive" and "output_config.effort" to control thinking behavior.'
  if (thinking.type === 'disabled' && isAlwaysThinking(body.model))
    return '"thinking.type.disabled" is not supported for this model.'
  // A missing type ends here just like an unknown one.
  if (thinking.type !== 'disabled' && thinking.type !== 'enabled' && thinking.type !== 'adaptive')
    return 'thinking.type: Field required'
  // The header may be absent or list several betas, so it is made one text and searched for the
  // name.
  const beta = String(headers['anthropic-beta'] ?? '').includes('thinking-binding-controls-2026-08-01')
  // `block_binding` is known only to a request that asks for its beta; without that header it is
  // refused like any unknown member.
  return thinking.block_binding && !beta ? 'thinking.block_binding: Extra inputs are not permitted' : null
}
