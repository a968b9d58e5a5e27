import { isRecord } from '../../../../shared/base/isRecord.ts'

/** Services beside the chat, by a word that begins in the id. */
const OTHER_SERVICES =
  /(^|[^a-z])(embed|imag|dall-e|video|veo|sora|audio|speech|tts|transcri|whisper|realtime|live(?![a-z])|moderation|ocr|rerank|guard|babbage|davinci|curie)/i

/**
 * Whether a model of a provider's list can chat and call tools. Where the row says so itself, its name does not
 * matter: lists also name what only draws, speaks or sorts.
 */
export function isUsable(id: string, row: Readonly<Record<string, unknown>>): boolean {
  const { capabilities, architecture, supported_parameters: parameters } = row
  const outputs = isRecord(architecture) ? architecture.output_modalities : null
  const answers = [
    isRecord(capabilities) ? capabilities.completion_chat : null,
    isRecord(capabilities) ? capabilities.function_calling : null,
    Array.isArray(outputs) ? outputs.includes('text') : null,
    Array.isArray(parameters) ? parameters.includes('tools') : null,
  ].filter((answer) => typeof answer === 'boolean')
  return answers.length > 0 ? !answers.includes(false) : !OTHER_SERVICES.test(id)
}
