import { createHash } from 'node:crypto'
import type { ProviderId } from '../../../shared/models/providers.ts'
import type { ModelRequest, RequestBody } from './request.ts'

/** Whether a provider's model thinks when it is asked like this. A server of the user's own thinks as scripted. */
export const thinks = ({ provider, body }: ModelRequest): boolean => THINKS[provider]?.(body) ?? false

const typeOf = (member: unknown) => (member as { type?: string } | undefined)?.type
const levelIn = (member: unknown) => (member as { effort?: string } | undefined)?.effort

const THINKS: Partial<Record<ProviderId, (body: RequestBody) => boolean>> = {
  anthropic: ({ model, thinking }) => (thinking ? typeOf(thinking) !== 'disabled' : isAlwaysThinking(model)),
  openai: ({ reasoning }) => levelIn(reasoning) !== 'none',
  openrouter: ({ reasoning }) => (levelIn(reasoning) ?? 'none') !== 'none',
  ollama: ({ reasoning_effort }) => reasoning_effort !== 'none',
  zai: () => true,
  deepseek: ({ thinking }) => typeOf(thinking) !== 'disabled',
  xai: () => true,
  moonshot: () => true,
  qwen: ({ model, enable_thinking }) => !/coder/.test(model) && enable_thinking !== false,
  mistral: ({ reasoning_effort }) => reasoning_effort === 'high',
}

export interface ClaudeThinking {
  type?: string
  block_binding?: { prefix_mismatch_behavior?: string }
}

/** "claude-opus-5-5" is 5.5. */
export function claudeVersion(model: string): number {
  const [, major, minor = 0] = /-(\d+)(?:-(\d))?(?!\d)/.exec(model) ?? []
  return Number(`${major}.${minor}`)
}

export const isAlwaysThinking = (model: string) =>
  /fable/.test(model) || (/opus|sonnet/.test(model) && claudeVersion(model) >= 5.5)

/** What Claude binds its thinking to: the system prompt, the tools and all messages before, without cache marks. */
export function bindingOf({ system, tools, messages }: RequestBody, before = messages.length): string {
  const all = JSON.stringify([system, tools, messages.slice(0, before)], (key, value) =>
    key === 'cache_control' ? undefined : value,
  )
  return createHash('sha256').update(all).digest('hex')
}

/** As long as real ones and with what looks like a key in it: whoever cuts or cleans it makes it worthless. */
export function newSeal(number: number): string {
  const letters = createHash('sha512').update(String(number)).digest('base64').replaceAll('=', '')
  return `E${number}/sk-${letters.replace(/\W/g, 'x')}/${letters.repeat(30)}=`
}
