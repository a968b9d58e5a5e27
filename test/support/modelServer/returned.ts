import { isDeepStrictEqual } from 'node:util'
import { itemsOf, type ModelRequest, partsOf } from './request.ts'
import { bindingOf, type ClaudeThinking, claudeVersion } from './thinking.ts'
import type { Sealed } from './turn.ts'

// What is wrong with the parts of earlier answers that come back to the provider that made them.

/** Claude reads its seals again, and from 5.1 on only behind the very conversation that they were made for. */
export function brokenThought({ body }: ModelRequest, sealed: readonly Sealed[]): string | null {
  const { block_binding } = (body.thinking ?? {}) as ClaudeThinking
  const isBound = claudeVersion(body.model) >= 5.1 && block_binding?.prefix_mismatch_behavior !== 'drop_block'
  for (const [at, { content }] of body.messages.entries()) {
    const blocks = partsOf(content)
    const kinds = blocks.map(({ type }) => type).join(' ')
    for (const [index, block] of blocks.entries()) {
      if (!/thinking$/.test(block.type)) continue
      const seal = sealed.find(
        ({ by, text }) => by === 'anthropic' && text === (block.signature ?? block.data),
      )
      const broken = `messages.${at}.content.${index}: Invalid \`signature\` in \`thinking\` block.`
      if (!seal) return broken
      if (seal.blocks && seal.blocks !== kinds)
        return `messages.${at}.content.${index}: \`thinking\` or \`redacted_thinking\` blocks in the latest assistant message cannot be modified. These blocks must remain as they were in the original response.`
      if (isBound && seal.boundTo !== bindingOf(body, at))
        return `${broken} The block is bound to a different conversation.`
    }
  }
  return null
}

/** Every first call has the signature that was made for it, or the word that stands in for one; no other has any. */
export function wrongSignature({ body }: ModelRequest, sealed: readonly Sealed[]): string | null {
  for (const { tool_calls = [] } of body.messages) {
    for (const [index, { id, extra_content }] of tool_calls.entries()) {
      const signature = extra_content?.google?.thought_signature
      if (!signature && index === 0)
        return 'Function call is missing a thought_signature in functionCall parts.'
      if (!signature || signature === 'skip_thought_signature_validator') continue
      const seal = sealed.find(({ by, text }) => by === 'gemini' && text === signature)
      if (seal?.call !== id) return 'Corrupted thought signature.'
    }
  }
  return null
}

/** The details may come back in one piece or in as many as they were sent in, but word for word. */
export function changedDetails({ body }: ModelRequest, sealed: readonly Sealed[]): boolean {
  return body.messages.some(({ tool_calls, reasoning_details }) => {
    if (reasoning_details === undefined) return false
    const details = reasoning_details as Record<string, unknown>[]
    const own = sealed.filter(({ by, call }) => by === 'openrouter' && call === tool_calls?.[0]?.id)
    const back = details.map(({ signature, data }) => signature ?? data).filter(Boolean)
    return !isDeepStrictEqual(
      back,
      own.map(({ text }) => text),
    )
  })
}

const CONTENT_TYPES: Readonly<Record<string, RegExp>> = {
  user: /^input_(text|image)$/,
  assistant: /^output_text$/,
}

/** With `store: false` nothing stays with OpenAI: its reasoning comes along, sealed, before what it has led to. */
export function wrongItem({ protocol, body }: ModelRequest, sealed: readonly Sealed[]): string | null {
  if (protocol !== 'responses') return null
  const tool = body.tools?.findIndex(({ name, strict }) => !name || strict !== false) ?? -1
  if (tool >= 0)
    return `Invalid schema for function in 'tools[${tool}]': 'additionalProperties' is required to be false.`
  const items = itemsOf(body)
  for (const [at, item] of items.entries()) {
    const badPart = partsOf(item.content).find(({ type }) => !CONTENT_TYPES[item.role ?? '']?.test(type))
    if (badPart) return `Invalid value: '${badPart.type}' in 'input[${at}].content'.`
    if (item.type === 'reasoning') {
      if (!item.encrypted_content) return `Item with id '${item.id}' not found. Items are not persisted.`
      if (!sealed.some(({ by, text }) => by === 'openai' && text === item.encrypted_content))
        return `The encrypted content for item ${item.id} could not be verified.`
      if (!/^(message|function_call|reasoning)$/.test(items[at + 1]?.type ?? typeOfRole(items[at + 1]?.role)))
        return `Item '${item.id}' of type 'reasoning' was provided without its required following item.`
    }
    if (item.type === 'function_call' && item.id && !item.id.startsWith('fc'))
      return `Invalid 'input[${at}].id': '${item.id}'. Expected an ID that begins with 'fc'.`
    const cause = sealed.find(({ by, ledTo }) => by === 'openai' && item.id && ledTo?.includes(item.id))
    const given = items
      .slice(0, at)
      .map((one) => sealed.find(({ text }) => text === one.encrypted_content)?.item)
    if (cause && !given.includes(cause.item))
      return `Item '${item.id}' was provided without its required 'reasoning' item: '${cause.item}'.`
  }
  return null
}

const typeOfRole = (role?: string) => (role === 'assistant' ? 'message' : '')
